import { Copy, Search, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { richTextValueToMarkdown } from '#shared/rich-text/markdown.ts';
import { cn } from '../../kit/class-names.ts';
import { useConfirmDialog } from '../../kit/confirm-dialog.tsx';
import { DropdownMenu, DropdownMenuTrigger } from '../../kit/dropdown-menu.tsx';
import { showErrorToast } from '../../kit/toast.tsx';
import { ToolButton } from '../../kit/tool-button.tsx';
import { RecordingMoreMenu } from '../../recording/controls/recording-more-menu.tsx';
import { TranscriptJobStatus } from '../../recording/controls/transcript-job-status.tsx';
import { useTranscription } from '../../recording/transcription-provider.tsx';
import { DeskSearchBar, type SearchState } from '../../search/desk-search-bar.tsx';
import { useAccountId } from '../../shell/account-data.ts';
import { trackProductEvent } from '../../shell/analytics.ts';
import { useCopyText } from '../../shell/use-copy-text.ts';
import { clearTranscript } from '../../transcript/transcript-store.ts';
import { useWrittenText } from '../open-texts.tsx';
import { SUMMARY } from '../text-kinds.ts';

/** The row below the tabs: what can be done with the view that is shown, or the search in it. */
export function DeskTools({
  search,
  status,
  children,
}: {
  search?: ReactNode;
  status?: ReactNode;
  children?: ReactNode;
}) {
  return (
    <div className="flex min-h-9 shrink-0 items-center gap-0.5 border-t px-2 py-1">
      <div className="flex min-w-0 flex-1 items-center">{search || status}</div>
      {/* A narrow panel has room for one of them. */}
      <div className={cn('flex items-center gap-0.5', search && 'hidden @md:flex')}>{children}</div>
    </div>
  );
}

export function SearchButton({ isOpen, onToggle }: { isOpen: boolean; onToggle: () => void }) {
  const { t } = useTranslation('transcript');
  return (
    <ToolButton label={t('searchTooltip')} aria-pressed={isOpen} onClick={onToggle}>
      <Search aria-hidden />
    </ToolButton>
  );
}

/** For the transcript as a whole, and the recording that it was made from. */
export function TranscriptTools({
  noteId,
  hasEntries,
  recordingId,
  copyMenu,
  search,
}: {
  noteId: string;
  hasEntries: boolean;
  recordingId: string | null;
  copyMenu: ReactNode;
  search: SearchState & { isSearchOpen: boolean; toggleSearch: () => void; closeSearch: () => void };
}) {
  const { t } = useTranslation('transcript');
  if (!hasEntries && recordingId === null) {
    return (
      <div className="shrink-0 border-t px-2 py-1 empty:hidden">
        <TranscriptJobStatus noteId={noteId} />
      </div>
    );
  }
  return (
    <DeskTools
      search={search.isSearchOpen && <DeskSearchBar search={search} onClose={search.closeSearch} />}
      status={<TranscriptJobStatus noteId={noteId} />}
    >
      {hasEntries && <SearchButton isOpen={search.isSearchOpen} onToggle={search.toggleSearch} />}
      {hasEntries && <ClearTranscriptButton noteId={noteId} />}
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <ToolButton label={t('copy')} data-transcript-toolbar-action="copy">
            <Copy aria-hidden />
          </ToolButton>
        </DropdownMenuTrigger>
        {copyMenu}
      </DropdownMenu>
      <RecordingMoreMenu recordingId={recordingId} className="size-7 text-muted-foreground" />
    </DeskTools>
  );
}

function ClearTranscriptButton({ noteId }: { noteId: string }) {
  const { t } = useTranslation(['transcript', 'common']);
  const accountId = useAccountId();
  const { isRecording } = useTranscription();
  const { confirm, confirmDialog } = useConfirmDialog();
  const clear = async () => {
    const isWanted = await confirm({
      title: t('clearTranscriptConfirmTitle'),
      description: t('clearTranscriptConfirmDescription'),
      confirmLabel: t('common:delete'),
      variant: 'destructive',
    });
    if (!isWanted) return;
    try {
      await clearTranscript(accountId, noteId);
    } catch (error) {
      console.error('Failed to clear the transcript:', error);
      return showErrorToast(t('common:unknownError'));
    }
    void trackProductEvent('transcript_deleted', { note_id: noteId });
  };
  return (
    <>
      {!isRecording && (
        <ToolButton label={t('clearTranscriptTooltip')} onClick={clear}>
          <Trash2 aria-hidden />
        </ToolButton>
      )}
      {confirmDialog}
    </>
  );
}

export function CopySummaryButton({ noteId }: { noteId: string }) {
  const { t } = useTranslation('transcript');
  const { text } = useWrittenText(SUMMARY, noteId);
  const copyText = useCopyText();
  const copy = async () => {
    if (!(await copyText(richTextValueToMarkdown(text.value)))) return;
    void trackProductEvent('text_copied', { note_id: noteId, content_type: 'summary', copy_type: 'summary' });
  };
  return (
    <ToolButton label={t('copy')} data-transcript-toolbar-action="copy" onClick={copy}>
      <Copy aria-hidden />
    </ToolButton>
  );
}
