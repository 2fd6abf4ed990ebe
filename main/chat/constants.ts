import type { DocumentSpace } from './context/documents.ts';

/** The chat's own tools that read notes; what they have found is hidden when its note can no longer be read. */
export const NOTE_TOOL_NAMES: ReadonlySet<string> = new Set([
  'searchNotes',
  'searchNotesFiltered',
  'listNoteTree',
  'readNote',
]);

/** Characters that a search shows of a note, and how many of them stand before what was found. */
export const SNIPPET_LENGTH = 240;
export const SNIPPET_LEAD = 80;

/** Words within so many characters of each other belong to one passage: about three sentences. */
export const MATCH_WINDOW = 200;
/** More words, or more places of each, hardly lead to a better passage of a long text. */
export const MAX_MATCH_WORDS = 8;
export const MAX_WORD_PLACES = 50;

export const DEFAULT_SEARCH_LIMIT = 10;
export const MAX_SEARCH_LIMIT = 25;
/** A note that is called what the user asks for is most likely the one that they mean. */
export const TITLE_WEIGHT = 3;

/** Characters of each part of a note that a model reads at once. */
export const DEFAULT_READ_MAX_CHARS = 12_000;
export const MAX_READ_CHARS = 50_000;
/** A passage is read from a little before what was found: what it is about was said there. */
export const READ_FROM_LEAD = 500;

/** Folders of a thousand notes would fill the model's memory. */
export const MAX_NOTES_PER_FOLDER = 100;
export const MAX_TREE_DEPTH = 3;

/** Two bytes a character: a whole page of every part of a note, as `readNote` gives it by itself, still gets there. */
export const MAX_WINDOW_TOOL_OUTPUT_BYTES = 256 * 1024;

/** Every question sends all images of the chat again; those further back are hardly meant any more. */
export const MAX_IMAGES_FOR_MODEL = 12;

/** A service that hasn't answered by then is left out: the user waits for the first word meanwhile. */
export const TOOL_SOURCE_TIMEOUT_MS = 20_000;

/** About 100,000 tokens, which every model with tools takes beside the notes and its answer. */
export const MAX_HISTORY_CHARS = 400_000;
/** Of a tool's result once another question was asked. */
export const MAX_OLD_OUTPUT_CHARS = 2000;

/** Calls of the model that one answer takes at most. */
export const MAX_ANSWER_STEPS = 20;

/** Notes in front of a question: a model with tools reads on by itself where they are cut. */
export const TOOL_MODEL_SPACE: DocumentSpace = { total: 200_000, part: 50_000, hasNoteTools: true };
/** Without tools it has what it gets: lectures of a day. */
export const CLAUDE_SPACE: DocumentSpace = { total: 400_000, part: 400_000, hasNoteTools: false };
/** The device's model takes seconds for a thousand words. */
export const LOCAL_MODEL_SPACE: DocumentSpace = { total: 12_000, part: 12_000, hasNoteTools: false };
export const LOCAL_HISTORY_CHARS = 6000;

/** What a new conversation of the user's Codex gets to know of a chat that began without it. */
export const MAX_CODEX_HISTORY_MESSAGES = 40;
export const MAX_CODEX_HISTORY_CHARS = 12_000;

/** A search among tools shows so many unless the model asks for more, and never more than the latter. */
export const DEFAULT_TOOL_SEARCH_LIMIT = 5;
export const MAX_TOOL_SEARCH_LIMIT = 10;
/** Nothing else runs meanwhile, recordings included; an honest pattern takes less than one. */
export const PATTERN_TIME_LIMIT_MS = 100;

/** What a model gets of a web service's reply, or of what a program prints: about 15,000 tokens. */
export const MAX_RESPONSE_CHARS = 50_000;
/** Never in the middle of what is shown: a letter takes up to three bytes. */
export const MAX_RESPONSE_BYTES = 4 * MAX_RESPONSE_CHARS;
/** Reports and exports take their time. */
export const REQUEST_TIMEOUT_MS = 60_000;

/** Builds and downloads take longer; nobody waits for them in a chat. */
export const RUN_TIMEOUT_MS = 120_000;
/** Of what a program prints; who says more won't stop by itself. */
export const MAX_OUTPUT_BYTES = 2_000_000;

/** Of an encoded address. Browsers take more, mail and calendar don't. */
export const MAX_DRAFT_LINK_LENGTH = 8000;
