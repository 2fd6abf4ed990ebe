/*
 * Shows a dialog with one text field and hands the trimmed name to the caller, whose answer
 * decides whether it closes. While that answer is awaited, the field, the button and closing by
 * the user are all blocked.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react';
import { Button } from './button.tsx';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from './dialog.tsx';
import { Spinner } from './spinner.tsx';
import { TextField } from './text-field.tsx';

/** Asks for a name. It stays, with what was typed, until the name was taken. */
export function NameDialog({
  open,
  onClose,
  title,
  label,
  initialName = '',
  onSubmit,
}: {
  open: boolean;
  onClose: () => void;
  /** Also on the button. */
  title: string;
  label: string;
  initialName?: string;
  /** Gets the name without blanks around it. Answers whether it was taken; it tells itself why it wasn't. */
  onSubmit: (name: string) => Promise<boolean>;
}) {
  const [name, setName] = useState(initialName);
  const [isBusy, setBusy] = useState(false);
  // A ref changes at once, whereas `isBusy` is seen after the next render; a second submit in
  // between would still find it false.
  const isUnderWay = useRef(false);
  // The state outlives a closing, so each opening starts again from `initialName`. If that prop
  // changes while the dialog is open, what was typed is replaced too.
  useEffect(() => {
    if (open) setName(initialName);
  }, [open, initialName]);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // Enter can submit without the button, so blanks are refused here as well: "  " does nothing,
    // " Trip " is sent as "Trip".
    if (isUnderWay.current || !name.trim()) return;
    isUnderWay.current = true;
    setBusy(true);
    // Runs after a rejection too, so the form can be used again; the error then goes on and
    // `onClose` isn't reached.
    const isTaken = await onSubmit(name.trim()).finally(() => {
      isUnderWay.current = false;
      setBusy(false);
    });
    if (isTaken) onClose();
  };

  return (
    <Dialog open={open} onOpenChange={(next) => !next && !isBusy && onClose()}>
      <DialogContent className="max-w-[400px]" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
        </DialogHeader>
        <form className="flex gap-2" onSubmit={submit}>
          <TextField
            value={name}
            placeholder={label}
            aria-label={label}
            disabled={isBusy}
            spellCheck={false}
            onChange={(event) => setName(event.target.value)}
          />
          <Button type="submit" disabled={isBusy || !name.trim()}>
            {isBusy && <Spinner />}
            {title}
          </Button>
        </form>
      </DialogContent>
    </Dialog>
  );
}
