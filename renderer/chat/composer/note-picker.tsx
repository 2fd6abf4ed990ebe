/*
 * Offers the notes that can go with a question in a popover, as a folder tree or as a flat list.
 * NoteChoice turns either source into one array of rows, and a virtualizer draws those near the
 * visible part. What is ticked is read from the draft's notes and each change goes back through
 * toggleNote, so no second copy of the selection can drift from the draft. A folder's checkbox
 * acts on the notes at any depth below it.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { AtSign, Check, ChevronDown, ChevronRight, FileText, Folder } from 'lucide-react';
import { type CSSProperties, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Checkbox } from '#renderer/kit/checkbox.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { findNotes, type NotePathEntry, parseNoteQuery } from '#renderer/notes/note-search.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { FolderNode, SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';
import { toggleNote, useDraftPart } from '../state/drafts.ts';
import { useGlobalChat } from '../state/global-chat.tsx';
import { toAttachment, useNoteIndex } from './note-index.ts';

/**
 * In pixels, for each row. The rows are placed by this number and never measured, so one that
 * needed more height would run into the next.
 */
const ROW_HEIGHT = 32;

/** A note or folder, and the folders that it lies in. */
type Placed<Node = SidebarTreeNode> = { node: Node; folderSegments: readonly string[] };
/**
 * The part that tree rows and index entries have in common, so both can be checked and toggled by
 * the same functions.
 */
type PlacedNote = Pick<NotePathEntry, 'node' | 'folderSegments'>;

/** Adds notes to a question, and takes them out again: from the folders, or by a search. */
export function NotePicker({ draftKey }: { draftKey: string }) {
  const { t } = useTranslation('chat');
  const [isOpen, setOpen] = useState(false);
  // Held above NoteChoice, so the open folders stay known even if closing unmounts the popover's
  // content. A toggle makes a new set by symmetric difference: from a and b, toggling b leaves a,
  // and toggling c gives a, b and c.
  const [openFolders, setOpenFolders] = useState<ReadonlySet<string>>(new Set());
  return (
    <Popover open={isOpen} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <ToolButton label={t('attachNotes')}>
          <AtSign aria-hidden />
        </ToolButton>
      </PopoverTrigger>
      <PopoverContent side="top" align="start" className="w-80 p-2">
        <NoteChoice
          draftKey={draftKey}
          openFolders={openFolders}
          onToggleFolder={(id) => setOpenFolders(new Set(openFolders.symmetricDifference(new Set([id]))))}
        />
      </PopoverContent>
    </Popover>
  );
}

function NoteChoice({
  draftKey,
  openFolders,
  onToggleFolder,
}: {
  draftKey: string;
  openFolders: ReadonlySet<string>;
  onToggleFolder: (id: string) => void;
}) {
  const { t } = useTranslation(['chat', 'modal']);
  const { workspaceId, sourceScope } = useGlobalChat();
  const { treeData } = useSidebar();
  const index = useNoteIndex();
  const notes = useDraftPart(draftKey, (draft) => draft.notes);
  const [search, setSearch] = useState('');
  const words = parseNoteQuery(search);
  // The folder view draws the sidebar's main tree, which matches the index only without a
  // workspace and a scope. With either of them, or during a search, the rows come from the index
  // and show their path as text.
  const isFlat = words.length > 0 || workspaceId !== undefined || sourceScope !== undefined;
  // Without search words the whole index is offered, not an empty list.
  const found = words.length > 0 ? findNotes(index, words) : index;
  const rows = isFlat ? found : listOpen(treeData, openFolders);

  // A set, because a folder row asks this for each note below it.
  const attached = new Set(notes.map(({ noteId }) => noteId));
  // Notes are matched by originalId, the id that an attachment keeps as noteId. Row keys and open
  // folders go by node.id, and the two must not be mixed.
  const isAttached = ({ node }: PlacedNote) => attached.has(node.originalId);
  const toggle = (note: PlacedNote) => toggleNote(draftKey, toAttachment(note, t('modal:titleDefault')));

  const scroller = useRef<HTMLDivElement>(null);
  // Draws the rows in sight and four more on each side, so a long list stays cheap to scroll.
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    // Keys follow the node, so a row keeps its identity when a folder above it opens and moves it
    // down.
    getItemKey: (place) => rows[place]?.node.id ?? place,
    overscan: 4,
  });
  return (
    <>
      <TextField
        autoFocus
        value={search}
        onChange={({ target }) => setSearch(target.value)}
        placeholder={t('attachSearchPlaceholder')}
        aria-label={t('attachSearchPlaceholder')}
        className="mb-2 h-8"
      />
      {rows.length === 0 && <p className="px-2 py-1.5 text-muted-foreground text-sm">{t('attachNoNotes')}</p>}
      <div ref={scroller} className="max-h-72 overflow-y-auto">
        <div className="relative" style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index: place, key, start, size }) => {
            const row = rows[place];
            // A place beyond the current rows draws nothing.
            if (!row) return null;
            const { node, folderSegments } = row;
            // Each folder above a row indents it by 0.75rem on top of 0.5rem: two folders give 2 *
            // 0.75 + 0.5 = 2rem. Flat rows stay at 0.5rem.
            const depth = isFlat ? 0 : folderSegments.length;
            const style: CSSProperties = {
              transform: `translateY(${start}px)`,
              height: size,
              paddingLeft: `${depth * 0.75 + 0.5}rem`,
            };
            return node.type === 'folder' ? (
              <FolderRow
                key={key}
                folder={{ node, folderSegments }}
                isOpen={openFolders.has(node.id)}
                onOpen={() => onToggleFolder(node.id)}
                isAttached={isAttached}
                toggle={toggle}
                style={style}
              />
            ) : (
              <NoteRow
                key={key}
                title={getNoteDisplayName(node.name, t('modal:titleDefault'))}
                path={isFlat ? folderSegments.join('/') : ''}
                isAttached={isAttached({ node, folderSegments })}
                onToggle={() => toggle({ node, folderSegments })}
                style={style}
              />
            );
          })}
        </div>
      </div>
    </>
  );
}

