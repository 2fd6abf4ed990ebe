import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { showExtraAiOffToast } from '#renderer/models/extra-ai-notice.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';

/** The core tells in the error's text that too much was asked; it has shown its own notice then. */
const isRateLimited = (message: string) => message.includes('RATE_LIMIT_EXCEEDED');

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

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
        if (result.success && result.title) {
          showSuccessToast(`${t('generateTitleWithAI')}: ${result.title}`);
          markNoteAsNewlyGenerated(noteId);
          await refreshTreeData();
          return;
        }
        const error = result.success ? '' : result.error;
        if (error === 'EXTRA_AI_DISABLED') showExtraAiOffToast();
        else if (error === 'NO_TRANSCRIPT') showErrorToast(t('noTranscriptError'));
        else if (!isRateLimited(error)) showErrorToast(error || t('updateNoteError'));
      } catch (error) {
        console.error('[TreeItem] Failed to generate title:', error);
        if (!isRateLimited(messageOf(error))) showErrorToast(t('updateNoteError'));
      }
    },
    [t, shownAccountId, markNoteAsNewlyGenerated, refreshTreeData],
  );
}
