import { useEffect, useEffectEvent } from 'react';
import { isEditableTarget } from '#renderer/foundation/keyboard/editable-target.ts';
import { useRecordingContext } from '#renderer/recording/recording-provider.tsx';
import { useAppUpdate } from '#renderer/updates/app-update-provider.tsx';

/**
 * Opens a card that nobody asked for, some time after all is ready and quiet. Whoever is typing or looks at another
 * dialog is left alone meanwhile.
 */
export function useOpening(isReady: boolean, delayMs: number, open: (isOver: () => boolean) => void): void {
  const { isLaunchNoticeShowing } = useAppUpdate();
  const { isRecording } = useRecordingContext();
  const openNow = useEffectEvent(open);
  const mayOpen = isReady && !isLaunchNoticeShowing && !isRecording;
  useEffect(() => {
    if (!mayOpen) return;
    let isOver = false;
    const timer = setInterval(() => {
      if (isBusy()) return;
      clearInterval(timer);
      openNow(() => isOver);
    }, delayMs);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [mayOpen, delayMs]);
}

const isBusy = () =>
  isEditableTarget(document.activeElement) ||
  document.querySelector('[role="dialog"], [role="alertdialog"]') !== null;
