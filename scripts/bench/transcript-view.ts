/*
 * Reads long transcripts in the real window, with a core that takes dictated lines over a socket.
 * It times the opening of notes with 10,000 lines, then scrolls in the last of them while more
 * lines are dictated into it, and finally compares the window's memory before and after three
 * hours of dictation into an empty note. The notes are written straight through the window's own
 * interface, while the dictation goes past the window to the core. The dictation into the long
 * note has to end before the memory part begins.
 */
import { request } from 'node:http';
import path from 'node:path';
import type { Page } from 'playwright-core';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { startProgram } from '../../tests/program.ts';
import { DICTATION_SOCKET, type Dictation } from '../dictated-core.ts';
import { longestFrameOfScroll } from '../frame-times.ts';
import { timeToOpenNote } from '../opening-times.ts';
import { type Benchmark, median } from './benchmark.ts';

const ROWS = 10_000;
const ROW = '[data-transcript-row]';
const OPENINGS = 7;
const SCROLLS = 5;
const PIXELS_A_TURN = 700;
const THREE_HOURS_MS = 3 * 3_600_000;
const SEGMENT_MS = 4000;

/** Reading a long transcript in the real window, also while it is being written. */
export const measure: Benchmark = async ({ session, print }) => {
  const socket = path.join(session.folder, 'dictation');
  const program = await startProgram(session, {
    entry: 'scripts/dictated-core.ts',
    env: { ORVO_DEV_PROFILE: 'transcripts', [DICTATION_SOCKET]: socket },
  });
  const { page } = program;

  const openings: number[] = [];
  const shortOpenings: number[] = [];
  let longNote = '';
  // The first one also loads the note page.
  await addNote(page, 'Short', 10);
  await timeToOpenNote(page, 'Short', ROW);
  for (let round = 0; round < OPENINGS; round++) {
    // A note of its own each time: nothing of it is held in the window yet.
    longNote = await addNote(page, `Long ${round}`, ROWS);
    openings.push(await timeToOpenNote(page, `Long ${round}`, ROW));
    // In turns with one that any machine opens at once: what this one can do now.
    shortOpenings.push(await timeToOpenNote(page, 'Short', ROW));
  }
  // Each round ended on the short note, so the last long one is opened again for the scrolling.
  await page.getByRole('treeitem', { name: `Long ${OPENINGS - 1}` }).click();
  print({
    name: 'Opening a long transcript',
    means: `From the press on a note until the first of ${ROWS} lines are drawn`,
    value: median(openings),
    unit: 'ms',
    beside: { what: 'one of ten lines', value: median(shortOpenings) },
    atMost: 300,
  });

  // Not awaited here, because the lines have to arrive while the loop below scrolls. The offset of
  // 40,000,000 ms puts them right after the 10,000 stored lines of 4000 ms each. The promise is
  // awaited once the scrolling is over.
  const isDictated = dictate(socket, {
    noteId: longNote,
    mode: 'diarization',
    offsetMs: ROWS * SEGMENT_MS,
    segments: segments(200),
    pauseMs: 250,
  });
  const rowsBefore = await countLines(page, longNote);
  const frames: number[] = [];
  const atRest: number[] = [];
  for (let run = 0; run < SCROLLS; run++) {
    // The mouse has to be over the panel for the wheel to scroll it.
    await page.locator('[data-transcript-panel]').hover();
    // A scroll by 0 pixels takes the same measurement without movement, while the dictation goes
    // on.
    atRest.push(await longestFrameOfScroll(page, 0));
    // Even runs go down and odd ones up, so the view stays within the same part of the transcript.
    frames.push(await longestFrameOfScroll(page, run % 2 ? -PIXELS_A_TURN : PIXELS_A_TURN));
  }
  // Without new lines the figures would describe a transcript at rest, so the run fails instead of
  // printing them.
  if ((await countLines(page, longNote)) <= rowsBefore) throw new Error('No line came while it scrolled');
  print({
    name: 'Scrolling while somebody speaks',
    means: 'The longest time for which the picture stands still while new lines arrive',
    value: median(frames),
    unit: 'ms',
    beside: { what: 'without scrolling', value: median(atRest) },
    atMost: 50,
  });
  await isDictated;

  // With 0 rows the note starts with an empty list as its transcript. For the reload that follows,
  // the wait for the load event is set up first, so the event cannot pass unnoticed.
  const recorded = await addNote(page, 'Recorded', 0);
  // What the window still holds of the other transcripts would go meanwhile.
  await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
  await page.getByRole('treeitem', { name: 'Recorded' }).click();
  // A first 20 lines bring the note into the state of a running recording, so that what is loaded
  // once is already part of the first heap figure.
  await dictate(socket, {
    noteId: recorded,
    mode: 'standard',
    offsetMs: 0,
    segments: segments(20),
    pauseMs: 20,
  });
  const before = await heapAfterCollection(page);
  // Three hours of 4000 ms segments are 2700. The first 20 have been dictated above with the same
  // times and texts, so 2680 are left. Their times already count from the start of the recording,
  // hence the offset of 0.
  const all = segments(THREE_HOURS_MS / SEGMENT_MS);
  await dictate(socket, {
    noteId: recorded,
    mode: 'standard',
    offsetMs: 0,
    segments: all.slice(20),
    pauseMs: 10,
  });
  // The heap is read only when the last sentence is drawn, which means that the window has
  // received the end of the dictation.
  await page.getByText(all.at(-1)?.text ?? '').waitFor();
  const grown = (await heapAfterCollection(page)) - before;
  const stored = await page.evaluate(async (id) => {
    const [transcript] = await window.api.noteComponents.getByType(id, 'transcript');
    // A Blob tells the size in UTF-8 bytes, where the length of the string would count UTF-16
    // units.
    return new Blob([transcript?.content_text ?? '']).size;
  }, recorded);
  print({
    name: 'Memory after three hours',
    means: 'How much more the window needs once three hours were recorded',
    value: grown / 2 ** 20,
    unit: 'MB',
    beside: { what: 'the stored text', value: stored / 2 ** 20 },
    atMostTimes: 10,
  });
  await program.quit();
};

