import { createContext, type ReactNode, useContext } from 'react';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { chooseInScope } from '#renderer/models/model-choice.ts';
import { useAiSettings } from '#renderer/models/quality-options.tsx';
import { useModelCatalog } from '#renderer/models/use-model-catalog.ts';
import { useModelPreference } from '#renderer/models/use-model-preference.ts';
import { useOwnConnections } from '#renderer/models/use-own-connections.ts';
import { getChatContextMode } from '#shared/chat/source-scope.ts';
import { isCodexModelId, type ModelDefinition } from '#shared/models/model-catalog.ts';
import { type ChatScope, useChatList } from './chat-list.ts';

interface ModelChoice {
  modelId: string;
  /** Absent until it is read: the selector has nothing to replace by then, and the core answers with what is stored. */
  selectedModelId: string | undefined;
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
  const connections = useOwnConnections();
  if (!isScoped) return preference;
  const choice = chooseInScope(preference, getModelsForGroup('chat'), connections);
  return { ...preference, ...choice, selectedModelId: preference.selectedModelId && choice.modelId };
}

/** The wiki is written and asked with Codex. */
function useWikiModel(): ModelChoice {
  const { getModelsForGroup } = useModelCatalog();
  const [chosen, setModelId] = useSettingsStorage('wiki', 'chatModelId', null);
  const [ownModelId] = useSettingsStorage('wiki', 'selectedModelId', null);
  const models = getModelsForGroup('chat').filter(({ id }) => isCodexModelId(id));
  const own = models.find(({ id }) => id === `codex/${ownModelId}`);
  const defaultModelId = own?.id ?? models[0]?.id ?? '';
  const modelId = chosen ?? defaultModelId;
  return { models, defaultModelId, modelId, selectedModelId: modelId, setModelId };
}
