const CONTROLS = 'a[href], button, input, select, textarea, [tabindex], [contenteditable="true"]';

/** The first that the keyboard comes to, beside the buttons that close the dialog or end a connection. */
const findControl = (dialog: HTMLElement) =>
  [...dialog.querySelectorAll<HTMLElement>(CONTROLS)].find(
    (one) =>
      one.tabIndex >= 0 &&
      !one.matches(':disabled, [data-closes], [data-disconnects]') &&
      one.checkVisibility(),
  );

/**
 * For a dialog that opens while its content is still loading: the keyboard would begin at "Close". It waits at the dialog
 * itself, and goes to the first control that comes, unless the user has gone elsewhere.
 */
export function awaitFirstControl(event: Event): void {
  const dialog = event.target;
  if (event.defaultPrevented || !(dialog instanceof HTMLElement)) return;
  const first = findControl(dialog);
  // By itself a dialog begins at its very first button, whatever that does.
  if (first && !dialog.querySelector('[data-disconnects]')) return;
  event.preventDefault();
  (first ?? dialog).focus();
  if (first) return;
  const observer = new MutationObserver(() => {
    const control = document.activeElement === dialog ? findControl(dialog) : undefined;
    control?.focus();
    if (document.activeElement !== dialog) observer.disconnect();
  });
  observer.observe(dialog, { childList: true, subtree: true, attributeFilter: ['disabled'] });
}
