/*
 * Asks the core for a title made from a note's transcript and turns the outcome into a toast. On
 * success the note is marked as newly generated and the tree reloaded. A failure may come as a
 * result with a code or as a rejection, and both ways end here, so callers needn't catch anything.
 */
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { showExtraAiOffToast } from '#renderer/models/extra-ai-notice.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { hasCode } from '#shared/coded-error.ts';

/** Names a note after its transcript, and tells how that went. Never rejects. */
export function useGenerateTitle(): (noteId: string, accountId?: AccountId) => Promise<void> {
  const { t } = useTranslation('sidebar');
  const { accountId: shownAccountId, refreshTreeData, markNoteAsNewlyGenerated } = useSidebar();
  return useCallback(
    async (noteId, accountId = shownAccountId) => {
      try {
        const result = await getAccountDataApi(accountId).lectureNotes.generateTitle(noteId, {
          force: true,
          quotaHandling: 'dialog',
        });
        // A success without a title isn't taken as one: it goes on below without a code and ends
        // in the general failure toast.
        if (result.success && result.title) {
          showSuccessToast(`${t('generateTitleWithAI')}: ${result.title}`);
          // Marked before the reload, so the mark is already set when the tree brings the new
          // title.
          markNoteAsNewlyGenerated(noteId);
          await refreshTreeData();
          return;
        }
        const errorCode = result.success ? undefined : result.errorCode;
        if (errorCode === 'EXTRA_AI_DISABLED') showExtraAiOffToast();
        else if (errorCode === 'NO_TRANSCRIPT') showErrorToast(t('noTranscriptError'));
        // Of a spent allowance the core tells in a notice of its own.
        else if (errorCode !== 'RATE_LIMIT_EXCEEDED') showErrorToast(t('generateTitleFailed'));
      } catch (error) {
        console.error('[TreeItem] Failed to generate title:', error);
        // The spent allowance can arrive as a thrown error too, and stays without a second message
        // here as well.
        if (!hasCode(error, 'RATE_LIMIT_EXCEEDED')) showErrorToast(t('updateNoteError'));
      }
    },
    [t, shownAccountId, markNoteAsNewlyGenerated, refreshTreeData],
  );
}
