import { createContext, useContext } from 'react';

export interface ChatSession {
  id: string;
  /** May be empty. */
  title: string;
  /** JSON. */
  context_config: string | null;
  /** As the database writes times. */
  updated_at: string;
}

/** The chats about one scope of notes, and the one that is shown. */
export interface GlobalChat {
  /** The latest first. */
  sessions: readonly ChatSession[];
  currentSessionId: string | null;
  /** Those that an answer is being written into. */
  streamingSessionIds: ReadonlySet<string>;
  hasLoadedSessions: boolean;
  selectSession(id: string): void;
  deleteSession(id: string): Promise<void>;
  startNewChat(): void;
  startNewWikiChat(): void;
}

export const GlobalChatContext = createContext<GlobalChat | undefined>(undefined);

export function useGlobalChat(): GlobalChat {
  const chat = useContext(GlobalChatContext);
  if (!chat) throw new Error('useGlobalChat must be used within a GlobalChatProvider');
  return chat;
}
