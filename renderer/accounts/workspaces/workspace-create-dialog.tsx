/*
 * Asks for a name and makes a workspace with it. The caller owns open; the name, the busy state
 * and the lock live in here and outlast a closing as long as the component stays mounted. A submit
 * takes the lock, sends the action, closes the dialog and then waits for onCreated. A failure of
 * the action or of onCreated shows a toast, and the lock opens again either way.
 */
import { Hash, UsersRound } from 'lucide-react';
import { type FormEvent, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { teamspaceErrorToast } from '../teamspace-errors.ts';

/** Makes a team workspace for one account; the cloud adds its first channel. */
export function WorkspaceCreateDialog({
  accountId,
  open,
  onOpenChange,
  onCreated,
}: {
  accountId: string;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * What it returns is awaited, so a promise keeps the lock shut until it settles.
   */
  onCreated?: (workspaceId: string) => unknown;
}) {
  const { t, i18n } = useTranslation('common');
  const lookup = useTextLookup('sidebar');
  const [name, setName] = useState('');
  const [isCreating, setCreating] = useState(false);
  // Stops a second submit at once, before the render that disables the button.
  const isUnderWay = useRef(false);
  const fieldId = useId();

  // Empties the name, since the state lives on while open is false and the next opening would show
  // the old text.
  const close = () => {
    setName('');
    onOpenChange(false);
  };
  const create = async (event: FormEvent) => {
    event.preventDefault();
    const wanted = name.trim();
    if (!wanted || isUnderWay.current) return;
    isUnderWay.current = true;
    setCreating(true);
    try {
      // The same id goes to the cloud and to onCreated, so nothing has to be read from the answer.
      const workspaceId = crypto.randomUUID();
      // resolvedLanguage is the language whose texts are really in use; it can be undefined before
      // i18next has loaded, and language steps in then.
      const locale = i18n.resolvedLanguage ?? i18n.language;
      await getAccountDataApi(accountId).workspaces.action(workspaceId, 'create', { name: wanted, locale });
      // First the dialog goes, then the caller leads on. If the action fails, this isn't reached,
      // and the name stays for another try.
      close();
      await onCreated?.(workspaceId);
    } catch (error) {
      teamspaceErrorToast(lookup, error);
    } finally {
      isUnderWay.current = false;
      setCreating(false);
    }
  };

  return (
    <Dialog open={open} onOpenChange={(next) => !next && !isCreating && close()}>
      <DialogContent className="max-w-[440px]" showCloseButton={!isCreating}>
        <DialogHeader>
          <span className="mb-1 grid size-9 place-items-center rounded-lg bg-secondary">
            <UsersRound aria-hidden className="size-5" />
          </span>
          <DialogTitle>{t('workspaceUx.createTitle')}</DialogTitle>
          <DialogDescription>{t('workspaceUx.createDescription')}</DialogDescription>
        </DialogHeader>
        <form className="grid gap-4" onSubmit={create}>
          <div className="grid gap-1.5">
            <label htmlFor={fieldId} className="font-medium text-sm">
              {t('workspaceUx.nameLabel')}
            </label>
            <TextField
              id={fieldId}
              value={name}
              placeholder={t('workspaceUx.namePlaceholder')}
              autoComplete="off"
              disabled={isCreating}
              onChange={(event) => setName(event.target.value)}
            />
          </div>
          <div className="grid gap-1 rounded-lg border p-3 text-sm">
            <p className="flex items-center gap-1.5 font-medium">
              <Hash aria-hidden className="size-4 text-muted-foreground" />
              {lookup('workspaces.defaultChannel')}
            </p>
            <p className="text-muted-foreground">{t('workspaceUx.defaultChannelDescription')}</p>
          </div>
          <p className="text-muted-foreground text-xs">{t('workspaceUx.personalFolderHint')}</p>
          <DialogFooter>
            <Button variant="outline" disabled={isCreating} onClick={close}>
              {t('cancel')}
            </Button>
            <Button type="submit" disabled={isCreating || !name.trim()}>
              {isCreating && <Spinner />}
              {t(isCreating ? 'workspaceUx.creating' : 'workspaceUx.createAction')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
