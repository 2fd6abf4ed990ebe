/*
 * Ranks the notes of a chat against a query and describes the best of them. `search` reads and
 * filters the notes, `rankNotes` adds up points for titles and contents without loading the
 * contents into its rows, and after the cut to the limit `describeHit` loads the components of a
 * hit to make its snippet. `placePassage` then searches once more, in the text that `readNote`
 * pages through, so that its `start` fits there. Long loops let other work run in between.
 */
import { setImmediate as letOthersWork } from 'node:timers/promises';
import { readPages } from '#main/database/store/read-pages.ts';
import { sql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { type SearchedComponent, SearchedTexts } from '#main/notes/library/searched-texts.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { noteTitleOrFallback } from '#shared/notes/note-title.ts';
import { assertChatNotesAccessible, type ChatScope, chatAccessSql } from '../access/chat-access.ts';
import {
  DEFAULT_READ_MAX_CHARS,
  DEFAULT_SEARCH_LIMIT,
  MAX_SEARCH_LIMIT,
  READ_FROM_LEAD,
  TITLE_WEIGHT,
} from '../constants.ts';
import {
  buildComponentText,
  isNoteToolComponentType,
  type NoteToolComponentType,
  normalizeComponentForSearch,
  searchedLettersOf,
} from './component-texts.ts';
import {
  bestMatchIndex,
  createSnippet,
  lettersOf,
  SCORES,
  scoreOfWords,
  scorerOf,
  wordsOf,
} from './match.ts';
import { type ChatNote, FolderPaths, readChatFolders, readChatNotes } from './note-rows.ts';

/** How a model finds notes: by their titles and by all that is written, said or read in them. */

export interface NoteSearchInput {
  query: string;
  limit?: number | undefined;
}

export interface NoteSearchFilters {
  /** Of notes that lie in it, not below it. */
  folderId?: string | undefined;
  /**
   * `slide` keeps notes with slides, `note` those without any, and `legacy` matches none.
   */
  noteType?: 'slide' | 'note' | 'legacy' | undefined;
  /**
   * Like `dateTo`, compared by day alone, and the day itself is included.
   */
  dateFrom?: string | undefined;
  dateTo?: string | undefined;
}

export interface NoteSearchResult {
  noteId: string;
  title: string;
  /** Of its folder; may be empty. */
  path: string;
  /** The note's own day, or empty. */
  date: string;
  updatedAt: string;
  /** The passage that answers the query best. */
  snippet: string;
  matchedComponents: NoteToolComponentType[];
  /** Where to read on for the passage, when it lies further on than one reading goes. */
  readFrom?: { component: NoteToolComponentType; start: number };
  /** When it was said. */
  passageTimeMs?: number;
}

export interface NoteSearchResults {
  results: NoteSearchResult[];
}

export function searchNotes(input: NoteSearchInput, scope: ChatScope): Promise<NoteSearchResults> {
  return search(input, scope, async (notes) => notes);
}

export function searchNotesFiltered(
  { filters, ...input }: NoteSearchInput & { filters: NoteSearchFilters },
  scope: ChatScope,
): Promise<NoteSearchResults> {
  return search(input, scope, (notes) => filterNotes(notes, filters, scope));
}

async function filterNotes(
  notes: readonly ChatNote[],
  { folderId, noteType, dateFrom, dateTo }: NoteSearchFilters,
  scope: ChatScope,
): Promise<readonly ChatNote[]> {
  // A folder that the chat can't see or that doesn't exist is ignored, not answered with an empty
  // list: the search then covers all folders.
  const isKnown = folderId && (await readChatFolders(scope)).some(({ id }) => id === folderId);
  const slideNotes =
    noteType && new Set(await DatabaseService.getInstance().noteComponents.getNoteIdsWithSlides());
  const isOfType = ({ id }: ChatNote) =>
    !slideNotes || (noteType !== 'legacy' && slideNotes.has(id) === (noteType === 'slide'));
  return notes.filter(
    (note) =>
      (!isKnown || note.folder_id === folderId) &&
      isOfType(note) &&
      (!dateFrom || dayOf(note.lecture_date) >= dayOf(dateFrom)) &&
      (!dateTo || dayOf(note.lecture_date) <= dayOf(dateTo)),
  );
}

/**
 * Days compare correctly as strings in the form 2026-03-02. A note without a date gives '', which
 * sorts before them: `dateFrom` drops it, `dateTo` alone keeps it.
 */
const dayOf = (time: string | null) => (time ?? '').slice(0, 10);

async function search(
  { query, limit = DEFAULT_SEARCH_LIMIT }: NoteSearchInput,
  scope: ChatScope,
  filter: (notes: readonly ChatNote[]) => Promise<readonly ChatNote[]>,
): Promise<NoteSearchResults> {
  const wanted = query.trim();
  // A query such as "?" has no letters to look for and ends here, before the notes are read.
  if (lettersOf(wanted) === '') return { results: [] };
  const notes = await filter(await readChatNotes(scope));
  // Cut before the hits are described, because each description may load all the components of a
  // note.
  const hits = (await rankNotes(notes, wanted, scope)).slice(0, Math.min(limit, MAX_SEARCH_LIMIT));
  const folders = await FolderPaths.read(scope);
  const results: NoteSearchResult[] = [];
  // One after another, so that the texts of several notes needn't be in memory together.
  for (const hit of hits) results.push(await describeHit(hit, wanted, folders));
  const noteIds = results.map(({ noteId }) => noteId);
  await assertChatNotesAccessible(noteIds, scope);
  return { results };
}

type FoundComponent = SearchedComponent & Pick<NoteComponent, 'note_id' | 'component_type' | 'title'>;

interface Hit {
  readonly note: ChatNote;
  readonly score: number;
  readonly hasTitle: boolean;
  readonly types: NoteToolComponentType[];
  /** What it says answers the query best. */
  readonly best: FoundComponent | undefined;
  /** Of the first component that only its title speaks for. */
  readonly componentTitle: string | undefined;
}

/**
 * Shared by all searches. Its texts have gone through `lettersOf`, so what is looked for in them
 * must be folded the same way and hold letters and digits alone.
 */
const searchedLetters = new SearchedTexts(searchedLettersOf);

/** The titles of so many components are compared at once: others want their turn. */
const COMPARED_AT_ONCE = 2000;

const compareTexts = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0);

