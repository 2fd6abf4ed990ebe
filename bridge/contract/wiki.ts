import * as v from 'valibot';
import {
  WIKI_EFFORTS,
  type WikiActivityEvent,
  type WikiEffort,
  type WikiIngestionRequest,
  type WikiProgress,
  type WikiQueryEvent,
  type WikiSave,
  type WikiTreeNode,
  type WikiTurnResult,
} from '#shared/wiki/records.ts';
import type { CodexStatus } from './agents.ts';
import { accountDomain, named, operation } from './operation.ts';

/** From the wiki's folder, as the tree has it. */
const path = named('path', v.string());
const markdown = named('markdown', v.string());
const question = named('question', v.string());
const answer = named('answer', v.string());
const choice = named(
  'choice',
  v.object({
    modelId: v.pipe(v.string(), v.minLength(1)),
    effort: v.nullable(v.picklist(WIKI_EFFORTS)),
    fastMode: v.boolean(),
  }) satisfies v.GenericSchema<WikiIngestionRequest>,
);

/**
 * The pages that Codex writes from the account's notes. What makes it work uses up the user's subscription, so other
 * programs only read and write pages.
 */
export const wiki = accountDomain<WikiEvents>().operations({
  getTree: operation([]).answers<WikiTreeNode[]>(),
  readFile: operation([path]).answers<string>(),
  /**
   * With `known`, the texts that the writer has loaded or saved, the page is left alone once it holds any other, or is
   * gone: somebody else was there meanwhile.
   */
  saveFile: operation([path, markdown, named('known', v.optional(v.array(v.string())))]).answers<WikiSave>({
    lastSave: true,
  }),
  getProgress: operation([]).answers<WikiProgress>(),
  /** `refresh` asks Codex anew; else its state may be some seconds old. */
  getStatus: operation([named('refresh', v.optional(v.boolean()))]).answers<WikiStatus>(),
  /** Over all notes. Answers as soon as it has begun; while a build runs, that one goes on. */
  startIngestion: operation([choice]).answers<WikiProgress>({ insideOnly: true }),
  /** Answers once the agent has stopped. The build can go on later. */
  cancelIngestion: operation([]).answers<WikiProgress>({ insideOnly: true }),
  resumeIngestion: operation([v.optional(choice)]).answers<WikiProgress>({ insideOnly: true }),
  /** Deletes all pages. */
  purge: operation([]).answers<WikiProgress>({ insideOnly: true }),
  /** The next three answer at the end; `queryEvent` tells the window of it meanwhile. One turn runs at a time. */
  query: operation([question]).answers<WikiTurnResult>({ insideOnly: true }),
  lint: operation([]).answers<WikiTurnResult>({ insideOnly: true }),
  archiveAnswer: operation([question, answer]).answers<WikiTurnResult>({ insideOnly: true }),
  cancelQuery: operation([]).answers<void>({ insideOnly: true }),
});

/** Of the account on screen alone. */
export interface WikiEvents {
  progress: { accountId: string | null; progress: WikiProgress };
  /** A step of the agent that builds. */
  activity: { accountId: string | null; activity: WikiActivityEvent };
  /** Whoever has changed it: also the window itself, with a save. */
  treeChanged: { accountId: string | null; tree: WikiTreeNode[] };
  /** To the window that asked. */
  queryEvent: WikiQueryEvent;
}

/** Whether the wiki can be built, and with what. */
export interface WikiStatus {
  codex: CodexStatus;
  ingestion: WikiProgress;
  /** None while Codex can't be used. */
  models: WikiModelInfo[];
  selectedModelId: string | null;
  /** Was selected, but Codex doesn't offer it any more: the user has to choose another one. */
  unavailableModelId: string | null;
  selectedEffort: WikiEffort | null;
  selectedFastMode: boolean;
  tree: WikiTreeNode[];
}

export interface WikiModelInfo {
  id: string;
  name: string;
  isDefault: boolean;
  defaultReasoningEffort: WikiEffort | null;
  defaultServiceTier: string | null;
  serviceTiers: WikiServiceTierInfo[];
  supportedReasoningEfforts: WikiEffortOption[];
}

export interface WikiServiceTierInfo {
  /** "priority" is the fast mode. */
  id: string;
  name: string;
  description: string;
}

export interface WikiEffortOption {
  id: WikiEffort;
  description: string;
}
