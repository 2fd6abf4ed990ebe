/*
 * Runs a recorded lecture through the speech models and measures what comes out: words, speakers
 * and durations. Sound goes second by second through a session into the helper process, and
 * finalize returns the whole list of segments. Between them the tests kill that process halfway,
 * take away the pauses and loudness, and load a file cut short. Results are held to error rates,
 * since a model's exact words may vary.
 */
import { copyFileSync, mkdtempSync, rmSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it } from 'vitest';
import { OWN_SPEECH_MODELS, textOf, wordErrorRate, wrongSpeakerRate } from '#tests/lecture.ts';
import { lecture, openPipeline, push } from './test-pipeline.ts';

it.each([
  ['stretch by stretch', {}],
  ['turn by turn', { joinsTurns: true }],
])('writes down who says what, %s, and goes on where a helper died', async (_how, options) => {
  const pipeline = await openPipeline({ prompt: 'stomata' });
  const session = pipeline.createSession(options);
  const told: number[] = [];
  session.on('segments', (segments) => told.push(segments.length));
  const middle = 15 * 16_000;
  await push(session, lecture.samples.slice(0, middle));
  expect(told.length).toBeGreaterThan(1);
  // Read before the kill, because the getter follows the current helper and names its successor
  // afterwards.
  const { pid } = pipeline;
  process.kill(pid as number, 'SIGKILL');
  // The session notices the death during these pushes, starts another helper and replays the sound
  // that was not settled yet.
  await push(session, lecture.samples.slice(middle));

  const { segments, speakerProfiles, gaps } = await session.finalize();
  const text = segments.map((segment) => segment.text).join(' ');
  expect(wordErrorRate(textOf(lecture), text)).toBeLessThan(0.08);
  expect(text).toContain('stomata');
  expect(wrongSpeakerRate(lecture, segments)).toBeLessThan(0.02);
  expect(speakerProfiles?.map(({ speaker, embedding }) => [speaker, embedding.length])).toEqual([
    ['SPEAKER_00', 192],
    ['SPEAKER_01', 192],
  ]);
  // One death stays below the two after which a stretch is silenced and reported as a gap.
  expect(gaps).toBeUndefined();
  expect(pipeline.pid).not.toBe(pid);
});

it('hears people who answer without a pause, who never pause, and who are far away', async () => {
  // All turns directly after each other, each without its own pauses, and as soft as from the other end of a room.
  const pipeline = await openPipeline();
  const session = pipeline.createSession();
  // At most 5 s of each: a turn from 10 to 18 s gives samples 160,000 to 240,000.
  const turns = lecture.turns.map(({ from, to }) =>
    lecture.samples.slice(from * 16_000, Math.min(to, from + 5) * 16_000),
  );
  const seconds = turns.reduce((sum, turn) => sum + turn.length, 0) / 16_000;
  for (const turn of turns)
    await push(
      session,
      turn.map((sample) => 0.01 * sample),
    );
  const { segments } = await session.finalize();
  // The expected times must follow the shortened sound: turns of 5 s and 3 s now lie at 0 to 5 and
  // 5 to 8.
  let start = 0;
  const dense = lecture.turns.map((turn, index) => {
    const from = start;
    start += (turns[index]?.length ?? 0) / 16_000;
    return { ...turn, from, to: start };
  });
  expect(wrongSpeakerRate({ turns: dense }, segments)).toBeLessThan(0.1);
  expect(segments.reduce((sum, { duration }) => sum + duration, 0)).toBeGreaterThan(0.75 * seconds);
  expect(Math.max(...segments.map(({ duration }) => duration))).toBeLessThan(25);
});

it('refuses a damaged model instead of dying of it', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-models-'));
  try {
    const damaged = path.join(folder, 'voice-activity.onnx');
    copyFileSync(OWN_SPEECH_MODELS.vadModelPath, damaged);
    truncateSync(damaged, 5000);
    // Keyed by the path of the copy, since digests belong to paths. Without a replacement to
    // offer, load passes the error on.
    const digests = { [damaged]: '59892301a48e373121ff29ef512598b4e5ff7ebba1a461e05d490fb3c21b354b' };
    await expect(openPipeline({ vadModelPath: damaged, digests })).rejects.toThrow('damaged');
    await expect(openPipeline({ vadModelPath: path.join(folder, 'none') })).rejects.toThrow('ENOENT');
  } finally {
    rmSync(folder, { recursive: true });
  }
});
