/*
 * Checks how microphone and computer sound are mixed, with a made-up audio system and a fake
 * clock, so that seconds of sound pass at once. Before each test a new mixer is made, and what it
 * emits gathers in `chunks` and `events`, which the tests empty to measure from a chosen moment.
 * `pass` moves the clock and feeds both sources, and `stretches` turns the chunks into loudness
 * and duration. The first test needs none of this and tries the ring buffer alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { MUTED_MIC_DEVICE_ID } from '#shared/recording/microphone.ts';
import { type AudioMixerConfig, AudioMixerService } from './audio-mixer.ts';
import { CHUNK_SIZE } from './capture-constants.ts';
import { CircularAudioBuffer } from './circular-audio-buffer.ts';
import { MicCaptureService } from './mic-capture.ts';
import { createTestAudioSystem, type TestAudioSystem } from './test-audio-system.ts';

const STEP_MS = 32;

let audio: TestAudioSystem;
let mixer: AudioMixerService;
let chunks: AudioChunk[];
let events: string[];

beforeEach(() => {
  vi.useFakeTimers();
  audio = createTestAudioSystem();
  mixer = new AudioMixerService(audio.system, new MicCaptureService(audio.system));
  chunks = [];
  events = [];
  mixer.on('audioChunk', (chunk) => chunks.push(chunk));
  mixer.on('warning', ({ code }) => events.push(code));
  mixer.on('error', ({ message }) => events.push(message));
  mixer.on('systemAudioStateChange', (isOn) => events.push(isOn ? 'on' : 'off'));
});
// Stops the mixer while the clock is still fake, so that timers it set there are also cleared
// there.
afterEach(async () => {
  await mixer.stop();
  vi.useRealTimers();
});

/**
 * Goes in whole steps: 320 ms are ten, while 500 ms become sixteen, or 512 ms. A loudness of 0
 * delivers no samples at all, as if the source hung, which differs from delivering silence.
 */
async function pass(milliseconds: number, { microphone = 0.25, computer = 0.5 } = {}): Promise<void> {
  for (let passed = 0; passed < milliseconds; passed += STEP_MS) {
    await vi.advanceTimersByTimeAsync(STEP_MS);
    if (computer) audio.computer?.say(STEP_MS, computer);
    if (microphone) audio.microphone?.say(STEP_MS, microphone);
  }
}

async function start(config: AudioMixerConfig): Promise<void> {
  // Awaited only after time has passed: the start waits for the computer's sound, which comes from
  // `pass`.
  const started = mixer.start(config);
  await pass(500);
  await started;
}

function loseComputer(): void {
  audio.computer?.emit('error', new Error('lost'));
  audio.computer = undefined;
}

/** How loud the sound was, each stretch as [loudness, milliseconds]. */
function stretches(): [number, number][] {
  const found: [number, number][] = [];
  for (const loudness of chunks.flatMap((chunk) => [...chunk])) {
    const last = found.at(-1);
    // Compares exactly, which works because loudnesses such as 0.25 and 0.5, and their sums, have
    // exact binary forms. `last` is the pair inside `found`, so adding to it lengthens that
    // stretch in place.
    if (last?.[0] === loudness) last[1] += 1000 / SAMPLE_RATE;
    else found.push([loudness, 1000 / SAMPLE_RATE]);
  }
  return found.map(([loudness, milliseconds]) => [loudness, Math.round(milliseconds)]);
}

test('a full ring keeps the newest samples and gives the oldest of them first', () => {
  const ring = new CircularAudioBuffer(4);
  ring.write(Float32Array.of(1, 2, 3, 4, 5, 6));
  // Of six samples the last four stay, 3 to 6. Asking for five gives nothing and uses nothing up:
  // the next read still begins at 3.
  expect(ring.read(5)).toBeUndefined();
  expect(ring.read(3)).toEqual(Float32Array.of(3, 4, 5));
  ring.write(Float32Array.of(7, 8));
  expect(ring.read(3)).toEqual(Float32Array.of(6, 7, 8));
  expect(ring.getAvailable()).toBe(0);
});

