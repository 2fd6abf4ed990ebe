/*
 * Runs the Linux adapter against a live sound server: a tone is played into microphones and
 * outputs, and what the recorders hand over is measured in milliseconds of sound and of loudness.
 * The tests share one server, one tone and one folder, so their order matters: what one adds,
 * unplugs or kills, the next one finds. Heard time is compared with the clock, because a recorder
 * that loses or invents samples drifts away from it.
 */
import { execFileSync, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type SoundServer, startSoundServer } from '#tests/services/sound-server.ts';
import type { AudioRecorder, MicrophoneUser } from '../audio.ts';
import { createAudioSystem } from './adapter.ts';

const audio = createAudioSystem();
const format = { sampleRate: 16_000, chunkDurationMs: 64 };
const folder = mkdtempSync(path.join(tmpdir(), 'orvo-tone-'));
const tone = path.join(folder, 'tone.wav');

let sound: SoundServer;
beforeAll(async () => {
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=duration=1', tone]);
  sound = await startSoundServer();
});
afterAll(async () => {
  // The changed PATH leads into the folder that is removed below.
  vi.unstubAllEnvs();
  await sound.stop();
  rmSync(folder, { recursive: true });
});

const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 10_000, interval: 20 });

/** Counts what a recorder hears. */
async function listen(recorder: AudioRecorder) {
  const heard = { milliseconds: 0, loudMs: 0, since: 0, errors: [] as string[] };
  recorder.on('data', ({ data }) => {
    // A chunk may be a view into a larger buffer, so its offset counts. Four bytes make one
    // sample.
    const samples = new Float32Array(data.buffer, data.byteOffset, data.length / 4);
    // Set once, to the moment at which the first sample was heard: a chunk of 1024 samples at 16
    // per millisecond began 64 ms before it came.
    heard.since ||= performance.now() - samples.length / 16;
    heard.milliseconds += samples.length / 16;
    // Even a loud tone passes through zero, so one second of it counts for somewhat less than
    // 1000. The tests therefore ask for 700.
    heard.loudMs += samples.filter((sample) => Math.abs(sample) > 0.01).length / 16;
  });
  recorder.on('error', ({ message }) => heard.errors.push(message));
  await recorder.start();
  await soon(() => expect(heard.milliseconds).toBeGreaterThan(0));
  // The listener goes on counting in this same object after the return.
  return heard;
}

test('a microphone is heard without a gap until it is gone, and no other takes its place', async () => {
  const desk = await sound.addMicrophone('desk', '책상 마이크');
  await sound.addMicrophone('other');
  expect((await audio.listAudioDevices()).filter(({ isInput }) => isInput)).toMatchObject([
    { id: 'desk', name: '책상 마이크', isDefault: true },
    { id: 'other', isDefault: false },
  ]);

  const recorder = audio.createMicrophoneRecorder({ ...format, stereo: false, gain: 1, deviceId: 'desk' });
  const heard = await listen(recorder);
  await desk.play(tone);
  await soon(() => expect(heard.loudMs).toBeGreaterThan(700));
  // What the sound server loses is replaced by silence.
  await sound.hang(1000);
  await new Promise((resolve) => setTimeout(resolve, 500));
  // Clock time since the first sample, less the time heard. Had the second of hanging been
  // dropped, this would be near 1000; too much silence would make it negative.
  const lateMs = performance.now() - heard.since - heard.milliseconds;
  expect(Math.abs(lateMs)).toBeLessThan(200);

  await desk.unplug();
  await soon(() => expect(heard.errors).toEqual([expect.stringContaining('stopped unexpectedly')]));
  expect(await audio.getDefaultInputDevice()).toBe('other');
  // Also where the desktop takes what an output plays for the default.
  await sound.pactl('set-default-source', 'speakers.monitor');
  await soon(async () => expect(await sound.pactl('get-default-source')).toBe('speakers.monitor'));
  expect(await audio.getDefaultInputDevice()).toBe('other');
});

