import { useEffect, useRef } from 'react';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import type { DestinationDialogProps } from './destination-dialog.tsx';

/** Tells how it went, also when the dialog was closed meanwhile or is about another note by now. */
export function useOutcome({ open, onOpenChange, onDone }: Omit<DestinationDialogProps, 'target'>) {
  const isHere = useRef(false);
  const isSeen = useRef(open);
  isSeen.current = open;
  useEffect(() => {
    isHere.current = true;
    return () => {
      isHere.current = false;
    };
  }, []);
  return {
    succeed(message: string) {
      showSuccessToast(message);
      if (!isHere.current) return;
      onOpenChange(false);
      onDone();
    },
    /** The dialog says it itself where the user sees it. */
    fail(message: string) {
      if (!isHere.current || !isSeen.current) showErrorToast(message);
    },
  };
}
