/*
 * Keeps whether the settings are open and at which section, and draws the dialog from that. Window
 * events and the app's own request to open settings both lead to `show`, while the dialog reports
 * the user's choices back through its callbacks. Each change is also copied to a variable of the
 * module, from which the next host starts.
 */
import { lazy, Suspense, useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import {
  CLOSE_SETTINGS_DIALOG_EVENT,
  OPEN_SETTINGS_DIALOG_EVENT,
} from '#renderer/foundation/settings/open-settings.ts';

/**
 * `lazy` wants a default export, and the dialog has a named one. Its code, with all sections,
 * loads when it is first drawn.
 */
const SettingsDialog = lazy(async () => ({
  default: (await import('./settings-dialog.tsx')).SettingsDialog,
}));

const FIRST_SECTION = 'general';

/** Outlives the host, which is drawn anew when another account shows, as it does after signing in from the settings. */
let lastShown = { open: false, section: FIRST_SECTION };

/** The one settings dialog of the main window; `openSettingsDialog` opens it from anywhere. */
export function SettingsDialogHost() {
  const [shown, setShown] = useState(lastShown);
  // Stays true after closing, so the dialog remains mounted and only gets `open` as false.
  const [hasOpened, setHasOpened] = useState(shown.open);
  useEffect(() => {
    lastShown = shown;
    if (shown.open) setHasOpened(true);
  }, [shown]);

  useEffect(() => {
    // An event without a section name in its detail opens the first one.
    const show = (section: unknown) =>
      setShown({ open: true, section: typeof section === 'string' ? section : FIRST_SECTION });
    const open = (event: Event) => show((event as CustomEvent).detail);
    // The section is kept, so the dialog doesn't jump to another while it closes.
    const close = () => setShown((latest) => ({ ...latest, open: false }));
    window.addEventListener(OPEN_SETTINGS_DIALOG_EVENT, open);
    window.addEventListener(CLOSE_SETTINGS_DIALOG_EVENT, close);
    const stop = api.app.onOpenSettings(() => show(FIRST_SECTION));
    return () => {
      window.removeEventListener(OPEN_SETTINGS_DIALOG_EVENT, open);
      window.removeEventListener(CLOSE_SETTINGS_DIALOG_EVENT, close);
      stop();
    };
  }, []);

  if (!hasOpened) return null;
  return (
    <Suspense fallback={null}>
      <SettingsDialog
        open={shown.open}
        section={shown.section}
        onSectionChange={(section) => setShown((latest) => ({ ...latest, section }))}
        onOpenChange={(open) => setShown((latest) => ({ ...latest, open }))}
      />
    </Suspense>
  );
}