test('the computer’s sound is heard wherever it is played', async () => {
  const recorder = audio.createSystemAudioRecorder({ ...format, mute: false });
  const heard = await listen(recorder);
  await sound.speakers.play(tone);
  await soon(() => expect(heard.loudMs).toBeGreaterThan(700));

  const headphones = await sound.addOutput('headphones');
  await headphones.makeDefault();
  await new Promise((resolve) => setTimeout(resolve, 500));
  await headphones.play(tone);
  // The limits add up over the tones. One tone gives at most about 1000, so 1500 needs the second,
  // and 2300 below needs the third.
  await soon(() => expect(heard.loudMs).toBeGreaterThan(1500));

  await headphones.unplug();
  await new Promise((resolve) => setTimeout(resolve, 500));
  await sound.speakers.play(tone);
  await soon(() => expect(heard.loudMs).toBeGreaterThan(2300));

  // The sound server fails, and is back only after some seconds: they are silent, and everything keeps its place.
  await sound.kill();
  await new Promise((resolve) => setTimeout(resolve, 4000));
  // Without silence in place of the lost sound, this would be near 4000.
  expect(performance.now() - heard.since - heard.milliseconds).toBeLessThan(500);
  await sound.start();
  await sound.speakers.makeDefault();
  await soon(async () => {
    // Taken anew at each attempt, so that pieces of several tones can't add up to one that was
    // heard.
    const before = heard.loudMs;
    await sound.speakers.play(tone);
    expect(heard.loudMs - before).toBeGreaterThan(700);
  });
  // On a busy machine what was heard last may still be on its way.
  await soon(() => expect(Math.abs(performance.now() - heard.since - heard.milliseconds)).toBeLessThan(300));
  expect(heard.errors).toEqual([]);
  await recorder.stop();
});

/** As a busy machine does: who records is asked, and the answer comes when it is no longer so. */
function answerFirstQuestionLate(): void {
  // Looked up before PATH changes; afterwards the script would find and call itself.
  const real = execFileSync('which', ['pactl'], { encoding: 'utf8' }).trim();
  // `mkdir` succeeds only once, so just the first question about recordings is held up. Its answer
  // is taken at once and handed over 1.5 seconds later; all other calls go straight through.
  const script = `#!/bin/sh
    if [ "$2" = source-outputs ] && mkdir ${folder}/asked 2>/dev/null; then
      answer=$(${real} "$@"); sleep 1.5; echo "$answer"; touch ${folder}/answered
    else exec ${real} "$@"; fi`;
  writeFileSync(path.join(folder, 'pactl'), script, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
}

test('other programs at a microphone are told, Orvo itself and those that hear an output are not', async () => {
  await sound.addMicrophone('call');
  answerFirstQuestionLate();
  const changes: [boolean, MicrophoneUser[]][] = [];
  const monitor = audio.createMicrophoneActivityMonitor({ scope: 'all' });
  monitor.on('change', (...change) => changes.push(change));
  monitor.start();

  const recorder = audio.createMicrophoneRecorder({ ...format, stereo: false, gain: 1 });
  await listen(recorder);
  const mixer = spawn('parec', ['--device=speakers.monitor'], { stdio: 'ignore' });
  const ownWindow = spawn('parec', ['--device=call', '--property=orvo.window=yes'], { stdio: 'ignore' });
  const properties = [
    '--property=application.process.binary=firefox-bin',
    '--property=application.id=org.browser',
  ];
  const call = spawn('parec', ['--device=call', ...properties], { stdio: 'ignore' });
  // The monitor starts out from an empty list, so finding nobody tells nothing. The first change
  // is the call.
  await soon(() => expect(changes).toHaveLength(1));
  // The answer of before the call is here by now.
  await soon(() => expect(existsSync(path.join(folder, 'answered'))).toBe(true));
  // Time for the monitor to read the late answer. Told after the call, that empty list would show
  // up as a second change.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(changes).toHaveLength(1);
  call.kill();
  // The mixer, the own window and the recorder still run here, so an empty list also proves that
  // none of them counts.
  await soon(() => expect(changes).toHaveLength(2));
  expect(changes).toEqual([
    [true, [{ name: 'firefox', bundleId: 'org.browser' }]],
    [false, []],
  ]);
  mixer.kill();
  ownWindow.kill();
  monitor.stop();
  await recorder.stop();
});

// Stands last, because the server is not started again.
test('without a sound server nothing is listed, and nothing starts', async () => {
  await sound.kill();
  await expect(audio.listAudioDevices()).rejects.toThrow('The sound server does not answer');
  // With a device named, `start` skips the search for the default, so the refusal comes from the
  // stream itself.
  const named = { ...format, stereo: false, gain: 1, deviceId: 'desk' } as const;
  await expect(audio.createMicrophoneRecorder(named).start()).rejects.toThrow('Connection refused');
  await expect(audio.createSystemAudioRecorder({ ...format, mute: false }).start()).rejects.toThrow();
});
