import { lazy, Suspense } from 'react';
import { useAutomationsNav } from '#renderer/foundation/navigation/automations-nav.ts';
import { AutomationRunNotices } from './automation-run-notices.tsx';

/** Also for whoever shows a way into the window: it can grow out of it only if it is there at once. */
export const loadAutomationDialog = () => import('./automation-dialog.tsx');
const AutomationDialog = lazy(async () => ({ default: (await loadAutomationDialog()).AutomationDialog }));

/** What automations show over all screens: their window, and what they have done. */
export function AutomationWindowHost() {
  const { view } = useAutomationsNav();
  return (
    <>
      <AutomationRunNotices />
      {view && (
        <Suspense fallback={null}>
          <AutomationDialog />
        </Suspense>
      )}
    </>
  );
}