/** The best first. */
async function rankNotes(notes: readonly ChatNote[], query: string, scope: ChatScope): Promise<Hit[]> {
  const components: (FoundComponent & { display_order: number })[] = [];
  // Takes the length of the contents in bytes, not the contents themselves.
  const all = sql`SELECT id, note_id, component_type, title, display_order, updated_hlc,
      octet_length(content_text) AS length
    FROM note_components AS component WHERE ${chatAccessSql(scope, 'components', 'component')}`;
  for await (const page of readPages<(typeof components)[number]>(getDataStore(), all))
    components.push(...page);
  // This order settles ties later: `rateNote` keeps the first of equally good components, the
  // first fitting component title and the order of the matched kinds. `Map.groupBy` preserves it
  // within each note.
  components.sort(
    (one, other) =>
      one.display_order - other.display_order ||
      compareTexts(one.component_type, other.component_type) ||
      compareTexts(one.title, other.title),
  );
  await letOthersWork();
  // Other kinds go here, which is what makes the casts to `NoteToolComponentType` further down
  // hold.
  const readable = components.filter(({ component_type }) => isNoteToolComponentType(component_type));
  const contentScores = await scoreContents(readable, query);
  const byNote = Map.groupBy(readable, ({ note_id }) => note_id);
  const scoreTitle = scorerOf(query);
  const hits: Hit[] = [];
  for (const [index, note] of notes.entries()) {
    if (index % COMPARED_AT_ONCE === 0) await letOthersWork();
    const hit = rateNote(note, byNote.get(note.id) ?? [], scoreTitle, contentScores);
    if (hit.score > 0) hits.push(hit);
  }
  // Of equal ones the latest changed note stays first.
  return hits.sort((a, b) => b.score - a.score);
}

/**
 * Points by component id; one without a match has no entry. "mitochondrion energy" is looked for
 * as "mitochondrionenergy", "mitochondrion" and "energy". A component with both words apart counts
 * 2 of 2 and gets 5 + 2 = 7, one with "energy" alone gets 1.
 */
async function scoreContents(
  components: readonly FoundComponent[],
  query: string,
): Promise<ReadonlyMap<string, number>> {
  const words = wordsOf(query);
  const whole = lettersOf(query);
  const scores = new Map<string, number>();
  const counts = new Map<string, number>();
  // For a query of one word the whole and the word are the same, and the set has it looked for
  // once. The callback then takes it as the whole.
  await searchedLetters.find(
    getDataStore(),
    components,
    [...new Set([whole, ...words])],
    (id, text, isAll) => {
      if (text === whole) scores.set(id, isAll ? SCORES.equal : SCORES.whole);
      else counts.set(id, (counts.get(id) ?? 0) + 1);
    },
  );
  // Runs after all matches are in, so the points for the whole stand whatever the order in which
  // the matches were reported.
  for (const [id, count] of counts) if (!scores.has(id)) scores.set(id, scoreOfWords(count, words.length));
  return scores;
}

