/*
 * Feeds text readers from all over the program long, repetitive input, and fails when one reading
 * takes two seconds or more. Each row of the table pairs a name with a function that builds its
 * input and reads it. The results are not examined: only the time counts.
 */
import { expect, test } from 'vitest';
import { parseTopLevelRoots } from '#main/documents/editor/html-roots.ts';
import { cleanGeneratedTitle } from '#main/note-ai/titles/clean-title.ts';
import { cleanTokenizedText, isExclamationOnly } from '#main/speech/pipeline/segments.ts';
import { SyncBlobDownloadError } from '#main/sync/files/blob-client.ts';
import { parseClovaTranscript } from '#main/transcription/migration/clova.ts';
import { stripNonWebLinks, stripTrailingWikiCitations } from '#renderer/chat/messages/wiki-citations.ts';
import { parseReleaseNotes } from '#renderer/updates/release-notes.ts';
import { isMarkdownText, pastedTextPieces } from '#shared/rich-text/pasted-text.ts';

/**
 * Rescanning this row from each of its blanks would cost about 80,000 × 80,000 / 2 = 3.2 billion
 * steps, against 80,000 for a single pass.
 */
const blanks = ' '.repeat(80_000);

// An expression that looks for the end of a row of signs from each of them takes seconds.
test.each<[string, () => unknown]>([
  ['a line of an import', () => parseClovaTranscript(`Kim${blanks}said`)],
  ['a heading of release notes', () => parseReleaseNotes(`# New${blanks}#x`)],
  ['what a recogniser heard', () => cleanTokenizedText(`a${blanks}b`)],
  ['a recogniser that went bad', () => isExclamationOnly(`${'!'.repeat(80_000)}a`)],
  ['a title', () => cleanGeneratedTitle(`a${'.'.repeat(80_000)}b`)],
  ['the answer of a store of files', () => new SyncBlobDownloadError(404, `<Code>${blanks}`)],
  ['tags that never end', () => parseTopLevelRoots('<a'.repeat(40_000))],
  ['a pasted line', () => isMarkdownText('['.repeat(80_000))],
  ['a pasted table', () => pastedTextPieces(`a | b\n|${blanks}x`).flatMap((read) => read())],
  ['links of an answer', () => stripNonWebLinks('['.repeat(80_000))],
  ['articles that an answer names', () => stripTrailingWikiCitations(`${'[a](b.md)'.repeat(8000)}x`)],
  ['an answer full of blanks', () => stripTrailingWikiCitations(`[a](b.md)${blanks}x`)],
])('%s is read in one go', (_name, read) => {
  // Building the input falls into the measured span too. The pasted table answers with functions,
  // which its row calls as well, so that their work is counted.
  const start = performance.now();
  read();
  expect(performance.now() - start).toBeLessThan(2000);
});
