/*
 * Runs the real PipelineService and helper pipeline against a local test cloud that can be told to
 * drop, cut, stall or refuse requests. Before each test a new cloud, library, settings and
 * signed-in account are set up; a test then loads a pipeline, pushes pieces of a recorded lecture
 * and finalizes. What the cloud has heard is compared with the segments that come back. The last
 * two tests need no speech and ask the token and availability functions directly.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { currentAccount } from '#main/accounts/current-account.ts';
import { type AuthService, setAccountAuthServices } from '#main/accounts/sign-in/auth-service.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { SERVICES_NAMESPACE } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { HelperPipeline } from '#platform/speech/pipeline.ts';
import type { AudioChunk } from '#shared/audio-chunk.ts';
import { defaultTranscriptionSettings } from '#shared/recording/transcription-settings.ts';
import { OWN_SPEECH_MODELS, readLecture } from '#tests/lecture.ts';
import { apiRefusal, type Cloud, hotelLoginPage, startCloud } from '#tests/services/cloud.ts';
import {
  isSonioxAvailable,
  resolveRequestedTranscription,
  resolveServerType,
  resolveTranscriptionApi,
  resolveTranscriptionApiAuthToken,
} from '../transcription-mode.ts';
import { buildDarwinBackend } from './pipeline-backend.ts';
import type { PipelineLoadConfig } from './pipeline-load.ts';
import { PipelineService } from './pipeline-service.ts';

let lecture: AudioChunk;
let library: TestLibrary;
let cloud: Cloud;
let auth: AuthService;
let service: PipelineService;

// Read once for all tests, which only take slices of it.
beforeAll(() => {
  lecture = readLecture().samples;
});

beforeEach(async () => {
  cloud = await startCloud();
  library = createTestLibrary();
  const folder = library.path('../user');
  // The test's own folder serves as the home folder; the subscription login is written there
  // later.
  vi.stubEnv('HOME', folder);
  settingsStorage.open(folder, createSecrets(folder));
  settingsStorage.registerNamespace(SERVICES_NAMESPACE);
  // Needs the started cloud, whose settings lead the services to it.
  settingsStorage.setAll('services', cloud.settings);
  settingsStorage.registerNamespace({
    name: 'settings',
    defaults: {
      transcription: { ...defaultTranscriptionSettings('linux'), useTranscriptionApi: true },
      cloudTranscriptionEnabled: true,
      codex: { enabled: false },
    },
  } as never);
  auth = signInForTest(cloud, folder);
  service = new PipelineService({
    resolveServerType,
    resolveRequestedTranscription,
    currentAccount,
    resolveTranscriptionApi,
    buildConfig: async ({ transcriptionOnly, prompt }, language) => ({
      ...OWN_SPEECH_MODELS,
      whisperModelPath: undefined,
      transcriptionOnly,
      prompt,
      language,
    }),
    // The target that the service has resolved goes into the backend, and so decides where the
    // speech is sent.
    async load(config, _request, target, signal) {
      const backend = buildDarwinBackend({
        modelDir: '',
        whisperEncoderPath: '',
        serverType: 'metal',
        target,
      });
      return { pipeline: await HelperPipeline.load({ ...config, backend }, signal), backend: backend.type };
    },
    openSession: (pipeline) => pipeline.createSession(),
    reportExclamationOnlyOutput: () => false,
  });
});

afterEach(async () => {
  // The pipeline is closed first, while the cloud and the folder that it may still use exist.
  await service.closePipeline();
  setAccountAuthServices(null);
  vi.unstubAllEnvs();
  library.remove();
  await cloud.stop();
});

/**
 * Loads and opens a session for the owner "me", the id under which the tests also push and
 * finalize. The given config is spread last and so overrides the defaults.
 */
async function begin(config: Partial<PipelineLoadConfig> = {}): Promise<void> {
  await service.loadPipeline({ ownerId: 'me', transcriptionOnly: true, language: 'en', ...config });
  service.createSession('me', { waitForNetwork: true });
}

