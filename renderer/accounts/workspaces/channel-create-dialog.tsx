/*
 * Shows a dialog with a name field and a member picker, and makes the channel on submit.
 * ChannelCreateDialog holds the name and the chosen ids; MemberPicker keeps its own query and
 * highlight and hands each new list of ids to onChange. The channel is made first and the members
 * are assigned afterwards, as each assignment names the channel's id. A failure of the first step
 * keeps the dialog open, while one of the second still ends in onCreated, onClose and onChanged.
 */
import { X } from 'lucide-react';
import { type FormEvent, type KeyboardEvent, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { WorkspaceMember } from '#bridge/contract/workspaces.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { teamspaceErrorToast } from '../teamspace-errors.ts';
import { memberLabel } from './member-rows.tsx';
import type { WorkspaceManagerProps } from './workspace-manager.tsx';

/** Makes a channel, with the members that are to see its notes. */
export function ChannelCreateDialog({ membership, onClose, onChanged, onCreated }: WorkspaceManagerProps) {
  const { t } = useTranslation('sidebar');
  const { t: tCommon } = useTranslation('common');
  const lookup = useTextLookup('sidebar');
  const { accountId, workspace } = membership;
  const [name, setName] = useState('');
  const [chosenIds, setChosenIds] = useState<readonly string[]>([]);
  // What the user sees of the work: it disables the field and the button, shows the spinner and
  // keeps the dialog from being closed.
  const [isBusy, setBusy] = useState(false);
  // A ref changes at once, state only with the next render, so a second submit in between is
  // stopped by this and not by isBusy.
  const isUnderWay = useRef(false);

  const create = async (event: FormEvent) => {
    event.preventDefault();
    if (isUnderWay.current || !name.trim()) return;
    isUnderWay.current = true;
    setBusy(true);
    const { workspaces } = getAccountDataApi(accountId);
    // Made here and not taken from an answer, so the same id serves create_team, each assign_team
    // and onCreated. A retry gets a new one.
    const channel_id = crypto.randomUUID();
    try {
      await workspaces.action(workspace.id, 'create_team', { name: name.trim(), channel_id });
    } catch (error) {
      teamspaceErrorToast(lookup, error);
      // Both locks open again, since the dialog stays with its name and members for another try.
      isUnderWay.current = false;
      setBusy(false);
      return;
    }
    try {
      // One after another in the order of choice; the first failure ends the loop. With three
      // chosen and the second refused, the third isn't tried.
      for (const user_id of chosenIds) {
        await workspaces.action(workspace.id, 'assign_team', { channel_id, user_id });
      }
    } catch (error) {
      // The channel is there; the others can be added from its members.
      console.error('Failed to add members to a new channel:', error);
      showErrorToast(t('workspaces.failed'));
    }
    // The dialog closes before onChanged is awaited, so the user doesn't wait for the reading.
    onCreated?.(channel_id);
    onClose();
    await onChanged();
  };

  return (
    <Dialog open onOpenChange={(open) => !open && !isBusy && onClose()}>
      <DialogContent className="max-w-[440px]" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{tCommon('workspaceUx.addChannel')}</DialogTitle>
        </DialogHeader>
        <form className="grid grid-cols-1 gap-3" onSubmit={create}>
          <TextField
            value={name}
            placeholder={t('workspaces.name')}
            aria-label={t('workspaces.name')}
            autoComplete="off"
            disabled={isBusy}
            onChange={(event) => setName(event.target.value)}
          />
          <MemberPicker
            members={workspace.members.filter(({ user_id }) => user_id !== accountId)}
            chosenIds={chosenIds}
            onChange={setChosenIds}
          />
          <Button type="submit" className="justify-self-end" disabled={isBusy || !name.trim()}>
            {isBusy && <Spinner />}
            {tCommon('workspaceUx.addChannel')}
          </Button>
        </form>
      </DialogContent>
    </Dialog>
  );
}

function MemberPicker({
  members,
  chosenIds,
  onChange,
}: {
  members: readonly WorkspaceMember[];
  chosenIds: readonly string[];
  onChange: (ids: readonly string[]) => void;
}) {
  const { t } = useTranslation('sidebar');
  const [query, setQuery] = useState('');
  const [highlighted, setHighlighted] = useState(0);
  const listId = useId();
  // Has to stay below the hooks, which React needs in the same order at each render. Someone alone
  // in the workspace gets no picker.
  if (members.length === 0) return null;

  const words = query.trim().toLowerCase();
  // An empty query matches everyone not yet chosen. Name and address are searched as one text, so
  // "bell" finds a member by either.
  const suggestions = members.filter(
    ({ user_id, display_name, email }) =>
      !chosenIds.includes(user_id) && `${display_name ?? ''} ${email ?? ''}`.toLowerCase().includes(words),
  );
  // Goes by chosenIds to keep the order of choice. An id without a member in the list yields []
  // and so no chip.
  const chosen = chosenIds.flatMap((id) => members.find(({ user_id }) => user_id === id) ?? []);
  // Typing can shorten the list under the highlight: with highlighted at 4 and two suggestions
  // left, index is 1. With none left it is -1 and suggestions[index] is undefined, which the uses
  // below allow for.
  const index = Math.min(highlighted, suggestions.length - 1);
  const add = (member: WorkspaceMember | undefined) => {
    if (!member) return;
    // No id comes in twice, as the suggestions leave out those already chosen.
    onChange([...chosenIds, member.user_id]);
    setQuery('');
    setHighlighted(0);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter and the arrows belong to the input method while it composes a character.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault();
      const next = index + (event.key === 'ArrowDown' ? 1 : -1);
      setHighlighted(Math.max(0, Math.min(next, suggestions.length - 1)));
    } else if (event.key === 'Enter' && suggestions[index]) {
      // Enter in a field would submit the form. So it adds a member as long as there is a
      // suggestion, and submits when there is none.
      event.preventDefault();
      add(suggestions[index]);
    } else if (event.key === 'Backspace' && query === '') onChange(chosenIds.slice(0, -1));
  };
  return (
    <div className="grid grid-cols-1 gap-1">
      <div className="flex flex-wrap items-center gap-1">
        {chosen.map((member) => (
          <span
            key={member.user_id}
            className="inline-flex max-w-full items-center gap-1 rounded-full bg-secondary py-0.5 pr-1 pl-2.5 text-xs"
          >
            <span className="truncate">{memberLabel(member)}</span>
            <button
              type="button"
              aria-label={`${t('workspaces.remove')} ${memberLabel(member)}`}
              className="rounded-full outline-none hover:bg-foreground/10 focus-visible:ring-2 focus-visible:ring-ring"
              onClick={() => onChange(chosenIds.filter((id) => id !== member.user_id))}
            >
              <X aria-hidden className="size-3.5" />
            </button>
          </span>
        ))}
      </div>
      <TextField
        role="combobox"
        aria-expanded={suggestions.length > 0}
        aria-controls={listId}
        aria-activedescendant={suggestions[index] && `${listId}-${suggestions[index].user_id}`}
        aria-label={t('workspaces.addMember')}
        placeholder={t('workspaces.addMember')}
        value={query}
        autoComplete="off"
        onChange={(event) => setQuery(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div
        id={listId}
        role="listbox"
        aria-label={t('workspaces.members')}
        className="max-h-40 overflow-y-auto"
      >
        {suggestions.map((member, position) => {
          // With a display name, the address follows it in small type. Without one the label is
          // the address itself, and the comparison below keeps it from showing twice.
          const label = memberLabel(member);
          return (
            <button
              key={member.user_id}
              id={`${listId}-${member.user_id}`}
              type="button"
              role="option"
              aria-selected={position === index}
              tabIndex={-1}
              className={cn(
                'flex h-9 w-full items-center gap-2 rounded-md px-2 text-left text-sm hover:bg-foreground/5',
                position === index && 'bg-foreground/5',
              )}
              // The keyboard stays in the field.
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => add(member)}
            >
              <span
                aria-hidden
                className="grid size-6 shrink-0 place-items-center rounded-full bg-secondary font-medium text-xs"
              >
                {label.slice(0, 1).toUpperCase()}
              </span>
              <span className="truncate">{label}</span>
              {member.email !== label && (
                <span className="truncate text-muted-foreground text-xs">{member.email}</span>
              )}
            </button>
          );
        })}
      </div>
    </div>
  );
}
