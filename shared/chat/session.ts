import type { ChatSourceScope } from './source-scope.ts';

/** A chat, as its row is stored. */
export interface ChatSession {
  id: string;
  user_id: string | null;
  channel_id: string | null;
  /** The note that it is about. */
  note_id: string | null;
  title: string;
  /** A `ChatContextConfig` as JSON. */
  context_config: string;
  created_at: string;
  /** The last message, or the last change of the chat itself. As the database writes times. */
  updated_at: string;
  updated_hlc: string;
  deleted_at: string | null;
  schema_version: number;
  /** It holds a message that this version can't read, so it can't go on. */
  is_readonly?: true;
}

/** What a chat may read, settled when it is made. */
export interface ChatContextConfig {
  availableContexts: unknown[];
  mode?: 'wiki';
  /** Only the team spaces of this workspace. */
  workspaceId?: string;
  sourceScope?: ChatSourceScope;
}
