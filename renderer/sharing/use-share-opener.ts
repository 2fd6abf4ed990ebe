import { type ReactNode, useState } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { useMoveBeforeShare } from './move-before-share.tsx';

/** What a dialog is about. It stays while the dialog closes. */
export interface ShareTarget {
  id: string;
  name: string;
  accountId: AccountId;
}

export interface ShareOpener {
  /** Absent where nobody can sign in; menus then have no entry for it. */
  open: ((id: string, name: string, accountId?: AccountId) => void) | undefined;
  target: ShareTarget | null;
  isOpen: boolean;
  setOpen: (isOpen: boolean) => void;
  /** Drawn once by the caller. */
  moveConfirmation: ReactNode;
}

/** Leads to the dialog of a note or folder, by way of an account if need be. */
export function useShareOpener(type: 'note' | 'folder'): ShareOpener {
  const screenAccount = useAccountId();
  const { user, openLoginForm } = useUser();
  const { offerMove, moveConfirmation } = useMoveBeforeShare();
  const [target, setTarget] = useState<ShareTarget | null>(null);
  const [isOpen, setOpen] = useState(false);
  const open = appOnly((id: string, name: string, wanted?: AccountId) => {
    const accountId = wanted === undefined ? screenAccount : wanted;
    if (accountId === null) {
      void offerMove({ originalId: id, type, name });
      return;
    }
    const show = () => {
      setTarget({ id, name, accountId });
      setOpen(true);
    };
    if (accountId === undefined && !user) openLoginForm(show);
    else show();
  });
  return { open: availableFeatures.sharing ? open : undefined, target, isOpen, setOpen, moveConfirmation };
}

/** Another note, or the same in another account, starts anew. */
export const keyOfTarget = ({ accountId, id }: ShareTarget) =>
  JSON.stringify([accountId === undefined ? 'legacy' : 'scoped', accountId, id]);
