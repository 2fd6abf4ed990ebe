import { useTranslation } from 'react-i18next';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useModelAvailability } from '#renderer/models/model-provider.tsx';
import { canAnswer } from '#renderer/models/use-model-catalog.ts';
import { containsApiKey } from '#shared/chat/api-key-text.ts';
import { isLocalModelId, supportsChatImages } from '#shared/models/model-catalog.ts';
import { openConversation } from './conversations.ts';
import { changeDraft, emptyDraft, readDraft } from './drafts.ts';
import { useGlobalChat } from './global-chat.tsx';
import { storeImages } from './store-images.ts';

/**
 * Sends what is being written. It stays in the composer until it stands in the chat: making the chat or storing an image
 * may fail. What speaks against sending the composer says itself.
 */
export function useSendDraft(onModelMissing: () => void): () => Promise<void> {
  const { t } = useTranslation(['chat', 'common']);
  const chat = useGlobalChat();
  const { accountId, isWiki, maxMode } = chat;
  const { modelId, selectedModelId = '' } = chat.model;
  const { requireModelType } = useModelAvailability();
  const hasModel = async () =>
    modelId !== '' && canAnswer(modelId) && (!isLocalModelId(modelId) || (await requireModelType('llm')));

  return async () => {
    const sent = readDraft(chat.draftKey);
    const hasWords = sent.text.trim() !== '';
    const { images, notes } = isWiki ? { images: [], notes: [] } : sent;
    const isRefused =
      sent.isSending ||
      (!hasWords && images.length === 0) ||
      (images.length > 0 && !supportsChatImages(modelId)) ||
      containsApiKey(sent.text) ||
      (chat.session && openConversation(accountId, chat.session.id).isAnswering);
    if (isRefused) return;

    let failure: string = t('createChatFailed');
    let { draftKey } = chat;
    changeDraft(draftKey, { isSending: true });
    try {
      if (!(await hasModel())) {
        showErrorToast(t('common:modelRequired'));
        onModelMissing();
        return;
      }
      const session =
        chat.session ?? (await chat.createSession(t(isWiki ? 'newWikiChat' : 'newChat'), isWiki));
      draftKey = chat.draftKeyOf(session.id);
      const conversation = openConversation(accountId, session.id);
      failure = t('common:editorMedia.uploadFailed');
      const stored = await storeImages(getAccountDataApi(accountId).editorMedia, session.id, images);
      failure = t('loadChatFailed');
      // A question on top of messages that nobody has read would stand alone.
      await conversation.opened();
      // An answer may have gone on meanwhile, after the user's yes to a call.
      const isAsked = conversation.ask(
        { text: sent.text, images: stored, notes },
        { modelId: selectedModelId, maxMode },
      );
      if (isAsked) emptyDraft(draftKey, { ...sent, images, notes });
    } catch (error) {
      console.error('[Chat] A question could not be sent:', error);
      showErrorToast(failure);
    } finally {
      changeDraft(draftKey, { isSending: false });
    }
  };
}