test('both sources add up, and never beyond full scale', async () => {
  await start({ includeSystemAudio: true });
  chunks = [];
  await pass(320);
  await pass(320, { microphone: 0.75, computer: 0.75 });
  expect(chunks.every(({ length }) => length === CHUNK_SIZE)).toBe(true);
  // 0.25 + 0.5 gives 0.75, while 0.75 + 0.75 would be 1.5 and is held at 1.
  expect(stretches()).toEqual([
    [0.75, 320],
    [1, 320],
  ]);
});

test('the computer’s sound keeps its place beside a microphone that began earlier, hangs or is ahead', async () => {
  const started = mixer.start({ includeSystemAudio: true });
  // The microphone speaks for a second before the computer's sound begins.
  await pass(960, { computer: 0 });
  await pass(320);
  await started;
  expect(stretches()).toEqual([
    [0.25, 960],
    [0.75, 320],
  ]);

  // What the computer plays while the microphone hangs goes with the silence that stands in for the microphone.
  chunks = [];
  await pass(3200, { microphone: 0 });
  // The whole backlog arrives in one go and is laid over the computer's 0.5 from the same time,
  // hence 0.625. No stretch of 0.5 alone is expected, so nothing may come out during the hang.
  audio.microphone?.say(3200, 0.125);
  await pass(320);
  expect(stretches()).toEqual([
    [0.625, 3200],
    [0.75, 320],
  ]);

  // Late sound isn't lost, and catches up in its next pause.
  await pass(960, { computer: 0 });
  audio.computer?.say(960);
  await pass(320);
  await pass(1600, { computer: 0.0001 });
  chunks = [];
  await pass(320);
  const quietMs = stretches()
    .filter(([loudness]) => loudness < 0.75)
    .reduce((sum, [, milliseconds]) => sum + milliseconds, 0);
  // Quiet sound here is delay not yet made up. Still 960 ms behind, all 320 ms would be quiet.
  expect(quietMs).toBeLessThan(110);
});

test('without the computer’s sound the microphone goes on; muted, nothing is left to record', async () => {
  await start({ includeSystemAudio: true });
  loseComputer();
  chunks = [];
  await pass(640);
  expect(stretches()).toEqual([[0.25, 640]]);
  await mixer.stop();
  expect(events).toEqual(['on', 'off', 'system-audio-lost']);

  events = [];
  // Removes the microphone of the first half, so that the check below can show that a muted start
  // opens none.
  audio.microphone = undefined;
  await start({ includeSystemAudio: true, selectedDeviceId: MUTED_MIC_DEVICE_ID });
  chunks = [];
  await pass(320);
  expect(stretches()).toEqual([[0.5, 320]]);
  expect(audio.microphone).toBeUndefined();
  loseComputer();
  // With the microphone muted no source is left, so the loss comes as an error with its own
  // message, where before it was a warning.
  expect(events).toEqual(['on', 'off', 'lost']);
  await mixer.stop();

  events = [];
  await start({ includeSystemAudio: false, selectedDeviceId: MUTED_MIC_DEVICE_ID });
  expect(events).toEqual(['mic-silent']);
});

test('a computer’s sound that never begins fails the start, and nothing stays on', async () => {
  // The expectation is attached before time passes; otherwise the start would reject in the middle
  // of `pass` with nobody handling it.
  const failed = expect(mixer.start({ includeSystemAudio: true })).rejects.toThrow(
    'Timed out waiting for system audio data after 1500ms',
  );
  await pass(5000, { computer: 0 });
  await failed;
  expect(mixer.isCapturing()).toBe(false);
  // Also shows that the microphone had been opened: without one the count would be undefined, not
  // 0.
  expect(audio.microphone?.listenerCount('data')).toBe(0);
});
