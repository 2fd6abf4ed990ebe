const CONTROLS = 'a[href], button, input, select, textarea, [tabindex], [contenteditable="true"]';

/** The first that the keyboard comes to, beside the button that closes the dialog. */
const findControl = (dialog: HTMLElement) =>
  [...dialog.querySelectorAll<HTMLElement>(CONTROLS)].find(
    (one) => one.tabIndex >= 0 && !one.matches(':disabled, [data-closes]') && one.checkVisibility(),
  );

/**
 * For a dialog that opens while its content is still loading: the keyboard would begin at "Close". It waits at the dialog
 * itself, and goes to the first control that comes, unless the user has gone elsewhere.
 */
export function awaitFirstControl(event: Event): void {
  const dialog = event.target;
  if (event.defaultPrevented || !(dialog instanceof HTMLElement) || findControl(dialog)) return;
  event.preventDefault();
  dialog.focus();
  const observer = new MutationObserver(() => {
    const control = document.activeElement === dialog ? findControl(dialog) : undefined;
    control?.focus();
    if (document.activeElement !== dialog) observer.disconnect();
  });
  observer.observe(dialog, { childList: true, subtree: true, attributeFilter: ['disabled'] });
}
