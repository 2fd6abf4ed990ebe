import { AudioLines, ChevronRight, Lock, Presentation } from 'lucide-react';
import type { ComponentType } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import type { FolderNode } from '#renderer/notes/tree-model.ts';
import { FolderColorDot } from '../folders/folder-color-dot.tsx';

export function FolderIcon({
  node,
  isOpen,
  onToggle,
}: {
  node: FolderNode;
  isOpen: boolean;
  onToggle: () => void;
}) {
  return (
    <>
      <button
        type="button"
        // For the pointer only: the row itself says whether it is open, and the arrow keys open and close it.
        tabIndex={-1}
        aria-hidden
        className="grid size-4 shrink-0 place-items-center rounded-sm text-muted-foreground hover:bg-foreground/8 hover:text-foreground"
        onClick={(event) => {
          event.stopPropagation();
          onToggle();
          // Keys go on from the row.
          event.currentTarget.closest<HTMLElement>('[data-node-id]')?.focus({ preventScroll: true });
        }}
      >
        <ChevronRight
          aria-hidden
          className={cn('size-3.5 transition-transform duration-150', isOpen && 'rotate-90')}
        />
      </button>
      <FolderColorDot hue={node.originalData.color_hue} className="-mx-1" />
    </>
  );
}

export function NoteIcon({
  noteId,
  isLocked,
  isInFolder,
}: {
  noteId: string;
  isLocked: boolean;
  isInFolder: boolean;
}) {
  const hasSlides = useSidebarPart(({ noteIdsWithSlides }) => noteIdsWithSlides.has(noteId));
  const hasGaps = useSidebarPart(({ transcriptGapNoteIds }) => transcriptGapNoteIds.has(noteId));
  const Icon = isLocked ? Lock : hasSlides ? Presentation : PageIcon;
  return (
    // Under the colour of the folder that it is in.
    <span className={cn('relative grid size-4 shrink-0 place-items-center', isInFolder && 'ml-5')}>
      <Icon aria-hidden className="size-4 text-muted-foreground" strokeWidth={1.75} />
      {hasGaps && <TranscriptGapMark />}
    </span>
  );
}

/** What kind of note it is, for lists that have room to tell. */
export function resolveNoteIcon(
  hasSlides: boolean,
  hasTranscript: boolean,
): ComponentType<{ className?: string }> {
  if (hasSlides) return Presentation;
  return hasTranscript ? AudioLines : PageIcon;
}

/** One path, since a long tree draws it in nearly every row that scrolls into view. */
function PageIcon({ className }: { className?: string }) {
  return (
    <svg aria-hidden="true" viewBox="0 0 16 16" className={cn('note-icon', className)}>
      <path d="M9.25 1.75H4.5A1.25 1.25 0 0 0 3.25 3v10c0 .69.56 1.25 1.25 1.25h7c.69 0 1.25-.56 1.25-1.25V5.25zv3.5h3.5M5.75 8.25h4.5M5.75 11h4.5" />
    </svg>
  );
}

function TranscriptGapMark() {
  const { t } = useTranslation('sidebar');
  return (
    <span
      role="img"
      aria-label={t('transcriptGapMarker')}
      title={t('transcriptGapMarker')}
      className="absolute -right-0.5 -bottom-0.5 size-2 rounded-full border-2 border-sidebar bg-recording"
    />
  );
}