/**
 * The score is a sum: the weighted title of the note, plus contents and title of each component.
 * Many weak matches can therefore outdo one strong match.
 */
function rateNote(
  note: ChatNote,
  components: readonly FoundComponent[],
  scoreTitle: (title: string) => number,
  contentScores: ReadonlyMap<string, number>,
): Hit {
  // A note without a title is also found by the fallback that is shown for it.
  const titleScore = scoreTitle(noteTitleOrFallback(note.title));
  let score = TITLE_WEIGHT * titleScore;
  let best: FoundComponent | undefined;
  let bestScore = 0;
  let componentTitle: string | undefined;
  const types = new Set<NoteToolComponentType>();
  for (const component of components) {
    const contentScore = contentScores.get(component.id) ?? 0;
    const ownTitleScore = scoreTitle(component.title);
    if (contentScore + ownTitleScore === 0) continue;
    types.add(component.component_type as NoteToolComponentType);
    score += contentScore + ownTitleScore;
    // Strictly more, so the earlier of two equal components stays the best. One that matches by
    // its title alone has 0 here and never becomes `best`.
    if (contentScore > bestScore) {
      best = component;
      bestScore = contentScore;
    } else if (ownTitleScore > 0) {
      componentTitle ??= component.title;
    }
  }
  return { note, score, hasTitle: titleScore > 0, types: [...types], best, componentTitle };
}

/** Reads the note again: the texts of all that match would fill the memory. */
async function describeHit(hit: Hit, query: string, folders: FolderPaths): Promise<NoteSearchResult> {
  const { note, best, types } = hit;
  const title = noteTitleOrFallback(note.title);
  // A hit by titles alone needs no contents, and its snippet comes from a title.
  const components = best
    ? await DatabaseService.getInstance().noteComponents.getNoteComponentsByNoteId(note.id)
    : [];
  // May be gone since the ranking; then `text` stays undefined, the snippet falls back to a title
  // and no place is given.
  const component = components.find(({ id }) => id === best?.id);
  const text = component && normalizeComponentForSearch(component);
  const titleSnippet = hit.hasTitle ? title : createSnippet(hit.componentTitle ?? '', query);
  await letOthersWork();
  return {
    noteId: note.id,
    title,
    path: folders.of(note.folder_id),
    date: dayOf(note.lecture_date),
    updatedAt: note.updated_at,
    snippet: text === undefined ? titleSnippet : createSnippet(text, query),
    matchedComponents: types,
    ...(component &&
      (await placePassage(components, component.component_type as NoteToolComponentType, query))),
  };
}

/** Where the passage lies in what `readNote` gives of the note. */
async function placePassage(
  components: readonly NoteComponent[],
  type: NoteToolComponentType,
  query: string,
): Promise<Pick<NoteSearchResult, 'readFrom' | 'passageTimeMs'>> {
  if (type === 'slides') return {};
  // Places in the snippet's text wouldn't do: there the time labels are removed, and here several
  // components of a kind are joined.
  const { text } = await buildComponentText(components, type);
  const place = bestMatchIndex(text, query);
  if (place < 0) return {};
  // From the beginning of the line, where a transcript has its label. The 20 characters after the
  // place keep the time whole if the match lies in the label itself.
  const line = text.slice(text.lastIndexOf('\n', place - 1) + 1, place + 20);
  const time = type === 'transcript' ? parseTimestamp(/^\[([\d:]+)/.exec(line)?.[1] ?? '') : undefined;
  // `readFrom` appears once a first reading of default length would end less than `READ_FROM_LEAD`
  // characters after the place.
  return {
    ...(place > DEFAULT_READ_MAX_CHARS - READ_FROM_LEAD && {
      readFrom: { component: type, start: place - READ_FROM_LEAD },
    }),
    ...(time !== undefined && { passageTimeMs: time }),
  };
}

/** In milliseconds; "1:05" or "1:02:03". */
export function parseTimestamp(text: string): number | undefined {
  // Refuses "1:75", and also the '' that `placePassage` passes for a line without a time.
  if (!/^\d{1,2}(:[0-5]\d){1,2}$/.test(text)) return undefined;
  // "1:02:03" goes 1, then 1 * 60 + 2 = 62, then 62 * 60 + 3 = 3723 seconds, so 3,723,000.
  return text.split(':').reduce((total, part) => total * 60 + Number(part), 0) * 1000;
}
