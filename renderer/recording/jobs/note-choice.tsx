/*
 * Lets the user pick the note that an import goes into. The account's notes are read through a
 * query, sorted and given display titles once, then filtered by the search text at each render.
 * The choice itself belongs to the caller, who gets a note id, or null for a new note; only the
 * open state and the search text are kept here.
 */
import { useQuery } from '@tanstack/react-query';
import { Check } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';
import { ChipComboboxTrigger } from '#renderer/kit/chip-combobox-trigger.tsx';
import { Command, CommandInput, CommandItem, CommandList } from '#renderer/kit/command.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import type { LectureNoteInFolder } from '#shared/notes/lecture-note.ts';

/** More of them say nothing to the eye; the search finds the others. */
const SHOWN_NOTES = 100;

/**
 * Bound to an account, so that each account's notes are read separately.
 */
function notesRead(accountId: AccountId) {
  return accountRead(accountId, {
    key: ['import-targets'],
    tables: ['lecture_notes', 'folders'],
    read: ({ lectureNotes }) => lectureNotes.getAll(),
  });
}

/**
 * Dates are compared as strings with the operands swapped, which puts the later one first:
 * `2024-05-02` comes before `2024-05-01`. Equal dates fall back to the id, so the order doesn't
 * shift between reads.
 */
function latestFirst(one: LectureNoteInFolder, other: LectureNoteInFolder): number {
  return other.lecture_date.localeCompare(one.lecture_date) || one.id.localeCompare(other.id);
}

/** Where an import goes: a new note (null), or one that is there already. */
export function NoteChoice({
  value,
  onChange,
  disabled,
}: {
  value: string | null;
  onChange: (noteId: string | null) => void;
  disabled: boolean;
}) {
  const { t } = useTranslation('emptyState');
  const { t: tModal } = useTranslation('modal');
  const { t: tTranscript } = useTranslation('transcript');
  const [isOpen, setOpen] = useState(false);
  // Held here because the Command's own filter is turned off: the component must know the text to
  // do the filtering itself.
  const [query, setQuery] = useState('');
  // Undefined until the first read is done; the list is then empty, and only the new note can be
  // chosen.
  const { data } = useQuery(notesRead(useAccountId()));
  const untitled = tModal('titleDefault');
  // Copied before sorting, since sort works in place and would reorder the query's cached array. A
  // title that is missing or only spaces becomes the default title, so such notes can be found by
  // that word.
  const notes = useMemo(
    () =>
      [...(data ?? [])].sort(latestFirst).map(({ id, title, folder_id, folder_name }) => ({
        id,
        title: title?.trim() || untitled,
        folder: folder_id ? folder_name : null,
      })),
    [data, untitled],
  );
  // Trimmed and in lower case, so ` Bio ` finds `Biology`. Spaces alone count as no search, and
  // the entry for a new note is shown only then.
  const wanted = query.trim().toLowerCase();
  // Filtered first and cut afterwards: the limit applies to the matches, so a search also reaches
  // notes far down the list. With no search text everything matches and the latest notes are
  // shown.
  const found = notes.filter(({ title }) => title.toLowerCase().includes(wanted)).slice(0, SHOWN_NOTES);
  const choose = (noteId: string | null) => {
    onChange(noteId);
    setOpen(false);
  };
  const newNote = t('createNewNoteTarget');
  // Looked up in all notes, not in the found ones, so the trigger keeps its title while a search
  // hides the chosen note. Null matches no id and gives the text for a new note.
  const chosen = notes.find(({ id }) => id === value)?.title ?? newNote;
  return (
    <Popover open={isOpen} onOpenChange={setOpen} modal>
      <PopoverTrigger asChild disabled={disabled}>
        <ChipComboboxTrigger className="max-w-64" aria-label={`${t('uploadTargetNote')}: ${chosen}`}>
          {chosen}
        </ChipComboboxTrigger>
      </PopoverTrigger>
      <PopoverContent align="end" className="w-72 p-0">
        <Command label={t('uploadTargetNote')} shouldFilter={false}>
          <CommandInput value={query} onValueChange={setQuery} placeholder={tTranscript('searchTooltip')} />
          <CommandList>
            {!wanted && (
              <CommandItem value="new" onSelect={() => choose(null)}>
                <span className="flex-1 truncate">{newNote}</span>
                {value === null && <Check aria-hidden />}
              </CommandItem>
            )}
            {found.map(({ id, title, folder }) => (
              <CommandItem key={id} value={id} onSelect={() => choose(id)}>
                <span className="min-w-0 flex-1 truncate">{title}</span>
                {folder && <span className="max-w-24 truncate text-muted-foreground text-xs">{folder}</span>}
                {value === id && <Check aria-hidden />}
              </CommandItem>
            ))}
          </CommandList>
        </Command>
      </PopoverContent>
    </Popover>
  );
}
