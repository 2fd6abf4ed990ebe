/*
 * Draws the rows of the note picker, one kind for folders and one for notes, both built on a
 * shared button with a mark for being chosen. The rows hold no state: what is selected or expanded
 * comes in as props, and a click calls onPick with note ids and the wanted state. A folder is
 * never selected itself; its mark is worked out from the notes given as its members. Rows fill the
 * height of their container, so that has to be set outside.
 */
import { ChevronRight, Circle, CircleCheck, File, FileText, Folder, Mic, NotebookText } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Badge } from '#renderer/kit/badge.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import type { StudyNoteAvailability } from '#shared/study/study-records.ts';
import { formatDateFull } from '#shared/texts/dates.ts';
import type { PickerFolder, PickerNote } from './picker-data.ts';

/** Room for each level of the tree of folders. */
const INDENT = 18;

function Row({
  isOn,
  isDisabled,
  onToggle,
  icon,
  title,
  subtitle,
  badge,
}: {
  isOn: boolean;
  isDisabled: boolean;
  onToggle: () => void;
  icon: ReactNode;
  title: string;
  subtitle: string;
  badge?: string | undefined;
}) {
  const Mark = isOn ? CircleCheck : Circle;
  return (
    <button
      type="button"
      aria-pressed={isOn}
      disabled={isDisabled}
      onClick={onToggle}
      className="flex h-full w-full min-w-0 flex-1 items-center gap-3 rounded-md px-2 text-left outline-none transition-colors focus-visible:ring-2 focus-visible:ring-ring enabled:hover:bg-accent/60 disabled:opacity-50"
    >
      {icon}
      <span className="min-w-0 flex-1">
        <span className="block truncate text-sm">{title}</span>
        <span className="block truncate text-muted-foreground text-xs">{subtitle}</span>
      </span>
      {badge && <Badge variant="secondary">{badge}</Badge>}
      <Mark
        className={cn('size-5 shrink-0', isOn ? 'fill-primary text-background' : 'text-muted-foreground/60')}
        aria-hidden
      />
    </button>
  );
}

/**
 * Leaves out missing parts, so no separator stands alone.
 */
const joined = (parts: readonly (string | undefined)[]) => parts.filter(Boolean).join(' · ');

export interface FolderRowProps {
  folder: PickerFolder;
  /** Those that a quiz can be made from now. */
  members: readonly string[];
  selected: ReadonlySet<string>;
  onPick: (noteIds: readonly string[], isOn: boolean) => void;
  /** Absent in search results. */
  tree?: { depth: number; hasFolders: boolean; isExpanded: boolean; onExpand: () => void };
  parentPath?: string | undefined;
}

export function PickerFolderRow({ folder, members, selected, onPick, tree, parentPath }: FolderRowProps) {
  const { t } = useTranslation('study');
  // Counts only members, so selected notes outside the folder don't matter. With 2 of 3 selected
  // the folder is off, its badge says 2/3, and a click selects all three. With 3 of 3 it is on,
  // has no badge, and a click clears them.
  const count = members.filter((id) => selected.has(id)).length;
  // The first condition is for a folder without members, where 0 equals 0 and it would look
  // chosen.
  const isOn = count > 0 && count === members.length;
  // Without subfolders the arrow is made invisible but not left out: it keeps its place, so icons
  // on the same level line up. Search results pass no tree and get neither arrow nor indent.
  return (
    <div className="flex h-full items-center" style={{ paddingLeft: (tree?.depth ?? 0) * INDENT }}>
      {tree && (
        <button
          type="button"
          aria-label={folder.name}
          title={t('picker.openFolderHint')}
          aria-expanded={tree.isExpanded}
          disabled={!tree.hasFolders || members.length === 0}
          onClick={tree.onExpand}
          className={cn(
            'grid size-6 shrink-0 place-items-center rounded-sm text-muted-foreground outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring',
            !tree.hasFolders && 'invisible',
          )}
        >
          <ChevronRight
            className={cn('size-4 transition-transform', tree.isExpanded && 'rotate-90')}
            aria-hidden
          />
        </button>
      )}
      <Row
        isOn={isOn}
        isDisabled={members.length === 0}
        onToggle={() => onPick(members, !isOn)}
        icon={<Folder className="size-4 shrink-0 text-muted-foreground" aria-hidden />}
        title={folder.name}
        subtitle={joined([parentPath, t('picker.folderCount', { count: members.length })])}
        badge={count > 0 && !isOn ? `${count}/${members.length}` : undefined}
      />
    </div>
  );
}

export interface NoteRowProps {
  note: PickerNote;
  title: string;
  /** Why no quiz can be made of it. */
  disabledReason: string | undefined;
  /** Undefined until it is known. */
  sources: StudyNoteAvailability | undefined;
  isSelected: boolean;
  onPick: (noteIds: readonly string[], isOn: boolean) => void;
  /** In search results. */
  path?: string | undefined;
}

function iconOf(sources: StudyNoteAvailability | undefined) {
  // A note may have several sources but gets one icon: a transcript wins over a PDF, and a PDF
  // over the rest. Until the sources are known it is a plain file.
  if (!sources) return File;
  if (sources.transcript) return Mic;
  return sources.pdf ? FileText : NotebookText;
}

export function PickerNoteRow({
  note,
  title,
  disabledReason,
  sources,
  isSelected,
  onPick,
  path,
}: NoteRowProps) {
  const { t } = useTranslation('study');
  const Icon = iconOf(sources);
  // A selected note that can't be used now shows as not chosen, though its id may still be in the
  // selection.
  const isOn = isSelected && !disabledReason;
  // Stays undefined while the sources are unknown, and the subtitle then goes without the kinds.
  // Sources that the note lacks leave falsy entries, which are filtered out before joining.
  const kinds = sources && [
    sources.transcript && t('picker.kindRecording'),
    sources.pdf && 'PDF',
    sources.note && t('evidence.note'),
  ];
  // A reason for being disabled takes the place of the whole subtitle: path, kinds and date are
  // not shown beside it.
  return (
    <Row
      isOn={isOn}
      isDisabled={disabledReason !== undefined}
      onToggle={() => onPick([note.id], !isOn)}
      icon={<Icon className="size-4 shrink-0 text-muted-foreground" aria-hidden />}
      title={title}
      subtitle={
        disabledReason ?? joined([path, kinds?.filter(Boolean).join('·'), formatDateFull(note.lectureDate)])
      }
    />
  );
}