/**
 * The number makes each sentence different, so a wait for one text cannot be met by another.
 */
const sentence = (index: number) =>
  `Sentence ${index} tells what comes next in this lecture, and why it matters to everybody.`;

/**
 * Segments follow each other without a gap. The speaker changes after every third: 0 to 2 are
 * SPEAKER_00, 3 to 5 SPEAKER_01, and 6 to 8 SPEAKER_00 again.
 */
function segments(count: number): TranscriptSegment[] {
  return Array.from({ length: count }, (_, index) => ({
    start: index * SEGMENT_MS,
    end: (index + 1) * SEGMENT_MS,
    text: sentence(index),
    speaker: `SPEAKER_0${Math.floor(index / 3) % 2}`,
  }));
}

async function addNote(page: Page, title: string, rows: number): Promise<string> {
  // Each segment becomes an entry of its own, so the number of rows asked for is the number of
  // entries stored.
  const entries = segments(rows).map(
    (segment): TranscriptEntry => ({
      createdAt: 1_767_000_000_000 + segment.start,
      relativeStart: segment.start,
      segments: [segment],
      hasSpeakerLabels: true,
      speaker: segment.speaker ?? '',
    }),
  );
  const id = await page.evaluate(
    async ({ title, content }) => {
      const { lectureNotes, noteComponents } = window.api.forAccount(null);
      const note = await lectureNotes.create({ title, lecture_date: '2026-01-01' });
      await noteComponents.create({
        note_id: note.id,
        component_type: 'transcript',
        title: 'Transcript',
        content_text: content,
      });
      return note.id;
    },
    { title, content: JSON.stringify(entries) },
  );
  // Callers click the note in the tree next, so it has to be listed before the id is handed back.
  await page.getByRole('treeitem', { name: title, exact: true }).waitFor();
  return id;
}

function dictate(socketPath: string, dictation: Dictation): Promise<void> {
  return new Promise((resolve, reject) => {
    const sent = request({ socketPath, method: 'POST', path: '/' }, (answer) => {
      // The body is not needed, but it has to be read off, or 'end' would not come and the promise
      // would stay open.
      answer.resume();
      answer.on('end', () => (answer.statusCode === 200 ? resolve() : reject(new Error('Not dictated'))));
    });
    sent.on('error', reject);
    sent.end(JSON.stringify(dictation));
  });
}

/**
 * Counts the stored entries and not the drawn rows. A note without a transcript counts as 0.
 */
function countLines(page: Page, noteId: string): Promise<number> {
  return page.evaluate(async (id) => {
    const [transcript] = await window.api.noteComponents.getByType(id, 'transcript');
    return JSON.parse(transcript?.content_text ?? '[]').length;
  }, noteId);
}

async function heapAfterCollection(page: Page): Promise<number> {
  const inspector = await page.context().newCDPSession(page);
  await inspector.send('HeapProfiler.enable');
  // Garbage is collected first, so the size covers what the window still holds and not what merely
  // has not been cleared yet.
  await inspector.send('HeapProfiler.collectGarbage');
  const { usedSize } = await inspector.send('Runtime.getHeapUsage');
  await inspector.detach();
  return usedSize;
}
