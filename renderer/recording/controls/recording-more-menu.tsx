/*
 * Puts a menu behind an ellipsis button with two actions for a note's recording: exporting the
 * file and transcribing it again in a chosen language. Export runs straight from the menu item and
 * reports by toast. Transcribing again goes through a confirm dialog, whose open state and
 * language are one value held by the menu: choosing the item sets it to the current lecture
 * language, and closing sets it back to null.
 */
import { Download, Ellipsis, Globe, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { ConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { showErrorToast, showSuccessToast, showToast } from '#renderer/kit/toast.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { failureAnswer } from '#shared/coded-error.ts';
import { isJobInProgress } from '#shared/recording/background-job.ts';
import { useBackgroundTranscription } from '../background-transcription.ts';
import { useRefusalText } from '../jobs/use-refusal-text.ts';
import { LanguageCombobox } from '../languages/language-combobox.tsx';
import { useTranscription } from '../transcription-provider.tsx';

/** Saving a copy of the note's recording. */
function useExportRecording(recordingId: string | null): () => Promise<void> {
  const { t } = useTranslation('transcript');
  const client = useAccountDataApi();
  const { selectedNoteId } = useNote();
  const { isRecording, isStopping, recordingNoteId } = useTranscription();
  return async () => {
    // Only a recording of the selected note stands in the way; one that runs or stops in another
    // note doesn't prevent this export.
    if ((isRecording || isStopping) && recordingNoteId === selectedNoteId) {
      showToast(t('exportRecordingStopFirst'));
      return;
    }
    try {
      // The menu renders nothing for a null recordingId, so its export item is there only when an
      // id is.
      const answer = await client.recording.exportFile(recordingId ?? '');
      // Three outcomes: a refusal is thrown to share the error toast with a rejected call, a
      // cancelled export ends without a toast, and a finished one is confirmed.
      if (!answer.success) throw new Error(answer.error);
      if (!answer.canceled) showSuccessToast(t('exportRecordingDone'));
    } catch (error) {
      console.error('Export recording error:', error);
      showErrorToast(t('exportRecordingFailed'));
    }
  };
}

/** What else can be done with a note's recording. */
export function RecordingMoreMenu({
  recordingId,
  className,
}: {
  recordingId: string | null;
  className?: string;
}) {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const { isRecording, isStopping, lectureLanguage } = useTranscription();
  const { activeJob } = useBackgroundTranscription();
  const exportRecording = useExportRecording(recordingId);
  // Both the dialog's open state and its choice. It is a copy: picking another language in the
  // dialog leaves the lecture language for new recordings as it was.
  const [language, setLanguage] = useState<string | null>(null);
  // Has to stay below the hooks, which React needs to run in the same order on each render.
  if (recordingId === null) return null;
  // The dialog stands beside the menu, not inside its content, so it doesn't depend on the menu
  // staying open after an item is chosen. The second item is disabled during a recording, a stop
  // or a background job in progress; export has its own check and answers with a toast instead.
  return (
    <>
      <DropdownMenu modal={false}>
        <Tooltip>
          <TooltipTrigger asChild>
            <DropdownMenuTrigger asChild>
              <Button variant="ghost" size="icon-sm" aria-label={tCommon('more')} className={className}>
                <Ellipsis aria-hidden />
              </Button>
            </DropdownMenuTrigger>
          </TooltipTrigger>
          <TooltipContent>{tCommon('more')}</TooltipContent>
        </Tooltip>
        <DropdownMenuContent align="end">
          <DropdownMenuItem onSelect={exportRecording}>
            <Download aria-hidden />
            {t('exportRecording')}
          </DropdownMenuItem>
          <DropdownMenuItem
            disabled={isRecording || isStopping || isJobInProgress(activeJob)}
            onSelect={() => setLanguage(lectureLanguage)}
          >
            <RefreshCw aria-hidden />
            {t('retranscribeAll')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <RetranscribeDialog language={language} onLanguageChange={setLanguage} />
    </>
  );
}

function RetranscribeDialog({
  language,
  onLanguageChange,
}: {
  /** Null: closed. */
  language: string | null;
  /**
   * Takes a code to change the language, or null to close the dialog.
   */
  onLanguageChange: (code: string | null) => void;
}) {
  const { t } = useTranslation('transcript');
  const { t: tEmpty } = useTranslation('emptyState');
  const refusalText = useRefusalText('retranscribe');
  const { selectedNoteId } = useNote();
  // Works on the note selected at the time of the render, not on the recordingId that the menu was
  // given.
  const retranscribe = async () => {
    if (!selectedNoteId || !language) return;
    // A rejected call is turned into a failure answer, so a thrown error and a plain refusal both
    // pass through the one check below and get their text from refusalText. Success shows nothing
    // here.
    const answer = await api.transcription
      .retranscribeNote(selectedNoteId, language)
      .catch((error) => failureAnswer(error));
    if (!answer.success) showErrorToast(refusalText(answer));
  };
  // Open is derived from language, so the dialog has no flag of its own that could disagree with
  // it. Only closing is passed on, because opening needs a language and that comes from the menu.
  return (
    <ConfirmDialog
      open={language !== null}
      onOpenChange={(open) => {
        if (!open) onLanguageChange(null);
      }}
      title={t('retranscribeConfirmTitle')}
      description={t('retranscribeConfirmDescription')}
      confirmLabel={t('retranscribeConfirm')}
      variant="destructive"
      onConfirm={retranscribe}
    >
      <div className="flex items-center justify-between gap-4 text-sm">
        {tEmpty('transcriptionLanguage')}
        <LanguageCombobox
          value={language}
          icon={Globe}
          tooltip={tEmpty('transcriptionLanguage')}
          popoverModal
          onSelect={(code) => {
            // A null from the combobox is dropped, since passing it on would close the dialog.
            if (code !== null) onLanguageChange(code);
          }}
        />
      </div>
    </ConfirmDialog>
  );
}
