/*
 * Lists members and open invitations and asks for an address, as parts that a dialog puts
 * together. The parts send nothing themselves: each choice goes to a callback of the caller, which
 * does the work. memberLabel and isOwnerAmong hold two rules that other dialogs and menus share,
 * what someone is called and who counts as owner. AddMemberForm waits for its callback, since the
 * answer decides whether the field is emptied.
 */
import { Crown, X } from 'lucide-react';
import { type FormEvent, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge } from '#renderer/kit/badge.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { isValidEmailAddress } from '#shared/email-address.ts';

/** Of a workspace or of a channel. */
export interface Member {
  user_id: string;
  role: string | null;
  email: string | null;
  display_name: string | null;
}

export const memberLabel = ({ display_name, email }: Pick<Member, 'display_name' | 'email'>): string =>
  display_name || email || '';

/**
 * A null or undefined userId matches nobody, as user_id is a string in each member.
 */
export const isOwnerAmong = (members: readonly Member[], userId: string | null | undefined): boolean =>
  members.some((member) => member.user_id === userId && member.role === 'owner');

/**
 * Hidden by opacity and not removed, so the buttons keep their room and can be reached by
 * keyboard. The row needs the class group/member for the hover to work.
 */
const ON_ROW =
  'size-7 text-muted-foreground opacity-0 focus-visible:opacity-100 group-hover/member:opacity-100';

/** Who is in it. An owner can hand it over and remove others. */
export function MemberRows({
  members,
  actorId,
  onMakeOwner,
  onRemove,
}: {
  members: readonly Member[];
  actorId: string | null | undefined;
  /**
   * Called at once on the click; a caller that wants a confirmation asks for it in the callback.
   */
  onMakeOwner: (member: Member) => void;
  onRemove: (member: Member) => void;
}) {
  const { t } = useTranslation('sidebar');
  const isOwner = isOwnerAmong(members, actorId);
  return (
    <ul className="-mx-2 max-h-72 overflow-y-auto text-sm">
      {members.map((member) => {
        const label = memberLabel(member);
        // The owner's row has the badge and no buttons, so owners can't remove themselves here.
        // Their own row isn't marked as "you" either, as the owner badge takes that place.
        const isOwnerRow = member.role === 'owner';
        return (
          <li
            key={member.user_id}
            className="group/member flex min-h-9 items-center gap-2 rounded-md px-2 hover:bg-foreground/5"
          >
            <span className="min-w-0 flex-1 truncate">
              {label}
              {member.email && member.email !== label && (
                <span className="text-muted-foreground"> · {member.email}</span>
              )}
            </span>
            {isOwnerRow && <Badge variant="outline">{t('teamspaceOwnerBadge')}</Badge>}
            {!isOwnerRow && member.user_id === actorId && (
              <Badge variant="secondary">{t('teamspaceYouBadge')}</Badge>
            )}
            {isOwner && !isOwnerRow && (
              <>
                <IconButton
                  label={t('teamspaceMakeOwner')}
                  className={ON_ROW}
                  onClick={() => onMakeOwner(member)}
                >
                  <Crown aria-hidden />
                </IconButton>
                <IconButton
                  label={t('teamspaceRemoveMember')}
                  className={ON_ROW}
                  onClick={() => onRemove(member)}
                >
                  <X aria-hidden />
                </IconButton>
              </>
            )}
          </li>
        );
      })}
    </ul>
  );
}

/** Asks for an address. What was typed stays until it was taken. */
export function AddMemberForm({
  label,
  onAdd,
}: {
  label: string;
  /** Gets the address in small letters. Answers whether it was taken; it tells itself why it wasn't. */
  onAdd: (email: string) => Promise<boolean>;
}) {
  const { t } = useTranslation('sidebar');
  const [email, setEmail] = useState('');
  const [isBusy, setBusy] = useState(false);
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const address = email.trim().toLowerCase();
    if (isBusy) return;
    if (!isValidEmailAddress(address)) return showErrorToast(t('invalidEmailError'));
    setBusy(true);
    // The lock opens on success and on failure. If onAdd rejects, the line below isn't reached and
    // the text stays.
    const isTaken = await onAdd(address).finally(() => setBusy(false));
    if (isTaken) setEmail('');
  };
  return (
    <form className="flex gap-2" onSubmit={submit}>
      <TextField
        value={email}
        placeholder={t('teamspaceInvitePlaceholder')}
        aria-label={t('teamspaceInvitePlaceholder')}
        autoComplete="off"
        spellCheck={false}
        onChange={(event) => setEmail(event.target.value)}
      />
      <Button type="submit" disabled={isBusy || !email.trim()}>
        {isBusy && <Spinner />}
        {label}
      </Button>
    </form>
  );
}

/** Who was invited and hasn't answered. */
export function PendingInvitations({
  invitations,
  isLoading = false,
  onRevoke,
}: {
  invitations: readonly { id: string; email: string }[];
  isLoading?: boolean;
  onRevoke: (id: string) => void;
}): ReactNode {
  const { t } = useTranslation('sidebar');
  // Loading shows the heading with a spinner; an empty list, once loaded, takes the whole section
  // away.
  if (!isLoading && invitations.length === 0) return null;
  return (
    <section className="grid grid-cols-1 gap-1 text-sm">
      <h3 className="font-medium text-muted-foreground text-xs">{t('teamspacePendingInvites')}</h3>
      {isLoading ? (
        <Spinner className="size-4" />
      ) : (
        <ul className="-mx-2">
          {invitations.map(({ id, email }) => (
            <li
              key={id}
              className="group/member flex min-h-9 items-center gap-2 rounded-md px-2 hover:bg-foreground/5"
            >
              <span className="min-w-0 flex-1 truncate text-muted-foreground">{email}</span>
              <IconButton label={t('teamspaceRevokeInvite')} className={ON_ROW} onClick={() => onRevoke(id)}>
                <X aria-hidden />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
