import { createContext, type ReactNode, useContext } from 'react';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { isConnectedModelId } from '#renderer/models/model-choice.ts';
import { useAiSettings } from '#renderer/models/quality-options.tsx';
import { useModelCatalog } from '#renderer/models/use-model-catalog.ts';
import { useModelPreference } from '#renderer/models/use-model-preference.ts';
import { getChatContextMode } from '#shared/chat/source-scope.ts';
import { AUTO_MODEL_ID, isCodexModelId, type ModelDefinition } from '#shared/models/model-catalog.ts';
import { type ChatScope, useChatList } from './chat-list.ts';

interface ModelChoice {
  modelId: string;
  defaultModelId: string;
  /** Absent: every model may be chosen. */
  models?: readonly ModelDefinition[];
  setModelId(modelId: string): void;
}

/** The chats about one scope of notes, the one that is shown, and the model that answers there. */
export type GlobalChat = ReturnType<typeof useScopedChat>;

const GlobalChatContext = createContext<GlobalChat | undefined>(undefined);

export function useGlobalChat(): GlobalChat {
  const chat = useContext(GlobalChatContext);
  if (!chat) throw new Error('useGlobalChat must be used within a GlobalChatProvider');
  return chat;
}

export function GlobalChatProvider({ children, ...scope }: ChatScope & { children: ReactNode }) {
  return <GlobalChatContext value={useScopedChat(scope)}>{children}</GlobalChatContext>;
}

function useScopedChat(scope: ChatScope) {
  const list = useChatList(scope);
  const session = list.sessions.find(({ id }) => id === list.currentSessionId);
  const isWiki = (session ? getChatContextMode(session.context_config) : list.newChatMode) === 'wiki';
  const isScoped = scope.workspaceId !== undefined || scope.sourceScope !== undefined;
  const general = useGeneralModel(isScoped);
  const wiki = useWikiModel();
  const { settings } = useAiSettings();
  return {
    ...list,
    ...scope,
    session,
    isWiki,
    model: isWiki ? wiki : general,
    maxMode: settings.maxMode === true,
  };
}

/** The user's own agents reach beyond the notes of a scope, so they don't answer there. What is chosen elsewhere stays. */
function useGeneralModel(isScoped: boolean): ModelChoice {
  const preference = useModelPreference('chat');
  const { getModelsForGroup } = useModelCatalog();
  if (!isScoped) return preference;
  const models = getModelsForGroup('chat').filter(({ id }) => !isConnectedModelId(id));
  const has = (modelId: string) => models.some(({ id }) => id === modelId);
  const defaultModelId = has(preference.defaultModelId)
    ? preference.defaultModelId
    : (models[0]?.id ?? AUTO_MODEL_ID);
  const modelId = has(preference.modelId) ? preference.modelId : defaultModelId;
  return { ...preference, models, defaultModelId, modelId };
}

/** The wiki is written and asked with Codex. */
function useWikiModel(): ModelChoice {
  const { getModelsForGroup } = useModelCatalog();
  const [chosen, setModelId] = useSettingsStorage('wiki', 'chatModelId', null);
  const [ownModelId] = useSettingsStorage('wiki', 'selectedModelId', null);
  const models = getModelsForGroup('chat').filter(({ id }) => isCodexModelId(id));
  const own = models.find(({ id }) => id === `codex/${ownModelId}`);
  const defaultModelId = own?.id ?? models[0]?.id ?? '';
  return { models, defaultModelId, modelId: chosen ?? defaultModelId, setModelId };
}
