import { useState } from 'react';
import {
  AUTOMATION_WINDOW_TRANSITION,
  type AutomationView,
  useAutomationsNav,
} from '#renderer/foundation/navigation/automations-nav.ts';
import { Dialog, DialogContent } from '#renderer/kit/dialog.tsx';
import { AutomationWindow } from './automation-window.tsx';

/** The window in which automations are made and changed. */
export function AutomationDialog() {
  const { view, replaceWith } = useAutomationsNav();
  if (!view) return null;
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && replaceWith()}>
      <Content view={view} />
    </Dialog>
  );
}

function Content({ view }: { view: AutomationView }) {
  // Two would darken what is behind them twice.
  const [isOverDialog] = useState(
    () => document.querySelector('[data-slot="dialog-content"][data-state="open"]') !== null,
  );
  return (
    <DialogContent
      {...(isOverDialog && { overlayClassName: 'bg-transparent dark:bg-transparent' })}
      // It holds a conversation, in which Escape stops an answer.
      onEscapeKeyDown={(event) => event.preventDefault()}
      className="flex h-[80vh] w-[max(50vw,880px)] max-w-[95vw] flex-col gap-0 overflow-hidden p-0"
      style={{ viewTransitionName: AUTOMATION_WINDOW_TRANSITION }}
    >
      <AutomationWindow view={view} />
    </DialogContent>
  );
}
