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
