/*
 * Drives the microphone service on a faked clock with a test audio system, whose devices can be
 * renamed, removed or broken at will. Listeners gather the warnings and add up the length of the
 * stream, which the tests compare with the time that passed. Time and sound move together through
 * one helper, because a start completes only when sound arrives.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { CodedError } from '#shared/coded-error.ts';
import { MAX_SILENCE_BURST_SAMPLES } from './capture-constants.ts';
import { MicCaptureService } from './mic-capture.ts';
import { createTestAudioSystem, type TestAudioSystem } from './test-audio-system.ts';

const CHUNK_MS = 50;

let audio: TestAudioSystem;
let capture: MicCaptureService;
let warnings: string[];
/** Milliseconds of the stream so far, and the longest of its chunks. */
let streamMs: number;
let longestMs: number;

beforeEach(() => {
  vi.useFakeTimers();
  audio = createTestAudioSystem();
  capture = new MicCaptureService(audio.system);
  warnings = [];
  streamMs = longestMs = 0;
  capture.on('warning', ({ code }) => warnings.push(code));
  capture.on('data', ({ length }) => {
    const milliseconds = (length * 1000) / SAMPLE_RATE;
    streamMs += milliseconds;
    longestMs = Math.max(longestMs, milliseconds);
  });
});
afterEach(async () => {
  // Before the real timers return, because the service set its intervals on the faked clock.
  await capture.stop();
  vi.useRealTimers();
});

/** Lets time pass while the microphone, if it is there, hears something. */
async function listen(milliseconds: number, loudness = 0.5): Promise<void> {
  // The microphone is looked up at each step, so after a reconnection the new recorder is the one
  // that speaks.
  for (let passed = 0; passed < milliseconds; passed += CHUNK_MS) {
    await vi.advanceTimersByTimeAsync(CHUNK_MS);
    audio.microphone?.say(CHUNK_MS, loudness);
  }
}

/**
 * Awaiting the start at once would hang, as nothing would move the clock or speak. The empty catch
 * keeps an early failure from counting as unhandled; the later await still throws it. The reset
 * leaves the start's own sound out of the sums.
 */
async function start(deviceId?: string): Promise<void> {
  const started = capture.start(deviceId);
  started.catch(() => {});
  await listen(CHUNK_MS);
  await started;
  streamMs = 0;
}

test.each([
  { asked: 'headset', uses: 'headset', warned: [] },
  { asked: 'default', uses: 'desk', warned: [] },
  { asked: 'gone', uses: 'desk', warned: ['mic-fallback'] },
  { asked: 'headset', broken: ['headset'], uses: 'desk', warned: ['mic-fallback'] },
])('asked for $asked, it records $uses', async ({ asked, broken = [], uses, warned }) => {
  for (const id of broken) audio.broken.add(id);
  const started = capture.start(asked);
  // Leaves room for one failed attempt and the 200 ms before the next, which uses the default
  // microphone.
  await listen(500);
  await started;
  expect(audio.microphone?.deviceId).toBe(uses);
  expect(warnings).toEqual(warned);
});

test('without any microphone the start fails, and a later one works', async () => {
  const microphones = audio.microphones;
  audio.microphones = {};
  const failing = expect(capture.start()).rejects.toThrow('No such entity');
  await listen(1000);
  await failing;
  expect(capture.isCapturing()).toBe(false);
  audio.microphones = microphones;
  await start();
  expect(capture.isCapturing()).toBe(true);
});

test('a stop during the start ends the microphone, and the next start works at once', async () => {
  const first = expect(capture.start()).rejects.toThrow('stopped while it started');
  // Nothing speaks here, so the start is still waiting for its first sound when the stop rejects
  // it.
  await vi.advanceTimersByTimeAsync(100);
  const recorder = audio.microphone;
  await capture.stop();
  await first;
  expect(recorder?.listenerCount('data')).toBe(0);
  await start('headset');
  expect(capture.isCapturing()).toBe(true);
});

