/*
 * Turns exported files into notes in two steps: all of them are read into MigratedNoteInput first,
 * and only then are they handed to writeMigratedNotes. The extension decides the way: archives are
 * unpacked for their CSV tables, tables give one input for each meeting, and anything else is one
 * note, or a transcript if a .txt file has that form. An archive or table that can't be read ends
 * the import with `invalid_csv` before the database is touched.
 */
import { readdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import type { ImportFile, NotesImportAnswer } from '#bridge/contract/migration.ts';
import { makeTemporaryFolder } from '#main/foundation/files/temporary-folder.ts';
import { extractZipToDirectory } from '#main/foundation/files/zip.ts';
import { parseClovaTranscript } from './clova.ts';
import { decodeText } from './decode-text.ts';
import { parseGranolaCsv } from './granola.ts';
import type { MigratedNoteInput } from './migrated-note.ts';
import { writeMigratedNotes } from './write-notes.ts';

/** Makes notes of what other note takers have exported. */

/** Of texts that are read whole; years of meetings have some ten megabytes. */
const MOST_TABLE_BYTES = 200_000_000;

const extensionOf = (name: string) => path.extname(name).slice(1).toLowerCase();
const titleOfFile = (name: string) => path.parse(name).name;

/** Nothing is written unless every table can be read. */
export async function importFiles(files: readonly ImportFile[]): Promise<NotesImportAnswer> {
  const inputs: MigratedNoteInput[] = [];
  const tables: string[] = [];
  for (const { name, data } of files) {
    const extension = extensionOf(name);
    if (extension === 'zip') {
      try {
        const texts = await csvTextsInZip(data);
        if (texts.length === 0) return { ok: false, error: 'invalid_csv' };
        // Tables are only collected here and parsed after the loop, so notes from text files come
        // before those from tables, whatever the order of the files.
        tables.push(...texts);
      } catch (error) {
        console.warn('[migration] could not read zip:', error);
        return { ok: false, error: 'invalid_csv' };
      }
      continue;
    }
    const text = decodeText(data);
    if (extension === 'csv') tables.push(text);
    else inputs.push(readTextFile(name, extension, text));
  }
  for (const table of tables) {
    const meetings = parseGranolaCsv(table);
    if (!meetings) return { ok: false, error: 'invalid_csv' };
    inputs.push(...meetings);
  }
  return writeMigratedNotes(
    inputs,
    files.map(({ name }) => name),
  );
}

function readTextFile(name: string, extension: string, text: string): MigratedNoteInput {
  const transcript = extension === 'txt' ? parseClovaTranscript(text) : null;
  if (transcript) {
    // The name of the file stands in only where the transcript has no title at all.
    const { title = titleOfFile(name), dateMs, turns, speakerNames } = transcript;
    return { title, dateMs, speakerTurns: turns, speakerNames };
  }
  // Comments in code look the same. Every second part lies between two fences.
  const parts = text.split(/^ {0,3}(?:```|~~~).*$/m);
  // Splitting at the fences leaves text at even places and code at odd ones; a fence that is never
  // closed makes code of all that follows.
  const withoutCode = parts.filter((_, index) => index % 2 === 0).join('\n');
  // "## Plan *B* ##" gives "Plan *B*": the closing signs and blanks are cut off. A heading with
  // nothing left falls back to the name of the file below.
  const heading = /^ {0,3}#{1,6}[ \t]+(.*)/m.exec(withoutCode)?.[1]?.replace(/(?<![ \t#])[ \t#]+$/, '');
  return { title: heading || titleOfFile(name), dateMs: null, noteMarkdown: text };
}

export async function csvTextsInZip(bytes: Uint8Array): Promise<string[]> {
  const folder = await makeTemporaryFolder('migration');
  try {
    await extractZipToDirectory(bytes, folder, MOST_TABLE_BYTES);
    // The order of readdir is not promised, so sorting keeps the order of the notes the same each
    // time.
    const files = (await readdir(folder, { recursive: true })).sort();
    // macOS puts a file "._Notes.csv" about each "Notes.csv" into its archives.
    const tables = files.filter(
      (file) => extensionOf(file) === 'csv' && !path.basename(file).startsWith('._'),
    );
    // The `await` has to stay: without it `finally` would delete the folder while its files are
    // still being read.
    return await Promise.all(tables.map(async (file) => decodeText(await readFile(path.join(folder, file)))));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
