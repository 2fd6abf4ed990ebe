/**
 * Everything that a native speech library does for Orvo happens in this process: a fault of it ends nothing else.
 * The core (platform/speech) starts it, tells it what to do, and starts it anew when it dies.
 */

import module from 'node:module';
import type { FromHelper, HelperRequests, RequestName, ToHelper } from '#platform/speech/messages.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { failureDetails } from '#shared/coded-error.ts';
import { LiveVoice } from './live-voice.ts';
import { loadModels, type Models } from './models.ts';
import { Session } from './session.ts';

/** A larger model has to write down this much speech within this time, or it would fall behind somebody who speaks. */
const TEST_SECONDS = 4;
const TEST_LIMIT_MS = 2_000;

const send = (message: FromHelper) => {
  process.send?.(message, undefined, undefined, () => {});
};

let models: Models | null = null;
let session: Session | null = null;
let voice: LiveVoice | null = null;

const handlers: {
  [N in RequestName]: (
    argument: HelperRequests[N]['argument'],
  ) => HelperRequests[N]['result'] | Promise<HelperRequests[N]['result']>;
} = {
  async load(config) {
    models = await loadModels(config, (waitingSince) => send({ event: 'network', waitingSince }));
    const { whisper, cloud } = models;
    // Helpers without a cloud have no use for it.
    if (cloud) {
      const network = await import('#platform/network/system-network.ts');
      await network.joinSystemNetwork();
    }
    return { isTooSlow: config.quickWhisperModelPath !== undefined && !(await canFollow(whisper)) };
  },
  startSession(start) {
    if (!models) throw new Error('No speech model is loaded');
    session?.stop();
    models.whisper?.forgetAccepted();
    session = new Session(models, start, send);
  },
  push: (samples) => running().push(samples),
  finalize: () => running().finalize(),
  endSession() {
    session?.stop();
    session = null;
  },
  openVoice(model) {
    voice = new LiveVoice(model, (isSpeech) => send({ event: 'voice', isSpeech }));
  },
  ping() {},
};

function running(): Session {
  if (!session) throw new Error('No speech session runs');
  return session;
}

async function canFollow(whisper: Models['whisper']): Promise<boolean> {
  if (!whisper) return true;
  // A hum will do: how long a stretch takes depends on its length.
  const hum = Float32Array.from(
    { length: TEST_SECONDS * SAMPLE_RATE },
    (_, index) => 0.1 * Math.sin(index / 20) * Math.sin(index / 1500),
  );
  const started = performance.now();
  await whisper.tryOut(hum);
  return performance.now() - started < TEST_LIMIT_MS;
}

process.on('message', async (message: ToHelper) => {
  if ('request' in message) {
    const { request, id, argument } = message;
    try {
      const handle = handlers[request] as (argument: unknown) => unknown;
      send({ answer: id, result: await handle(argument) });
    } catch (error) {
      send({ answer: id, ...failureDetails(error) });
    }
    return;
  }
  if (message.tell === 'voice') voice?.hear(message.value);
  else if (message.tell === 'cancel') session?.stop();
  else if (message.tell === 'language') {
    models?.whisper?.setLanguage(message.value);
    if (models?.cloud) models.cloud.language = message.value || undefined;
  } else if (models?.cloud) {
    if (message.tell === 'token') models.cloud.authToken = message.value;
    else models.cloud.waitsForNetwork = message.value;
  }
});

// The core is gone.
process.on('disconnect', () => process.exit());

// What is compiled is kept at the end, but a helper is killed.
module.flushCompileCache();
