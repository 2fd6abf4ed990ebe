/*
 * Puts the error content into a dialog and wires up its ways out. Trying another card and using
 * auto mode both close the dialog, while opening the feedback page leaves it open.
 */
import { useQuery } from '@tanstack/react-query';
import { api } from '#bridge/client/window.ts';
import type { GpuAttempt } from '#bridge/contract/transcription.ts';
import { Dialog, DialogContent } from '#renderer/kit/dialog.tsx';
import { GpuErrorContent } from './gpu-error-content.tsx';

const feedbackUrlRead = { queryKey: ['feedback-url'], queryFn: () => api.actions.getFeedbackUrl() };

/** Speech recognition could not start on the graphics cards that were tried. */
export function GpuErrorDialog({
  open,
  onOpenChange,
  isAllFailed,
  attempts,
  onTryAnother,
  onUseAuto,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** More than one was tried. */
  isAllFailed: boolean;
  attempts: readonly GpuAttempt[];
  onTryAnother?: () => void;
  onUseAuto?: () => void;
}) {
  // The address is asked for only while the dialog is open. Until it is there, no feedback handler
  // is passed on and the button stays away.
  const { data: feedbackUrl } = useQuery({ ...feedbackUrlRead, enabled: open });
  // Builds a click handler that runs the action, if there is one, and then closes.
  const closing = (action?: () => void) => () => {
    action?.();
    onOpenChange(false);
  };
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <GpuErrorContent
          isAllFailed={isAllFailed}
          attempts={attempts}
          onTryAnother={closing(onTryAnother)}
          onUseAuto={closing(onUseAuto)}
          onFeedback={feedbackUrl ? () => void api.app.openExternal(feedbackUrl) : undefined}
        />
      </DialogContent>
    </Dialog>
  );
}