/** The rows of a forest, without what lies in closed folders. */
function listOpen(
  nodes: readonly SidebarTreeNode[],
  openFolders: ReadonlySet<string>,
  folderSegments: readonly string[] = [],
): Placed[] {
  // Puts each row before what lies in it. If A is open and holds the note x and a closed folder B,
  // the rows are A, x, B, where x and B carry A as their folder segment.
  return nodes.flatMap((node): Placed[] => {
    const row = { node, folderSegments };
    // A closed folder gives its own row and isn't entered. A folder inside it may still be marked
    // open, and shows its content again once the outer one is opened.
    if (node.type === 'note' || !openFolders.has(node.id)) return [row];
    return [row, ...listOpen(node.children, openFolders, [...folderSegments, node.name])];
  });
}

/**
 * Goes through all folders below, open or closed, since ticking a folder also means the notes that
 * aren't visible. Folders without notes add nothing.
 */
function notesBelow({ node, folderSegments }: Placed<FolderNode>): PlacedNote[] {
  // The folder's own name belongs to the path of its notes, just as listOpen adds it; a note
  // ticked through its folder gets the same path as one ticked by itself.
  const inside = [...folderSegments, node.name];
  return node.children.flatMap((child) =>
    child.type === 'note'
      ? [{ node: child, folderSegments: inside }]
      : notesBelow({ node: child, folderSegments: inside }),
  );
}

function FolderRow({
  folder,
  isOpen,
  onOpen,
  isAttached,
  toggle,
  style,
}: {
  folder: Placed<FolderNode>;
  isOpen: boolean;
  onOpen: () => void;
  isAttached: (note: PlacedNote) => boolean;
  toggle: (note: PlacedNote) => void;
  /**
   * Gives the row its offset, height and indent. The offset is a shift from the top of the list,
   * so the row has to be positioned absolutely at 0.
   */
  style: CSSProperties;
}) {
  const { t } = useTranslation('chat');
  const { name } = folder.node;
  const notes = notesBelow(folder);
  // The length is checked because every() is true for an empty list, which would show an empty
  // folder as ticked. A folder with only some notes attached counts as not whole.
  const isWhole = notes.length > 0 && notes.every(isAttached);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <div className="absolute inset-x-0 top-0 flex items-center rounded-md pr-2 hover:bg-accent" style={style}>
      <button
        type="button"
        aria-expanded={isOpen}
        onClick={onOpen}
        className="flex h-full min-w-0 flex-1 items-center gap-1.5 rounded-sm text-left text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring"
      >
        <Chevron aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
        <Folder aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <span className="truncate">{name}</span>
      </button>
      <Checkbox
        checked={isWhole}
        disabled={notes.length === 0}
        aria-label={`${t(isWhole ? 'detachFolder' : 'attachFolder')}: ${name}`}
        onCheckedChange={() => {
          // Toggles only the notes that are in the state to be left. With one of three notes
          // attached, isWhole is false and the other two are added; with all three attached, all
          // are taken out. Toggling each note blindly would remove the one already there. Both
          // values belong to this render, so the toggles don't shift the test midway.
          for (const note of notes) if (isAttached(note) === isWhole) toggle(note);
        }}
      />
    </div>
  );
}

function NoteRow({
  title,
  path,
  isAttached,
  onToggle,
  style,
}: {
  title: string;
  /**
   * Empty in the folder view, where the indent already shows the place; the row then leaves the
   * text out.
   */
  path: string;
  isAttached: boolean;
  onToggle: () => void;
  style: CSSProperties;
}) {
  // The whole row is one button, and its state is told by aria-pressed. The tick is therefore only
  // drawn: a real checkbox inside a button would be a control within a control.
  return (
    <button
      type="button"
      aria-pressed={isAttached}
      onClick={onToggle}
      style={style}
      className={cn(
        'absolute inset-x-0 top-0 flex items-center gap-2 rounded-md pr-2 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset',
        isAttached && 'bg-accent/60',
      )}
    >
      <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1 truncate">{title}</span>
      {path && <span className="max-w-[45%] truncate text-muted-foreground text-xs">{path}</span>}
      <span
        className={cn(
          'grid size-4 shrink-0 place-items-center rounded-sm border border-input',
          isAttached && 'border-primary bg-primary text-primary-foreground',
        )}
      >
        {isAttached && <Check aria-hidden className="size-3.5" />}
      </span>
    </button>
  );
}
