/*
 * Draws the row of tools between the tabs of a desk and its content, for the transcript and for
 * the summary. DeskTools only lays out the row: a search or else a status on the left, buttons on
 * the right. Whether a search is open comes in through props, so the button and the search bar
 * agree on it. Clearing and copying get the account, the text and the dialog from hooks, and both
 * report their event only after the work has succeeded.
 */
import { Copy, Search, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useWrittenText } from '#renderer/documents/open-texts.tsx';
import { SUMMARY } from '#renderer/documents/text-kinds.ts';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import { DeskSearchBar, type SearchState } from '#renderer/foundation/find/desk-search-bar.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { useCopyText } from '#renderer/foundation/use-copy-text.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { DropdownMenu, DropdownMenuTrigger } from '#renderer/kit/dropdown-menu.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { RecordingMoreMenu } from '#renderer/recording/controls/recording-more-menu.tsx';
import { TranscriptJobStatus } from '#renderer/recording/controls/transcript-job-status.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { clearTranscript } from '#renderer/transcript/transcript-store.ts';
import { richTextValueToMarkdown } from '#shared/rich-text/markdown.ts';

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
  // A caller may pass false for search, as an expression like isSearchOpen && bar does; that falls
  // through to the status. While a search is shown, the buttons are hidden until the container is
  // wide enough for both.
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
  // With neither text nor a recording the tools have nothing to work on, so only the job status is
  // drawn. When that renders nothing, empty:hidden takes the border and padding away too. A
  // recording without text still gets the full row below, only without the search and clear
  // buttons.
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
  // Not narrowed to this note by comparing recordingNoteId: the button is hidden whenever the
  // provider reports a recording.
  const { isRecording } = useTranscription();
  const { confirm, confirmDialog } = useConfirmDialog();
  // Asks first, then deletes, then reports. A refusal ends it silently and a failure ends it with
  // a toast; the return in the catch keeps a failed deletion from being counted as
  // transcript_deleted.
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
    // The rich text is turned into Markdown at the click, from the value of the latest render.
    // When copyText reports that nothing was copied, no event is sent.
    if (!(await copyText(richTextValueToMarkdown(text.value)))) return;
    void trackProductEvent('text_copied', { note_id: noteId, content_type: 'summary', copy_type: 'summary' });
  };
  return (
    <ToolButton label={t('copy')} data-transcript-toolbar-action="copy" onClick={copy}>
      <Copy aria-hidden />
    </ToolButton>
  );
}
