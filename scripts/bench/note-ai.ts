import { startNoteSummary } from '#main/note-ai/summaries/note-summary.ts';
import { createNoteAiTest } from '#main/note-ai/test-note-ai.ts';
import { chunkSegmentsIntoEntries } from '#main/notes/transcripts/transcript-entries.ts';
import { ALL_SUMMARY_CONTEXTS } from '#shared/notes/summary-choices.ts';
import { type Benchmark, median } from './benchmark.ts';

const SEGMENTS = 10_000;
const SEGMENT_MS = 1080;
const ROUNDS = 7;

const segment = (index: number) => ({
  start: index * SEGMENT_MS,
  end: (index + 1) * SEGMENT_MS,
  text: `Sentence ${index} of a long lecture, 오늘도 계속됩니다.`,
  speaker: `SPEAKER_0${Math.floor(index / 20) % 3}`,
});

/** How long the core can't answer anybody else while it prepares what a model is asked about three hours of speech. */
export const measure: Benchmark = async ({ print }) => {
  console.log = () => {};
  const notes = await createNoteAiTest();
  const blocks: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const noteId = `note-${round}`;
    await notes.library.addNote(noteId);
    const entries = chunkSegmentsIntoEntries(Array.from({ length: SEGMENTS }, (_, index) => segment(index)));
    await notes.addComponent(noteId, 'transcript', JSON.stringify(entries));
    const watch = watchBlocks();
    const asked = Promise.withResolvers<void>();
    notes.cloud.models.answer = () => {
      asked.resolve();
      return 'A summary.';
    };
    const { completion } = await notes.inNotes(() =>
      startNoteSummary({ noteId, contexts: ALL_SUMMARY_CONTEXTS }, { emit: () => {} }),
    );
    await asked.promise;
    blocks.push(watch.stop());
    await completion;
  }
  print('Summary of three hours of speech: longest time that the core is busy', median(blocks), 'ms');
  await notes.remove();
};

/** The longest time in which nothing else had its turn. */
function watchBlocks(): { stop(): number } {
  let longest = 0;
  let last = performance.now();
  let isWatching = true;
  const look = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (isWatching) setImmediate(look);
  };
  setImmediate(look);
  return {
    stop() {
      look();
      isWatching = false;
      return longest;
    },
  };
}
