import path from 'node:path';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { type Lecture, readLecture, textOf, wordErrorRate, wrongSpeakerRate } from '../../tests/lecture.ts';
import { type Program, startProgram } from '../../tests/program.ts';
import { startSoundServer, type VirtualMicrophone } from '../../tests/services/sound-server.ts';
import { type Benchmark, median } from './benchmark.ts';

const LECTURE = path.resolve(import.meta.dirname, '../../tests/fixtures/lecture/lecture.flac');
/** The last sounds of a sentence are too soft to count as speech. */
const SOFT_END_MS = 200;

/** What stood in the note at a moment, by the clock that all processes share. */
interface Reading {
  at: number;
  segments: TranscriptSegment[];
}

/** A lecture is held into the microphone of the real program, once without telling speakers apart and once with. */
export const measure: Benchmark = async ({ session, print }) => {
  const lecture = readLecture();
  const sound = await startSoundServer();
  const microphone = await sound.addMicrophone('bench-mic');
  const program = await startProgram(session, { env: sound.env });
  try {
    const plain = await record(program, microphone, false);
    const delays = delaysOf(lecture, plain);
    print('In the note: end of a sentence to its text (1.3 or less)', median(delays), 's');
    print('In the note: the slowest sentence (2.5 or less)', Math.max(...delays), 's');
    print('In the note: from the stop to the whole transcript', plain.stopMs / 1000, 's');
    const words = plain.final.map(({ text }) => text).join(' ');
    print('In the note: words wrong', 100 * wordErrorRate(textOf(lecture), words), '%');

    const told = await record(program, microphone, true);
    print(
      'In the note: given to the wrong speaker, live (3 or less)',
      wrongSpeakers(lecture, told, liveOf(told)),
      '%',
    );
    print('In the note: the same at the end (1.5 or less)', wrongSpeakers(lecture, told, told.final), '%');
  } finally {
    await program.kill();
    await sound.stop();
  }
};

interface Recording {
  /** When the lecture began, by the clock and on the note's timeline. */
  spokeAt: number;
  spokeFromMs: number;
  readings: Reading[];
  final: TranscriptSegment[];
  stopMs: number;
}

async function record(
  { page }: Program,
  microphone: VirtualMicrophone,
  tellsApart: boolean,
): Promise<Recording> {
  await page.evaluate(async (diarizationEnabled) => {
    await window.api.storage.set('settings', 'transcription.diarizationEnabled', diarizationEnabled);
    const { id } = await window.api.lectureNotes.create({ title: 'Lecture', lecture_date: '2026-03-02' });
    const read = async () => {
      const [transcript] = await window.api.noteComponents.getByType(id, 'transcript');
      const entries: TranscriptEntry[] = JSON.parse(transcript?.content_text ?? '[]');
      return { at: Date.now(), segments: entries.flatMap(({ segments = [] }) => segments) };
    };
    const readings: Promise<Reading>[] = [];
    Object.assign(window, { read, readings });
    window.api.transcription.onSegmentSaved(({ noteId: saved }) => saved === id && readings.push(read()));
    const started = await window.api.transcription.startRecording({ noteId: id, lectureLanguage: 'en' });
    if (!started.success) throw new Error(started.error);
  }, tellsApart);
  const spokeAt = Date.now();
  await microphone.play(LECTURE);
  return page.evaluate(async (spoke) => {
    const { read, readings } = window as unknown as {
      read: () => Promise<Reading>;
      readings: Promise<Reading>[];
    };
    // The timeline's place in time is known for good once the first sound is written.
    const { timelineAnchorMs } = await window.api.transcription.getRecordingStatus();
    const before = Date.now();
    const stopped = await window.api.transcription.stopRecording();
    if (!stopped.success) throw new Error(stopped.error);
    return {
      spokeAt: spoke,
      spokeFromMs: spoke - (timelineAnchorMs ?? 0),
      stopMs: Date.now() - before,
      readings: await Promise.all(readings),
      final: (await read()).segments,
    };
  }, spokeAt);
}

/** From the true end of each sentence until a text in the note covers it. */
function delaysOf({ sentences }: Lecture, { readings, spokeAt, spokeFromMs }: Recording): number[] {
  return sentences.flatMap(({ end }) => {
    const endMs = spokeFromMs + end * 1000;
    const written = readings.find(({ segments }) => (segments.at(-1)?.end ?? 0) + SOFT_END_MS >= endMs);
    // What ends with the recording is written down by its stop.
    return written ? [(written.at - spokeAt) / 1000 - end] : [];
  });
}

/** Each line with the speaker that it was given first. */
const liveOf = ({ readings }: Recording) => {
  const first = new Map<string, TranscriptSegment>();
  for (const { segments } of readings) {
    for (const segment of segments) {
      const key = `${segment.start}`;
      if (!first.has(key)) first.set(key, segment);
    }
  }
  return [...first.values()];
};

function wrongSpeakers(lecture: Lecture, { spokeFromMs }: Recording, segments: readonly TranscriptSegment[]) {
  const placed = segments.map(({ start, end, speaker }) => ({
    start: (start - spokeFromMs) / 1000,
    duration: (end - start) / 1000,
    ...(speaker && { speaker }),
  }));
  return Math.max(0, 100 * wrongSpeakerRate(lecture, placed));
}
