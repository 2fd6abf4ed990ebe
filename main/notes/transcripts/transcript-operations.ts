/*
 * Connects what windows ask about transcripts to the code that reads and changes them. Reads go to
 * `readTranscriptSince` with what the window holds; every change is a function from old entries to
 * new ones, handed to `updateEntries`.
 */
import { createDomainHandlers } from '#bridge/server/registry.ts';
import {
  deleteTranscriptLine,
  editTranscriptLine,
  listReplacedTexts,
  type ReplacedText,
  replaceInTranscriptEntries,
  restoreReplacedTexts,
} from '#shared/transcript/edits.ts';
import { readTranscriptSince } from './transcript-reading.ts';
import { updateEntries } from './transcript-store.ts';

/** What windows may ask about transcripts. */
export function setupTranscriptHandlers(): void {
  createDomainHandlers('transcripts', {
    read: (_caller, noteId, held) => readTranscriptSince(noteId, held),
    async editLine(_caller, noteId, line, texts) {
      await updateEntries(noteId, (entries) => editTranscriptLine(entries, line, texts));
    },
    async clear(_caller, noteId) {
      // An empty transcript gets its own array back instead of a new one.
      await updateEntries(noteId, (entries) => (entries.length > 0 ? [] : entries));
    },
    async deleteLine(_caller, noteId, line) {
      await updateEntries(noteId, (entries) => deleteTranscriptLine(entries, line));
    },
    replaceAll: (_caller, noteId, query, replacement) => replaceAll(noteId, query, replacement),
    async restoreReplaced(_caller, noteId, replaced) {
      await updateEntries(noteId, (entries) => restoreReplacedTexts(entries, replaced));
    },
  });
}

async function replaceAll(noteId: string, query: string, replacement: string) {
  // Filled inside the change, so that the count and the list describe the very entries that were
  // replaced. It is assigned whole rather than added to, so running the function again would not
  // count twice.
  let answer = { replacedCount: 0, replaced: [] as ReplacedText[] };
  await updateEntries(noteId, (before) => {
    const { entries, replacedCount } = replaceInTranscriptEntries(before, query, replacement);
    answer = { replacedCount, replaced: listReplacedTexts(before, entries) };
    return entries;
  });
  return answer;
}
