/*
 * Turns the sound server's lists of sources and sinks into the app's device descriptions. The
 * default microphone is read from that same list, so both functions agree on which one it is, and
 * a failed question rejects both.
 */
import type { AudioDeviceInfo } from '#shared/recording/microphone.ts';
import { defaultDevices, isMonitor, listSoundObjects, type SoundObject } from './pactl.ts';

export async function listAudioDevices(): Promise<AudioDeviceInfo[]> {
  const [sources, sinks, defaults] = await Promise.all([
    listSoundObjects('sources'),
    listSoundObjects('sinks'),
    defaultDevices(),
  ]);
  const microphones = sources.filter((source) => !isMonitor(source));
  const names = microphones.map(({ fields }) => fields.Name);
  // The server may name the monitor of an output, which hears no voice.
  const defaultSource = names.find((name) => name === defaults.source) ?? names[0];
  return [
    ...microphones.map((source) => describe(source, true, defaultSource)),
    ...sinks.map((sink) => describe(sink, false, defaults.sink)),
  ];
}

/** Null without a microphone. */
export async function getDefaultInputDevice(): Promise<string | null> {
  const devices = await listAudioDevices();
  // Outputs have a default of their own in this list, so `isDefault` alone would not do.
  return devices.find(({ isInput, isDefault }) => isInput && isDefault)?.id ?? null;
}

function describe(device: SoundObject, isInput: boolean, defaultName: string | undefined): AudioDeviceInfo {
  const { fields, properties } = device;
  const id = fields.Name ?? '';
  // "s16le 2ch 48000Hz"
  const [, channels, rate] = /(\d+)ch (\d+)Hz/.exec(fields['Sample Specification'] ?? '') ?? [];
  // The example above gives 2 channels and a rate of 48000; a specification that doesn't match
  // gives 0 for both.
  return {
    id,
    name: fields.Description ?? id,
    isInput,
    isOutput: !isInput,
    isDefault: id === defaultName,
    sampleRate: Number(rate ?? 0),
    channelCount: Number(channels ?? 0),
    manufacturer: properties['device.vendor.name'] ?? '',
  };
}
