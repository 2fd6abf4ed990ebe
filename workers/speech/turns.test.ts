/*
 * Checks how pieces of speech become turns, on a recorded lecture with real models, and then how a
 * text is cut at pauses, on bare numbers. In the first test the joiner hears each stretch before
 * it gets the pieces found in it, because it cuts its turns out of the sound it has heard.
 */
import { expect, it } from 'vitest';
import { OWN_SPEECH_MODELS, readLecture } from '#tests/lecture.ts';
import { SpeakerChanges } from './speaker-changes.ts';
import { SpeechFinder } from './speech-finder.ts';
import { cutAtPauses, TurnJoiner } from './turns.ts';
import { VoicePrinter } from './voice-prints.ts';

const { embModelPath = '', segModelPath, vadModelPath: model } = OWN_SPEECH_MODELS;

it('keeps together what one speaker says in one go, and nobody else', () => {
  const lecture = readLecture();
  // Answers without a pause: three turns of the lecturer, with the student's in between.
  const turns = lecture.turns.slice(1, 6).map(({ from, to }) => ({ from, to: Math.min(to, from + 9) }));
  const sound = turns.map(({ from, to }) => lecture.samples.slice(from * 16_000, to * 16_000));
  const finder = new SpeechFinder({ model, position: 0, keepsSilence: false });
  const printer = new VoicePrinter(embModelPath);
  const changes = new SpeakerChanges(segModelPath, embModelPath, printer);
  const joiner = new TurnJoiner(0, printer, { pieces: [], speakers: [] });
  const joined = sound.flatMap((turn) => {
    joiner.hear(turn);
    const pieces = finder.push(turn).flatMap((piece) => changes.split(piece));
    return joiner.join(pieces, finder.settledTo);
  });
  // What the flush still yields must be joined before the open turn is ended.
  joined.push(...joiner.join(finder.flush(), finder.settledTo), ...joiner.end());

  let start = 0;
  const changesAt = sound.map(({ length }) => {
    start += length;
    return start;
  });
  for (const { start: from, samples } of joined) {
    const to = from + samples.length;
    // A turn may reach half a second, 8000 samples, past a change of speaker.
    const others = changesAt.filter((place) => place > from + 8000 && place < to - 8000);
    expect(others).toEqual([]);
  }
  // Without this, pieces that were never joined would pass too.
  expect(joined.some(({ parts }) => parts.length > 2)).toBe(true);
  expect(joined.length).toBeLessThan(9);
});

it('finds the lines of a turn by its pauses', () => {
  const parts = [
    { from: 0, to: 32_000 },
    { from: 40_000, to: 56_000 },
    { from: 64_000, to: 112_000 },
  ];
  // The first text has 88 characters for 96000 samples of speech. Its second sentence should end
  // at 33 / 88 of them, 36000, and takes the pause at 32000; the first, at about 13000, is farther
  // from that pause and gets none.
  const cases: [string, string[]][] = [
    [
      'Yes, water. It comes from roots. Light comes. From it all the plant makes sugar and air.',
      ['0 32000', '40000 56000', '64000 112000'],
    ],
    ['No sentence ends in here, however long somebody speaks', ['0 112000']],
    ['水来自根部。光照下来。植物用它们制造糖分和空气。', ['0 32000', '40000 56000', '64000 112000']],
    ['', ['0 112000']],
  ];
  for (const [text, places] of cases) {
    const lines = cutAtPauses(text, parts);
    const spoken = lines.map((line) => line.text).join(' ');
    expect(spoken.replaceAll(' ', '')).toBe(text.replaceAll(' ', ''));
    expect(lines.map(({ from, to }) => `${from} ${to}`)).toEqual(places);
  }
});

it('finds each line also where somebody begins to speak faster', () => {
  // At the average pace the fifth sentence would end at about 15 s and not at 18 s, beyond the
  // tolerance of 1.5 s. Counted from the fourth pause it is only about 1 s off.
  const lengths = [...Array(5).fill(3.6), ...Array(5).fill(2.4)].map((seconds) => seconds * 16_000);
  let end = 0;
  const parts = lengths.map((length) => {
    const from = end + 8000;
    end = from + length;
    return { from, to: end };
  });
  const lines = cutAtPauses(parts.map((_, index) => `This is sentence ${index}.`).join(' '), parts);
  expect(lines).toEqual(parts.map((part, index) => ({ text: `This is sentence ${index}.`, ...part })));
});
