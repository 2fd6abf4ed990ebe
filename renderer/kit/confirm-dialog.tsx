/*
 * Asks the user to confirm something, either by props or by a promise. `useConfirmDialog` keeps
 * the question in state and the promise's resolver in a ref; `ConfirmDialog` tells it of a press
 * on confirm or of closing, and `settle` passes the first of these on as the answer. There is room
 * for one question at a time.
 */
import { type ReactNode, useCallback, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from './alert-dialog.tsx';
import { TextField } from './text-field.tsx';

export interface ConfirmOptions {
  title: string;
  description?: string;
  confirmLabel?: string;
  cancelLabel?: string;
  variant?: 'destructive';
  /** A text that the user types before the confirm button works, such as the name of what goes. */
  confirmText?: string;
}

/** Names may hold what nobody sees and so can't type: several blanks in a row, or accents and Korean syllables in parts. */
const asSeen = (text: string) => text.normalize('NFC').replace(/\s+/g, ' ').trim();

/**
 * With a `confirmText`, the confirm button stays disabled until the typed text matches it after
 * `asSeen`: for `My file`, `My  file ` will do, but `my file` won't. An empty `confirmText` shows
 * no field and blocks nothing.
 */
export function ConfirmDialog({
  open,
  onOpenChange,
  onConfirm,
  title,
  description,
  confirmLabel,
  cancelLabel,
  variant,
  confirmText,
  autoFocusConfirm = false,
  children,
}: ConfirmOptions & {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onConfirm: () => void;
  autoFocusConfirm?: boolean;
  children?: ReactNode;
}) {
  const { t } = useTranslation('common');
  const [typed, setTyped] = useState('');
  const confirmButton = useRef<HTMLButtonElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const fieldId = useId();

  // The component stays mounted while it is closed, so the text of the last time would still be
  // there.
  useEffect(() => {
    if (open) setTyped('');
  }, [open]);

  return (
    <AlertDialog open={open} onOpenChange={onOpenChange}>
      <AlertDialogContent
        onOverlayClick={() => onOpenChange(false)}
        onOpenAutoFocus={(event) => {
          // The field to type in goes first, then the confirm button if the caller wants it. With
          // null the event is left alone, and the dialog chooses by itself.
          const first = confirmText ? field.current : autoFocusConfirm ? confirmButton.current : null;
          if (!first) return;
          event.preventDefault();
          first.focus();
        }}
        {...(description ? {} : { 'aria-describedby': undefined })}
      >
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          {description && <AlertDialogDescription>{description}</AlertDialogDescription>}
        </AlertDialogHeader>
        {confirmText && (
          <label htmlFor={fieldId} className="grid gap-1.5 text-sm">
            <span className="select-text font-medium">{confirmText}</span>
            <TextField
              ref={field}
              id={fieldId}
              value={typed}
              onChange={(event) => setTyped(event.target.value)}
              onKeyDown={(event) => {
                // Goes through the button instead of calling `onConfirm`, because a click on a
                // disabled button does nothing. Enter may also end a syllable that is being
                // composed, which is no answer.
                if (event.key === 'Enter' && !event.nativeEvent.isComposing) confirmButton.current?.click();
              }}
            />
          </label>
        )}
        {children}
        <AlertDialogFooter>
          <AlertDialogCancel>{cancelLabel ?? t('cancel')}</AlertDialogCancel>
          <AlertDialogAction
            ref={confirmButton}
            variant={variant}
            disabled={confirmText !== undefined && asSeen(typed) !== asSeen(confirmText)}
            onClick={onConfirm}
          >
            {confirmLabel ?? t('confirm')}
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}

/** Asks and waits: `if (await confirm({ title })) …`. The owner draws `confirmDialog` once. */
export function useConfirmDialog(): {
  confirm: (options: ConfirmOptions) => Promise<boolean>;
  confirmDialog: ReactNode;
} {
  const pending = useRef<((answer: boolean) => void) | null>(null);
  const [open, setOpen] = useState(false);
  // Kept after the answer, so that the dialog doesn't empty itself while it fades.
  const [latest, setLatest] = useState<ConfirmOptions>({ title: '' });

  // The resolver is taken out before it is called, so only the first answer counts: when a press
  // on confirm also closes the dialog, `settle(true)` is followed by `settle(false)`, which finds
  // null.
  const settle = useCallback((answer: boolean) => {
    const complete = pending.current;
    pending.current = null;
    setOpen(false);
    complete?.(answer);
  }, []);

  const confirm = useCallback((options: ConfirmOptions) => {
    // A question that is still waiting is answered with no; otherwise its caller would wait
    // forever once the resolver is replaced.
    pending.current?.(false);
    // Replaced as a whole, so nothing of the question before, such as its `confirmText`, stays.
    setLatest(options);
    setOpen(true);
    return new Promise<boolean>((resolve) => {
      pending.current = resolve;
    });
  }, []);

  // When the owner goes away, nobody can answer any more, so the waiting caller gets false.
  useEffect(
    () => () => {
      pending.current?.(false);
      pending.current = null;
    },
    [],
  );

  return {
    confirm,
    confirmDialog: (
      <ConfirmDialog
        {...latest}
        open={open}
        onConfirm={() => settle(true)}
        onOpenChange={(next) => {
          if (!next) settle(false);
        }}
      />
    ),
  };
}
