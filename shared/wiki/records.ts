/** What the core tells windows of the wiki. */

export interface WikiTreeNode {
  /** The same as `path`. */
  id: string;
  name: string;
  /** From the wiki's folder. */
  path: string;
  type: 'directory' | 'file';
  /** Of folders, which always have some. */
  children?: WikiTreeNode[];
  /** Of pages. */
  updatedAt?: string;
}

export type WikiBuildState = 'running' | 'resuming' | 'paused' | 'completed' | 'failed';

/** With what the wiki is to be written. */
export interface WikiIngestionRequest {
  /** As Codex calls it. */
  modelId: string;
  effort: string | null;
  fastMode: boolean;
}

export interface WikiFailedNote {
  noteId: string;
  title: string;
  error: string;
}

export interface WikiProgress {
  state: WikiBuildState | 'idle';
  total: number;
  completed: number;
  skipped: number;
  failed: number;
  /** The three together. */
  processed: number;
  failures: WikiFailedNote[];
  /** What has ended a build that failed as a whole; it can go on. */
  error: string | null;
  activeNoteId: string | null;
  activeNoteTitle: string | null;
  /** Null until some notes have shown how long they take. */
  etaMs: number | null;
}

/** A step of the agent that builds the wiki. */
export interface WikiActivityEvent {
  id: string;
  timestamp: string;
  kind: 'agent_message' | 'tool' | 'file' | 'status' | 'error';
  status: 'running' | 'completed' | 'error';
  title: string;
  body?: string;
  /** Events of one step have the same. */
  sourceId?: string;
}

/** What is told while the wiki is asked. */
export type WikiQueryEvent = { type: 'delta'; text: string } | { type: 'activity'; label: string };

export interface WikiTurnResult {
  /** As far as it got. */
  answer: string;
  cancelled: boolean;
  /** Pages were written. */
  hasChanged: boolean;
  threadId?: string;
}
