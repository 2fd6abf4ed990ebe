import * as v from 'valibot';
import { bytes, operation, screenDomain } from './operation.ts';

/** Exports of another note taker, as files. */
const files = v.array(v.object({ name: v.string(), data: bytes }));
export type ImportFile = v.InferOutput<typeof files>[number];

export type NotesImportAnswer =
  | {
      ok: true;
      /** Numbers of notes; `skipped` had nothing in them. */
      imported: number;
      skipped: number;
      failed: number;
    }
  | { ok: false; error: 'invalid_csv' };

/** Moving to Orvo from another note taker. */
export const migration = screenDomain().operations({
  /** Lets the user choose the files; undefined when they chose none. */
  pickAndImport: operation([]).answers<NotesImportAnswer | undefined>({ windowOnly: true }),
  importFiles: operation([files]).answers<NotesImportAnswer>(),
});
