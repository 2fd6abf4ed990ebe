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

/** How long models think, as Codex calls it. Each has a text. */
export const WIKI_EFFORTS = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max', 'ultra'] as const;
export type WikiEffort = (typeof WIKI_EFFORTS)[number];

/** With what the wiki is to be written. */
export interface WikiIngestionRequest {
  /** As Codex calls it. */
  modelId: string;
  effort: WikiEffort | null;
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

/** `current` is what the page holds in place of what the writer knew; null if there is none any more. */
export type WikiSave = { success: true } | { success: false; current: string | null };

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