/**
 * Pushes the lecture between two moments, in seconds, at 16,000 samples a second and in pieces of
 * 512. The last piece is cut to the end: 0 to 1.5 s is 24,000 samples, hence 46 full pieces and
 * one of 448. Calls with adjoining ranges therefore neither repeat nor lose a sample.
 */
function say(from: number, to: number): void {
  for (let place = from * 16_000; place < to * 16_000; place += 512) {
    service.pushAudio(lecture.slice(place, Math.min(to * 16_000, place + 512)), 'me');
  }
}

const heard = () => cloud.transcription.heard;

test('the account’s cloud writes everything down, whatever happens on the way and to the token', async () => {
  await begin({ prompt: 'stomata', transcriptionOnly: false });
  // The network goes, a hotel wants to see its guests, and an answer ends in the middle.
  cloud.disturb('/ai/transcribe', 'drop');
  cloud.disturb('/ai/transcribe', hotelLoginPage(200));
  cloud.disturb('/ai/transcribe', 'cut');
  say(0, 9);
  // The trouble must have been felt, and speech must have come through again, before the token is
  // made to expire; otherwise the two cases would blur into one.
  await vi.waitFor(() => expect(service.getPipelineMetrics().networkWaitMs).toBeGreaterThan(0));
  await vi.waitFor(() => expect(heard().length).toBeGreaterThan(2));
  // As after a laptop has slept.
  cloud.accounts.expireTokens('ann@example.com');
  say(9, 22);
  const { segments } = await service.finalizeSession('me');

  expect(segments.length).toBeGreaterThan(4);
  expect(heard()[0]).toMatchObject({
    service: 'standard',
    user: 'ann@example.com',
    language: 'en',
    prompt: 'stomata',
  });
  expect(new Set(segments.map(({ speaker }) => speaker))).toEqual(new Set(['SPEAKER_00', 'SPEAKER_01']));
  // The answer that was cut was asked for again: nothing is missing, and nothing is there twice.
  const starts = segments.map(({ start }) => start);
  // The set takes out repeated starts and the sort puts them in order, so the lists are equal only
  // if there was neither a repeat nor a disorder.
  expect(starts).toEqual([...new Set(starts)].sort((one, other) => one - other));
  expect(starts[0]).toBeLessThan(1);
  // The cloud numbers the stretches that it hears, so the last segment must bear the latest
  // number.
  expect(segments.at(-1)).toMatchObject({ text: `Stretch ${heard().length}.` });
});

test('the last words are written down too when the cloud fails for a moment', async () => {
  await begin();
  say(0, 1.5);
  cloud.disturb('/ai/transcribe', apiRefusal(503));
  cloud.disturb('/ai/transcribe', 'cut');
  cloud.accounts.expireTokens('ann@example.com');
  // An array has to match in length too, so a second segment left by the retries would fail this.
  expect((await service.finalizeSession('me')).segments).toMatchObject([{ text: 'Stretch 1.' }]);
});

test('a network that has only fallen silent is told of, and holds nobody who stops', async () => {
  await begin();
  cloud.disturb('/ai/transcribe', 'stall');
  say(0, 2.6);
  // Not awaited yet: it has to be waiting for the silent network when stopWaitingForNetwork is
  // called.
  const final = service.finalizeSession('me');
  await vi.waitFor(() => expect(service.getPipelineMetrics().networkWaitMs).toBeGreaterThan(0));
  service.stopWaitingForNetwork('me');
  const stoppedAt = Date.now();
  // Nothing is missing: it was asked for again.
  expect((await final).segments[0]?.start).toBeLessThan(1);
  // Counted from the moment of stopping, not from the start of the recording.
  expect(Date.now() - stoppedAt).toBeLessThan(30_000);
});

