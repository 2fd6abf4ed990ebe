/*
 * Runs an `InputListing` against a sound server started for the test and counts how often it asks
 * the audio system for devices. Repeated listings must leave that count alone, yet unplugging and
 * plugging in the microphone must still show up in the names.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, it, vi } from 'vitest';
import { createAudioSystem } from '#platform/audio/linux/adapter.ts';
import { startSoundServer } from '#tests/services/sound-server.ts';
import { InputListing } from './input-listing.ts';

it('asks the sound server again only when a device came or went', async () => {
  const sound = await startSoundServer();
  const microphone = await sound.addMicrophone('desk-mic', 'Desk microphone');
  const audio = createAudioSystem();
  const look = vi.spyOn(audio, 'listAudioDevices');
  const inputs = new InputListing(audio);
  const names = async () => (await inputs.list()).devices.map(({ name }) => name);
  try {
    expect(await names()).toEqual(['Desk microphone']);
    await sleep(3100);
    await names();
    // Counted only after the earlier listings, so that what those asked doesn't matter: the next
    // five must add nothing.
    const before = look.mock.calls.length;
    for (let again = 0; again < 5; again++) expect(await names()).toEqual(['Desk microphone']);
    expect(look.mock.calls.length).toBe(before);

    await microphone.unplug();
    // The change may take a while to arrive, so the listing is repeated until it shows, for ten
    // seconds at most.
    await vi.waitFor(async () => expect(await names()).toEqual([]), { timeout: 10_000 });
    await microphone.plugIn();
    await vi.waitFor(async () => expect(await names()).toEqual(['Desk microphone']), { timeout: 10_000 });
  } finally {
    await sound.stop();
  }
});
