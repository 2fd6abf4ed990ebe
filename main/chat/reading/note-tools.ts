/*
 * Tells a model which four ways it has to look at notes, and ties each to the function that does
 * the work. The Valibot schemas fix which arguments pass, and the descriptions in them and on the
 * tools are written for the model, so their wording steers which tool it picks and how it fills it
 * in. A call runs through `guarded`, which checks the chat's scope, hands the input and that scope
 * to the search, tree or reading function, and checks once more before the output leaves. The
 * scope is bound when the tools are created, so the model can't choose it by an argument.
 */
import type { ToolSet } from 'ai';
import * as v from 'valibot';
import { assertChatScopeAccessible, type ChatScope } from '../access/chat-access.ts';
import { MAX_READ_CHARS, MAX_SEARCH_LIMIT, MAX_TREE_DEPTH } from '../constants.ts';
import { toolInput } from '../tools/tool-input.ts';
import { NOTE_TOOL_COMPONENT_TYPES } from './component-texts.ts';
import { readNote } from './note-reading.ts';
import { searchNotes, searchNotesFiltered } from './note-search.ts';
import { listNoteTree } from './note-tree.ts';

/**
 * An empty string is refused, but one of spaces passes, since nothing trims it here.
 */
const text = v.pipe(v.string(), v.minLength(1));
/**
 * Both ends count, and a value outside is refused, not clamped: with a max of 3, 1 and 3 pass,
 * while 0, 2.5 and 4 fail.
 */
const upTo = (max: number) => v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(max));
/**
 * A description is metadata and changes nothing about what passes. The type parameter keeps the
 * exact schema type, so the wrapped schema still infers the same input.
 */
const described = <Schema extends v.GenericSchema>(schema: Schema, description: string) =>
  v.pipe(schema, v.description(description));

/**
 * No default is filled in here: an absent limit reaches the search as undefined. The bound comes
 * from the constant, but the number in the text is typed by hand, so the two have to be changed
 * together.
 */
const limit = v.optional(
  described(
    upTo(MAX_SEARCH_LIMIT),
    'Maximum number of matching notes to return. Defaults to a small focused result set and cannot exceed 25.',
  ),
);

/**
 * Both sides are described as inclusive: 'after' reads "on or after". The schema takes whatever
 * string it gets and doesn't check that it is a date.
 */
const dateFilter = (side: 'after' | 'before') =>
  v.optional(
    described(
      v.string(),
      `Only include notes dated on or ${side} this ISO date or timestamp. Compared by day against each result’s date field (the note’s own day), not updatedAt. Only use when the user gave a date range.`,
    ),
  );

/**
 * Strict objects refuse unknown keys, so a model that adds filters to the broad search gets an
 * error instead of results that quietly ignore them.
 */
const searchInput = v.strictObject({
  query: described(
    text,
    'Keyword or phrase to search for across note titles and note component text. Prefer specific terms from the user request.',
  ),
  limit,
});

/**
 * The `filters` object must be there, yet each key in it is optional, so an empty object passes
 * the schema.
 */
const filteredSearchInput = v.strictObject({
  query: described(text, 'Keyword or phrase to search for across note titles and note component text.'),
  filters: described(
    v.strictObject({
      folderId: v.optional(
        described(
          text,
          'Restrict results to notes directly inside this folder id. Only use when the user explicitly named a folder and you obtained its id from listNoteTree.',
        ),
      ),
      noteType: v.optional(
        described(
          v.picklist(['slide', 'note', 'legacy']),
          'Use only when the user explicitly asks for slide notes or plain notes. `slide` = notes that hold a slides PDF, `note` = notes without one. `legacy` is no longer used and matches nothing.',
        ),
      ),
      dateFrom: dateFilter('after'),
      dateTo: dateFilter('before'),
    }),
    'Required filters for this filtered search. If no explicit narrowing is needed, use searchNotes instead.',
  ),
  limit,
});