test('high accuracy and the user’s own subscription have services of their own', async () => {
  await begin({ highAccuracy: true });
  say(0, 2.6);
  await service.finalizeSession('me');
  expect(heard().at(-1)).toMatchObject({ service: 'high-accuracy', user: 'ann@example.com' });

  const asked = 'ChatGPT transcription requires a ChatGPT subscription login.';
  // Neither the setting nor the login file is there yet, so the load itself is refused.
  await expect(begin({ transcriptionBackend: 'chatgpt' })).rejects.toThrow(asked);
  // A token in three parts, of which only the middle one, the claims, has content. Its account id
  // differs from the one in the file on purpose of the last check, which expects the file's
  // "plan-7".
  const claims = { 'https://api.openai.com/auth': { chatgpt_account_id: 'ann’s plan' } };
  const token = ['{}', JSON.stringify(claims), '']
    .map((part) => Buffer.from(part).toString('base64url'))
    .join('.');
  mkdirSync(library.path('../user/.codex'));
  writeFileSync(
    path.join(library.path('../user'), '.codex', 'auth.json'),
    JSON.stringify({ tokens: { access_token: token, account_id: 'plan-7' } }),
  );
  cloud.transcription.subscriptions.add(token);
  settingsStorage.set('settings', 'codex.enabled', true);
  // No backend is named this time: with the setting on and the login in place, the subscription is
  // chosen by itself.
  await begin();
  say(0, 2.6);
  await service.finalizeSession('me');
  expect(heard().at(-1)).toMatchObject({ service: 'chatgpt', user: 'plan-7' });
});

test('a token that runs out soon is renewed, and one that still serves is used while that fails', async () => {
  const token = () => resolveTranscriptionApiAuthToken(auth, 'ifExpiring');
  // Moves the end of the stored session and returns the access token that it holds at that moment,
  // to compare with later.
  const expiresIn = (seconds: number) => {
    const session = auth.getSession();
    if (session) auth.saveSession({ ...session, expiresAt: Date.now() / 1000 + seconds }, auth.getUser());
    return session?.accessToken;
  };
  const first = expiresIn(3600);
  // An hour is well beyond the refresh margin of 300 s, so the token stays; the 60 s below are
  // within it.
  expect(await token()).toBe(first);
  expiresIn(60);
  cloud.disturb('/api/auth/refresh', 'drop');
  // The first request meets the dropped refresh and falls back on the old token, which has a
  // minute left. That uses the disturbance up, so the next request brings a new token.
  expect(await token()).toBe(first);
  expect(await token()).not.toBe(first);

  // With the token already run out there is nothing to fall back on, so the kind of failure shows:
  // a dropped connection and a 503 give different errors.
  expiresIn(-1);
  cloud.disturb('/api/auth/refresh', 'drop');
  await expect(token()).rejects.toThrow('CLOUD_TRANSCRIPTION_NETWORK_ERROR');
  cloud.disturb('/api/auth/refresh', apiRefusal(503));
  await expect(token()).rejects.toThrow('CLOUD_TRANSCRIPTION_SERVER_ERROR');
  // A minute is left again, but an ended session isn't a passing failure: the old token is not
  // used, and a load fails in the same way.
  expiresIn(60);
  cloud.accounts.endSessions('ann@example.com');
  await expect(token()).rejects.toThrow('CLOUD_TRANSCRIPTION_AUTH_FAILED');
  await expect(begin()).rejects.toThrow('CLOUD_TRANSCRIPTION_AUTH_FAILED');
});

test('high accuracy is offered only where the service says so', async () => {
  const route = '/ai/transcribe/high-accuracy';
  expect(await Promise.all([undefined, 'auto', 'ko', 'pt-BR'].map(isSonioxAvailable))).toEqual(
    Array(4).fill(true),
  );
  expect(await isSonioxAvailable('la')).toBe(false);
  // Still four after the fifth question: "la" is turned down without asking the service.
  expect(cloud.received('GET', route)).toHaveLength(4);
  // A lost connection, a login page and a refusal each count as "not available" and don't throw.
  // That they are noticed at all shows that an earlier yes isn't reused.
  for (const trouble of ['drop', hotelLoginPage(), apiRefusal(403)] as const) {
    cloud.disturb(route, trouble);
    expect(await isSonioxAvailable()).toBe(false);
  }
  cloud.transcription.hasHighAccuracy = false;
  expect(await isSonioxAvailable()).toBe(false);
});
