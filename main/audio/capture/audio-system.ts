import type { AudioSystem } from '#platform/audio/audio.ts';

let audioSystem: AudioSystem | undefined;

/** Called once while the program starts, before anything can record. */
export function connectAudioSystem(system: AudioSystem): void {
  audioSystem = system;
}

export function getAudioSystem(): AudioSystem {
  if (!audioSystem) throw new Error('The audio system is not connected yet');
  return audioSystem;
}
