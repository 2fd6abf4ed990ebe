/*
 * Checks when the kept list of microphones may be reused and when the audio system must be asked
 * again. The first test counts real looks against a running sound server while a device and then
 * the server itself go and return; the second fakes the clock and a single failed look.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, it, vi } from 'vitest';
import { createAudioSystem } from '#platform/audio/linux/adapter.ts';
import { startSoundServer } from '#tests/services/sound-server.ts';
import { InputListing } from './input-listing.ts';
import { createTestAudioSystem } from './test-audio-system.ts';

it('asks the sound server again only when a device came or went', async () => {
  const sound = await startSoundServer();
  const microphone = await sound.addMicrophone('desk-mic', 'Desk microphone');
  const audio = createAudioSystem();
  const look = vi.spyOn(audio, 'listAudioDevices');
  const inputs = new InputListing(audio);
  const names = async () => (await inputs.list()).devices.map(({ name }) => name);
  try {
    expect(await names()).toEqual(['Desk microphone']);
    // An answer is kept only after more than 3000 ms of watching, so the next call makes the look
    // that the five repeats must reuse.
    await sleep(3100);
    await names();
    const before = look.mock.calls.length;
    for (let again = 0; again < 5; again++) expect(await names()).toEqual(['Desk microphone']);
    expect(look.mock.calls.length).toBe(before);

    await microphone.unplug();
    await vi.waitFor(async () => expect(await names()).toEqual([]));
    await microphone.plugIn();
    await vi.waitFor(async () => expect(await names()).toEqual(['Desk microphone']));

    await sound.kill();
    await vi.waitFor(async () => expect(await names()).toEqual([]));
    // The news of its end may come later than the end.
    await sleep(1000);
    // Late news of the server's end may have dropped the kept answer; this call makes the look
    // that the count below includes.
    await names();
    // Nobody to ask for as long as none is there.
    const without = look.mock.calls.length;
    await sleep(2000);
    await names();
    expect(look.mock.calls.length).toBe(without);
    await sound.start();
    await vi.waitFor(async () => expect(await names()).toEqual(['Desk microphone']));
  } finally {
    await sound.stop();
  }
});

it('looks again after a sound server that gave no answer, which announces nothing when it does so again', async () => {
  vi.useFakeTimers();
  try {
    const { system } = createTestAudioSystem();
    const inputs = new InputListing(system);
    await inputs.list();
    // Past the 3000 ms after which answers are kept, but short of the 15 000 ms after which
    // watching ends.
    vi.advanceTimersByTime(5000);
    vi.spyOn(system, 'listAudioDevices').mockRejectedValueOnce(new Error('It hangs'));
    // The promise is kept before its look fails. The failure must drop it again, or the second
    // call would get the same empty list.
    expect((await inputs.list()).devices).toEqual([]);
    expect((await inputs.list()).devices).toHaveLength(2);
  } finally {
    vi.useRealTimers();
  }
});
