import type { TranscriptAnswer } from '#bridge/contract/transcripts.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { accountRead, reads } from '#renderer/foundation/reads/reads.ts';
import { withTranscriptSpeakerCompatibility } from '#shared/transcript/edits.ts';
import type { SpeakerNames, TranscriptEntry } from '#shared/transcript/entry.ts';
import {
  parseSpeakerColors,
  parseSpeakerNames,
  parseSpeakerSummaries,
  parseTranscriptComponentMetadata,
  type SpeakerSummaries,
} from '#shared/transcript/speaker-settings.ts';
import { tryParseTranscriptEntries, withReadableSegments } from '#shared/transcript/stored.ts';
import { applyTranscriptTextChange } from '#shared/transcript/text-changes.ts';

export interface LoadedTranscript {
  readonly entries: readonly TranscriptEntry[];
  readonly speakerNames?: SpeakerNames | undefined;
  /** Hues by canonical speaker id. */
  readonly speakerColors?: Readonly<Record<string, number>> | undefined;
  readonly speakerSummaries?: SpeakerSummaries | undefined;
  /** Recording session id to engine label. */
  readonly transcriptionEngines?: unknown;
  /** The first lines; the others are on their way. */
  readonly isPart?: boolean;
  /** What the core compares the next answer with. */
  readonly held?: Pick<TranscriptAnswer, 'componentId' | 'revision' | 'metadata'>;
}

const EMPTY: LoadedTranscript = { entries: [] };

/** A transcript that nobody shows any more needn't take up memory for long. */
const KEEP_MS = 30_000;

/** A note's transcript. Read again, only what changed crosses the bridge, and lines that stay are the same objects. */
export function transcriptRead(accountId: AccountId, noteId: string) {
  const held = (): LoadedTranscript => reads.getQueryData(read.queryKey) ?? EMPTY;
  const read = accountRead<LoadedTranscript>(accountId, {
    key: ['transcript', noteId],
    tables: ['note_components'],
    noteId,
    parts: ['transcript'],
    read: async ({ transcripts }) => {
      const before = held();
      const answer = await transcripts.read(noteId, revisionOf(before));
      if (answer === 'unchanged') return before;
      if (!answer) return EMPTY;
      const shown = takeIn(before, answer);
      if (!answer.isPart) return shown;
      reads.setQueryData(read.queryKey, shown);
      const rest = await transcripts.read(noteId, revisionOf(shown));
      return rest && rest !== 'unchanged' ? takeIn(shown, rest) : EMPTY;
    },
    failure: '[useTranscriptData] Load failed:',
  });
  // Comparing ten thousand lines with what they were would take longer than all the rest.
  return { ...read, structuralSharing: false, gcTime: KEEP_MS };
}

function revisionOf({ held }: LoadedTranscript) {
  return held && { componentId: held.componentId, revision: held.revision };
}

function takeIn(before: LoadedTranscript, answer: TranscriptAnswer): LoadedTranscript {
  const { componentId, revision, metadata, content, isPart = false } = answer;
  const held = { componentId, revision, metadata };
  const entries =
    typeof content === 'string'
      ? readEntries(content)
      : applyTranscriptTextChange(before.entries, content, readEntry);
  // Views keyed on the names needn't be drawn again for each new line.
  if (before.held?.componentId === componentId && before.held.metadata === metadata) {
    return { ...before, entries, held, isPart };
  }
  return {
    entries,
    isPart,
    speakerNames: parseSpeakerNames(metadata),
    speakerColors: parseSpeakerColors(metadata),
    speakerSummaries: parseSpeakerSummaries(metadata),
    transcriptionEngines: parseTranscriptComponentMetadata(metadata).transcriptionEngines,
    held,
  };
}

const readEntry = (entry: TranscriptEntry) => withTranscriptSpeakerCompatibility(withReadableSegments(entry));

function readEntries(content: string): TranscriptEntry[] {
  if (content === '') return [];
  const entries = tryParseTranscriptEntries(content);
  if (!entries) console.error('[DB] Failed to parse transcript:', content.slice(0, 100));
  return (entries ?? []).map(withTranscriptSpeakerCompatibility);
}
