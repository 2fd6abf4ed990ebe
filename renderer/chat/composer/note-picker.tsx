import { AtSign, ChevronDown, ChevronRight, FileText, Folder } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Checkbox } from '#renderer/kit/checkbox.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { findNotes, type NotePathEntry, parseNoteQuery } from '#renderer/notes/note-search.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import type { FolderNode, NoteNode, SidebarTreeNode } from '#renderer/notes/tree-model.ts';
import { getNoteDisplayName } from '#shared/notes/note-title.ts';
import { toggleNote, useDraftPart } from '../state/drafts.ts';
import { useGlobalChat } from '../state/global-chat.tsx';
import { toAttachment, useNoteIndex } from './note-index.ts';

/** Adds notes to a question, and takes them out again: from the folders, or by a search. */
export function NotePicker({ draftKey }: { draftKey: string }) {
  const { t } = useTranslation('chat');
  const [isOpen, setOpen] = useState(false);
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

interface Choice {
  attached: ReadonlySet<string>;
  toggle: (entry: Pick<NotePathEntry, 'node' | 'folderSegments'>) => void;
  openFolders: ReadonlySet<string>;
  onToggleFolder: (id: string) => void;
}

function NoteChoice({
  draftKey,
  ...folders
}: { draftKey: string } & Pick<Choice, 'openFolders' | 'onToggleFolder'>) {
  const { t } = useTranslation(['chat', 'modal']);
  const { workspaceId, sourceScope } = useGlobalChat();
  const { treeData } = useSidebar();
  const index = useNoteIndex();
  const notes = useDraftPart(draftKey, (draft) => draft.notes);
  const [search, setSearch] = useState('');
  const isFlat = search.trim() !== '' || workspaceId !== undefined || sourceScope !== undefined;
  const entries = isFlat ? findNotes(index, parseNoteQuery(search)) : [];
  const choice: Choice = {
    ...folders,
    attached: new Set(notes.map(({ noteId }) => noteId)),
    toggle: (entry) => toggleNote(draftKey, toAttachment(entry, t('modal:titleDefault'))),
  };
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
      <div className="max-h-72 overflow-y-auto">
        {(isFlat ? entries : treeData).length === 0 && (
          <p className="px-2 py-1.5 text-muted-foreground text-sm">{t('attachNoNotes')}</p>
        )}
        {entries.map((entry) => (
          <NoteRow key={entry.node.id} choice={choice} {...entry}>
            {entry.folderSegments.length > 0 && (
              <span className="max-w-[45%] truncate text-muted-foreground text-xs">
                {entry.folderSegments.join('/')}
              </span>
            )}
          </NoteRow>
        ))}
        {!isFlat && <Tree nodes={treeData} choice={choice} folderSegments={[]} />}
      </div>
    </>
  );
}

const indent = (folderSegments: readonly string[]) => ({
  paddingLeft: `${folderSegments.length * 0.75 + 0.5}rem`,
});

function Tree({
  nodes,
  ...place
}: {
  nodes: readonly SidebarTreeNode[];
  choice: Choice;
  folderSegments: readonly string[];
}) {
  return nodes.map((node) =>
    node.type === 'folder' ? (
      <FolderRows key={node.id} node={node} {...place} />
    ) : (
      <NoteRow key={node.id} node={node} style={indent(place.folderSegments)} {...place} />
    ),
  );
}

function FolderRows({
  node,
  choice,
  folderSegments,
}: {
  node: FolderNode;
  choice: Choice;
  folderSegments: readonly string[];
}) {
  const { t } = useTranslation('chat');
  const isOpen = choice.openFolders.has(node.id);
  const inside = [...folderSegments, node.name];
  const notes = notesBelow(node.children, inside);
  const isAttached = (entry: Pick<NotePathEntry, 'node'>) => choice.attached.has(entry.node.originalId);
  const isWhole = notes.length > 0 && notes.every(isAttached);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <>
      <div className="flex items-center rounded-md pr-2 hover:bg-accent" style={indent(folderSegments)}>
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => choice.onToggleFolder(node.id)}
          className="flex min-w-0 flex-1 items-center gap-1.5 rounded-sm py-1.5 text-left text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring"
        >
          <Chevron aria-hidden className="size-3.5 shrink-0 text-muted-foreground" />
          <Folder aria-hidden className="size-4 shrink-0 text-muted-foreground" />
          <span className="truncate">{node.name}</span>
        </button>
        <Checkbox
          checked={isWhole}
          disabled={notes.length === 0}
          aria-label={`${t(isWhole ? 'detachFolder' : 'attachFolder')}: ${node.name}`}
          onCheckedChange={() => {
            for (const entry of notes) if (isAttached(entry) === isWhole) choice.toggle(entry);
          }}
        />
      </div>
      {isOpen && <Tree nodes={node.children} choice={choice} folderSegments={inside} />}
    </>
  );
}

function notesBelow(
  nodes: readonly SidebarTreeNode[],
  folderSegments: readonly string[],
): Pick<NotePathEntry, 'node' | 'folderSegments'>[] {
  return nodes.flatMap((node) =>
    node.type === 'note'
      ? [{ node, folderSegments }]
      : notesBelow(node.children, [...folderSegments, node.name]),
  );
}

function NoteRow({
  node,
  folderSegments,
  choice,
  style,
  children,
}: {
  node: NoteNode;
  folderSegments: readonly string[];
  choice: Choice;
  style?: { paddingLeft: string };
  children?: ReactNode;
}) {
  const { t } = useTranslation('modal');
  const isAttached = choice.attached.has(node.originalId);
  return (
    <button
      type="button"
      aria-pressed={isAttached}
      onClick={() => choice.toggle({ node, folderSegments })}
      style={style}
      className={cn(
        'flex w-full items-center gap-2 rounded-md px-2 py-1.5 text-left text-sm outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring',
        isAttached && 'bg-accent/60',
      )}
    >
      <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1 truncate">{getNoteDisplayName(node.name, t('titleDefault'))}</span>
      {children}
      <span
        aria-hidden
        className={cn(
          'grid size-4 shrink-0 place-items-center rounded-sm border border-input text-[10px]',
          isAttached && 'border-primary bg-primary text-primary-foreground',
        )}
      >
        {isAttached && '✓'}
      </span>
    </button>
  );
}