// A told loss is acted on at once, an unlisted device after 1500 ms of quiet, and a listed one
// only after 10 000 ms.
test.each([
  ['unplugged, told by the sound server', { told: true, listed: false }],
  ['unplugged, without a word', { told: false, listed: false }],
  ['hanging', { told: false, listed: true }],
])('a microphone that is gone leaves silence until it is back: %s', async (_how, { told, listed }) => {
  await start('headset');
  await listen(3000);
  const lost = audio.microphone;
  const { headset = '', ...others } = audio.microphones;
  if (!listed) audio.microphones = others;
  audio.broken.add('headset');
  audio.microphone = undefined;
  if (told) lost?.emit('error', new CodedError('sound_device_gone'));

  // A device that is still there may recover by itself.
  await listen(9000);
  expect(capture.getDisconnection() === null).toBe(listed);
  await listen(20_000);
  expect(capture.getDisconnection()?.deviceName).toBe('Headset');
  // 3000 + 9000 + 20 000 = 32 000 ms have passed; the silence may trail that by a little.
  expect(streamMs).toBeGreaterThan(31_500);

  // It may be back at another place.
  audio.broken.clear();
  // Under the new id the device is found by its name, which works only because no other input
  // bears it.
  audio.microphones = { ...others, [listed ? 'headset' : 'headset-2']: headset };
  await listen(3000);
  expect(capture.getDisconnection()).toBeNull();
  expect(warnings).toEqual(['mic-disconnected', 'mic-reconnected']);
  expect(Math.abs(streamMs - 35_000)).toBeLessThan(150);
  // A hanging device is given up after some 10 s, and that whole gap may arrive as one chunk,
  // which a reader's buffer must hold.
  expect((longestMs * SAMPLE_RATE) / 1000).toBeLessThanOrEqual(MAX_SILENCE_BURST_SAMPLES);
});

test('only the user brings in another microphone', async () => {
  await start('headset');
  expect(await capture.useDevice('desk')).toBe(false);
  // Two of the same name: nobody can tell which of them was lost.
  audio.microphones = { desk: 'Desk microphone', left: 'Headset', right: 'Headset' };
  audio.microphone?.emit('error', new CodedError('sound_device_gone'));
  await listen(5000);
  expect(capture.getDisconnection()).not.toBeNull();

  // The unlisted pick starts nothing, but its answer tells whether sound flows by then, so it
  // depends on how far the other pick has come.
  const picks = [capture.useDevice('nowhere'), capture.useDevice('right')];
  await listen(1000);
  expect(await Promise.all(picks)).toEqual([expect.any(Boolean), true]);
  expect(audio.microphone?.deviceId).toBe('right');
});

test('the machine’s sleep is no part of the recording', async () => {
  await start('headset');
  // The clock goes on; the timers find out when the machine wakes.
  let slept = 0;
  const awake = performance.now.bind(performance);
  vi.spyOn(performance, 'now').mockImplementation(() => awake() + slept);
  // A stall check that finds more than 5000 ms since the last one counts the quiet from now, so
  // these 60 s are not taken for a dead microphone.
  slept += 60_000;
  await listen(2000);
  expect(warnings).toEqual([]);

  audio.microphones = {};
  audio.microphone?.emit('error', new CodedError('sound_device_gone'));
  await listen(1000);
  slept += 60_000;
  await listen(1000);
  // 2000 + 1000 + 1000 ms of listening; the two sleeps of 60 s add nothing.
  expect(Math.abs(streamMs - 4000)).toBeLessThan(250);
});

test('a microphone that hears nothing is told once, until it hears something', async () => {
  await start();
  await listen(40_000, 0.0005);
  expect(warnings).toEqual(['mic-silent']);
  await listen(CHUNK_MS, 0.001);
  // Sound came about 40 s in. The check at 55 s finds just under 15 s of quiet, so only the one at
  // 60 s warns, which 20 s of listening would barely reach.
  await listen(21_000, 0);
  expect(warnings).toEqual(['mic-silent', 'mic-silent']);
});
