let quitting = false;
let appQuitting = false;

/** From now on closing the main window closes it, and never just hides it. */
export function setQuitting(): void {
  quitting = true;
}

export function isQuitting(): boolean {
  return quitting;
}

/** The clean-up before the exit begins: no new work may start. */
export function markAppQuitting(): void {
  appQuitting = true;
}

export function isAppQuitting(): boolean {
  return appQuitting;
}
