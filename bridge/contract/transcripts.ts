import * as v from 'valibot';
import type { TranscriptTextChange } from '#shared/transcript/text-changes.ts';
import { accountDomain, named, operation } from './operation.ts';

const noteId = named('noteId', v.string());
/** A line of the transcript, named by its times: its place in the list moves while others write. */
export const transcriptLine = v.object({ createdAt: v.number(), relativeStart: v.optional(v.number()) });

/** Which transcript a window has, and as of when. */
const heldTranscript = v.object({ componentId: v.string(), revision: v.string() });

const segmentText = v.object({ start: v.number(), end: v.number(), text: v.string() });
const replacedText = v.object({
  createdAt: v.number(),
  start: v.optional(v.number()),
  end: v.optional(v.number()),
  before: v.string(),
  after: v.string(),
});

export interface TranscriptAnswer {
  componentId: string;
  revision: string;
  /** JSON text beside the entries: names of speakers and the like. */
  metadata: string | null;
  /** All entries as JSON text, or only how they differ from those that the window has. */
  content: string | TranscriptTextChange;
  /** There is more, which the next read answers: of a long transcript the first lines come first. */
  isPart?: true;
}

/**
 * Transcripts as screens read and change them. Every change finds its line in what the transcript says by then, so
 * that nothing is lost that a running recording has added.
 */
export const transcripts = accountDomain().operations({
  /** Null when the note has none; "unchanged" when the window's is the latest. */
  read: operation([noteId, v.optional(heldTranscript)]).answers<TranscriptAnswer | 'unchanged' | null>(),
  /** Gives segments of a line another text; fails when one of them is gone. */
  editLine: operation([noteId, transcriptLine, v.array(segmentText)]).answers<void>({
    lastSave: true,
    insideOnly: true,
  }),
  /** The names and colours of speakers stay. */
  clear: operation([noteId]).answers<void>({ insideOnly: true }),
  deleteLine: operation([noteId, transcriptLine]).answers<void>({ insideOnly: true }),
  /** Answers what was replaced, for `restoreReplaced`. */
  replaceAll: operation([noteId, v.string(), v.string()]).answers<{
    replacedCount: number;
    replaced: v.InferInput<typeof replacedText>[];
  }>({ insideOnly: true }),
  restoreReplaced: operation([noteId, v.array(replacedText)]).answers<void>({ insideOnly: true }),
});
