/*
 * Measures how long the event loop is held up between the start of an AI task and the moment the
 * model is asked. Both cases store a transcript of 10,000 segments in a note and hand their work
 * to longestBlock: one starts a summary, the other passes an ever longer list of segments to a
 * live feed with auto-fill turned on. What counts is the longest stretch without a break, not the
 * whole duration, and the median over the rounds is printed.
 */
import { getAutoFill } from '#main/note-ai/meeting-notes/auto-fill.ts';
import { startNoteSummary } from '#main/note-ai/summaries/note-summary.ts';
import { createNoteAiTest, type NoteAiTest } from '#main/note-ai/test-note-ai.ts';
import { chunkSegmentsIntoEntries } from '#main/notes/transcripts/transcript-entries.ts';
import { TranscriptFeeds } from '#main/speech/recording/transcript-feeds.ts';
import { ALL_SUMMARY_CONTEXTS } from '#shared/notes/summary-choices.ts';
import { type Benchmark, median } from './benchmark.ts';

const SEGMENTS = 10_000;
/**
 * 10,000 segments of 1,080 ms make 10,800 seconds, which is three hours.
 */
const SEGMENT_MS = 1080;
const ROUNDS = 15;

/**
 * The extra segments, one per round, are kept for the live recording and aren't in the stored
 * transcript. The speaker changes every 20 segments and returns after 60.
 */
const segments = Array.from({ length: SEGMENTS + ROUNDS }, (_, index) => ({
  start: index * SEGMENT_MS,
  end: (index + 1) * SEGMENT_MS,
  text: `Sentence ${index} of a long lecture, 오늘도 계속됩니다.`,
  speaker: `SPEAKER_0${Math.floor(index / 20) % 3}`,
}));
const transcript = JSON.stringify(chunkSegmentsIntoEntries(segments.slice(0, SEGMENTS)));

/** How long the core can't answer anybody else until a model is asked about a recording of three hours. */
export const measure: Benchmark = async ({ print }) => {
  console.log = () => {};
  const notes = await createNoteAiTest();
  print({
    name: 'Summary of three hours',
    means: 'The longest time in which Orvo does nothing else before the model is asked',
    value: await blockOfSummary(notes),
    unit: 'ms',
  });
  print({
    name: 'AI notetaker after three hours',
    means: 'The same for each new line of a long recording',
    value: await blockOfNewLines(notes),
    unit: 'ms',
  });
  await notes.remove();
};

async function blockOfSummary(notes: NoteAiTest): Promise<number> {
  const blocks: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // A new note for each round, so that none finds a summary left by the one before.
    const noteId = `summary-${round}`;
    await notes.library.addNote(noteId);
    await notes.addComponent(noteId, 'transcript', transcript);
    let completion: Promise<unknown> | undefined;
    const request = { noteId, contexts: ALL_SUMMARY_CONTEXTS };
    const block = await longestBlock(notes, async () => {
      // Only the start is awaited inside the measured work. The rest of the summary is kept in
      // completion and awaited afterwards, so that it neither counts here nor runs into the next
      // round.
      ({ completion } = await notes.inNotes(() => startNoteSummary(request, { emit: () => {} })));
    });
    blocks.push(block);
    await completion;
  }
  return median(blocks);
}

async function blockOfNewLines(notes: NoteAiTest): Promise<number> {
  const noteId = 'live';
  await notes.library.addNote(noteId);
  await notes.addComponent(noteId, 'transcript', transcript);
  return notes.inNotes(async () => {
    const autoFill = getAutoFill();
    await autoFill.startAutoFill(noteId);
    let handled: Promise<void> | undefined;
    const needs = {
      isMeetingNotesAutoFillEnabled: () => true,
      onTranscriptSegmentSaved(id: string, window: { context: string; latest: string }) {
        // Kept so that the loop below can wait until this addition is fully handled before it
        // passes the next list.
        handled = autoFill.onTranscriptAdded(id, window);
        return handled;
      },
      appendLiveTranscript: () => {},
    };
    const feeds = new TranscriptFeeds(needs, noteId, 'recording');
    const blocks: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // The recogniser that tells speakers apart repeats the whole recording each time.
      const known = segments.slice(0, SEGMENTS + round);
      // The list holds 10,000 segments in round 0 and 10,014 in the last, one more each time.
      blocks.push(await longestBlock(notes, async () => feeds.pass(known)));
      await handled;
    }
    return median(blocks);
  });
}

/** The longest time in which nothing else had its turn, from the start of the work until the model is asked. */
async function longestBlock({ cloud }: NoteAiTest, work: () => Promise<void>): Promise<number> {
  const asked = Promise.withResolvers<void>();
  cloud.models.answer = () => {
    asked.resolve();
    return 'Nothing to do.';
  };
  let longest = 0;
  // Set before the work begins, so that its first synchronous part counts as well.
  let last = performance.now();
  let isWatching = true;
  const look = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (isWatching) setImmediate(look);
  };
  setImmediate(look);
  await work();
  await asked.promise;
  isWatching = false;
  // Adds the stretch since the last look, which may be the longest. Watching has to be off by
  // then, or this call would schedule yet another look.
  look();
  return longest;
}