/**
 * A null folder id passes just like an absent one, but an empty string doesn't. A `maxDepth`
 * without `recursive` is accepted too, and listNoteTree then ignores it.
 */
const treeInput = v.strictObject({
  folderId: v.optional(
    described(v.nullable(text), 'Folder id to browse. Omit or pass null to list the root of the note tree.'),
  ),
  recursive: v.optional(
    described(v.boolean(), 'Whether to include nested folders and notes instead of only direct children.'),
  ),
  maxDepth: v.optional(
    described(
      upTo(MAX_TREE_DEPTH),
      'Maximum folder nesting depth when recursive is true. Capped at 3 to keep results compact.',
    ),
  ),
});

/**
 * Unlike the counts, `start` may be 0, as it is an offset. It applies to each component returned,
 * so going on with one long component means naming that one in `components`.
 */
const readInput = v.strictObject({
  noteId: described(text, 'The note id to read. Usually obtained from searchNotes or listNoteTree.'),
  components: v.optional(
    described(
      v.array(v.picklist(NOTE_TOOL_COMPONENT_TYPES)),
      'Specific note components to read. Omit to read all available components. Valid values are transcript, summary, memo, meeting_notes, and slides.',
    ),
  ),
  start: v.optional(
    described(
      v.pipe(v.number(), v.integer(), v.minValue(0)),
      'Zero-based character offset for each returned component. Use a search result’s readFrom.start (with components set to its readFrom.component) to read where the match is in a long note, or the previous result’s nextStart to continue reading content that was truncated.',
    ),
  ),
  maxChars: v.optional(
    described(
      upTo(MAX_READ_CHARS),
      'Maximum characters to return per component. Defaults to 12000 and is capped at 50000.',
    ),
  ),
});

/** The tools with which a model reads the notes of a chat. What a chat may read can end while one of them runs. */
export function createNoteAccessTools(scope: ChatScope) {
  // Wraps a reading function so that it has the one-argument shape a tool needs, with the scope
  // filled in.
  const guarded =
    <Input, Output>(run: (input: Input, scope: ChatScope) => Promise<Output>) =>
    async (input: Input): Promise<Output> => {
      // A throw here means that nothing has been read yet.
      await assertChatScopeAccessible(scope);
      const output = await run(input, scope);
      // The output is already in hand at this point; if the check throws, it is dropped and the
      // model gets the failure instead.
      await assertChatScopeAccessible(scope);
      return output;
    };
  // The keys are the names by which a model calls the tools, and the descriptions refer to each
  // other by them, so a rename has to reach those texts too.
  return {
    searchNotes: {
      description:
        'Broadly search all of the user’s Orvo notes by title and note content. Use this first when the user asks about prior notes, lectures, meetings, or written material. This tool has no filters by design; if you need narrowing after too many results, use searchNotesFiltered as a second pass. Each result’s snippet is the passage that matches best; when that passage is deep in a long note, readFrom gives its component and start for readNote.',
      inputSchema: toolInput(searchInput),
      execute: guarded(searchNotes),
    },
    searchNotesFiltered: {
      description:
        'Second-pass filtered note search. Do not use this for an initial search. Use only when the user explicitly specified a folder, note type, or date range, or after broad searchNotes returned too many results.',
      inputSchema: toolInput(filteredSearchInput),
      execute: guarded(searchNotesFiltered),
    },
    listNoteTree: {
      description:
        'Browse the user’s note folder tree like a filesystem. Use this when the user references folders, courses, projects, or locations in their note tree. Each folder lists at most 100 notes, newest first; omittedNotes counts the ones left out — use searchNotes to reach those.',
      inputSchema: toolInput(treeInput),
      execute: guarded(listNoteTree),
    },
    readNote: {
      description:
        'Read selected components from a specific note. Rich-text content is returned as Markdown, transcripts as plain text. Use start/nextStart to continue long components.',
      inputSchema: toolInput(readInput),
      execute: guarded(readNote),
    },
  } satisfies ToolSet;
}
