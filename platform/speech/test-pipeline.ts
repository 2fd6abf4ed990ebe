import { onTestFinished } from 'vitest';
import { type Lecture, OWN_SPEECH_MODELS, readLecture } from '#tests/lecture.ts';
import { HelperPipeline } from './pipeline.ts';
import type { NativePipelineConfig, SpeechSession } from './speech.ts';

const SECONDS = 32.2;
const { samples, turns, sentences } = readLecture();

/** The first half minute: two speakers, six turns. */
export const lecture: Lecture = {
  samples: samples.slice(0, SECONDS * 16_000),
  turns: turns.filter(({ to }) => to < SECONDS),
  sentences: sentences.filter(({ end }) => end < SECONDS),
};

/** With the models that the program brings; closed at the end of the test. */
export async function openPipeline(change: Partial<NativePipelineConfig> = {}): Promise<HelperPipeline> {
  const pipeline = await HelperPipeline.load({ ...OWN_SPEECH_MODELS, ...change });
  onTestFinished(() => pipeline.close());
  return pipeline;
}

/** A second at a time, as a recording does. */
export async function push(session: SpeechSession, sound: Float32Array): Promise<void> {
  for (let place = 0; place < sound.length; place += 16_000) {
    await session.push(sound.slice(place, place + 16_000));
  }
}
