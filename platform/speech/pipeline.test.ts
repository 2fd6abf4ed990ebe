import { copyFileSync, mkdtempSync, rmSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeAll, expect, it, vi } from 'vitest';
import {
  type Lecture,
  OWN_SPEECH_MODELS,
  readLecture,
  textOf,
  wordErrorRate,
  wrongSpeakerRate,
} from '#tests/lecture.ts';
import { type ServiceServer, startServiceServer } from '#tests/services/server.ts';
import { HelperPipeline } from './pipeline.ts';
import type { NativePipelineConfig, SpeechSession } from './speech.ts';

// Real models need their time, and other tests run beside them.
vi.setConfig({ testTimeout: 120_000 });

/** The first half minute: two speakers, six turns. */
let lecture: Lecture;
let pipeline: HelperPipeline | undefined;
let service: ServiceServer | undefined;

beforeAll(() => {
  const { samples, turns, sentences } = readLecture();
  const seconds = 32.2;
  lecture = {
    samples: samples.slice(0, seconds * 16_000),
    turns: turns.filter(({ to }) => to < seconds),
    sentences: sentences.filter(({ end }) => end < seconds),
  };
});
afterEach(async () => {
  pipeline?.close();
  await service?.stop();
  service = undefined;
});

async function open(change: Partial<NativePipelineConfig> = {}): Promise<SpeechSession> {
  pipeline = await HelperPipeline.load({ ...OWN_SPEECH_MODELS, ...change });
  return pipeline.createSession();
}

async function push(session: SpeechSession, samples: Float32Array): Promise<void> {
  for (let place = 0; place < samples.length; place += 16_000) {
    await session.push(samples.slice(place, place + 16_000));
  }
}

it('writes down who says what, and goes on where a helper died', async () => {
  const session = await open({ prompt: 'stomata' });
  const told: number[] = [];
  session.on('segments', (segments) => told.push(segments.length));
  const middle = 15 * 16_000;
  await push(session, lecture.samples.slice(0, middle));
  expect(told.length).toBeGreaterThan(2);
  const { pid } = pipeline as HelperPipeline;
  process.kill(pid as number, 'SIGKILL');
  await push(session, lecture.samples.slice(middle));

  const { segments, speakerProfiles, gaps } = await session.finalize();
  const text = segments.map((segment) => segment.text).join(' ');
  expect(wordErrorRate(textOf(lecture), text)).toBeLessThan(0.08);
  expect(text).toContain('stomata');
  expect(wrongSpeakerRate(lecture, segments)).toBeLessThan(0.02);
  expect(speakerProfiles?.map(({ speaker, embedding }) => [speaker, embedding.length])).toEqual([
    ['SPEAKER_00', 192],
    ['SPEAKER_01', 192],
  ]);
  expect(gaps).toBeUndefined();
  expect(pipeline?.pid).not.toBe(pid);
});

it('does not wait for ever for a helper that hangs', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  try {
    const session = await open({ transcriptionOnly: true });
    process.kill(pipeline?.pid as number, 'SIGSTOP');
    const pushing = push(session, lecture.samples.slice(0, 2.6 * 16_000));
    vi.advanceTimersByTime(3 * 60_000);
    await pushing;
    const { segments } = await session.finalize();
    expect(segments.map(({ text }) => text).join(' ')).toMatch(/good morning.*everyone/i);
  } finally {
    vi.useRealTimers();
  }
});

it('leaves out what its helpers die of, and says so', async () => {
  const session = await open({ transcriptionOnly: true });
  // The second sentence is deadly.
  pipeline?.onMessage((message) => {
    if (message.event === 'working' && message.from > 20_000 && message.from < 30_000) {
      process.kill(pipeline?.pid as number, 'SIGKILL');
    }
  });
  await push(session, lecture.samples.slice(0, 9 * 16_000));
  const { segments, gaps } = await session.finalize();
  expect(segments.map(({ text }) => text)).toEqual([
    expect.stringMatching(/good morning/i),
    expect.stringMatching(/photosynthesis/),
  ]);
  expect(gaps).toEqual([{ start: expect.closeTo(1.5, 0), duration: expect.closeTo(0.8, 0) }]);
});

it('hears people who answer without a pause, who never pause, and who are far away', async () => {
  // All turns directly after each other, each without its own pauses, and as soft as from the other end of a room.
  const session = await open();
  const turns = lecture.turns.map(({ from, to }) =>
    lecture.samples.slice(from * 16_000, Math.min(to, from + 5) * 16_000),
  );
  const seconds = turns.reduce((sum, turn) => sum + turn.length, 0) / 16_000;
  for (const turn of turns)
    await push(
      session,
      turn.map((sample) => 0.01 * sample),
    );
  const { segments } = await session.finalize();
  let start = 0;
  const dense = lecture.turns.map((turn, index) => {
    const from = start;
    start += (turns[index]?.length ?? 0) / 16_000;
    return { ...turn, from, to: start };
  });
  expect(wrongSpeakerRate({ turns: dense }, segments)).toBeLessThan(0.1);
  expect(segments.reduce((sum, { duration }) => sum + duration, 0)).toBeGreaterThan(0.75 * seconds);
  expect(Math.max(...segments.map(({ duration }) => duration))).toBeLessThan(25);
});

it('stops at any moment, and takes the next session', async () => {
  const wait = new AbortController();
  const loading = HelperPipeline.load(OWN_SPEECH_MODELS, wait.signal);
  setTimeout(() => wait.abort(), 50);
  await expect(loading).rejects.toThrow('The speech helper was stopped');

  const session = await open({ transcriptionOnly: true });
  const pushing = push(session, lecture.samples);
  await new Promise((resolve) => session.on('segments', resolve));
  session.cancel();
  await expect(pushing).rejects.toThrow('Operation cancelled');
  await expect(session.finalize()).rejects.toThrow('Operation cancelled');
  await session.close();

  const next = (pipeline as HelperPipeline).createSession();
  await push(next, lecture.samples.slice(0, 2.6 * 16_000));
  const { segments } = await next.finalize();
  expect(segments.map(({ text }) => text).join(' ')).toMatch(/good morning.*everyone/i);
});

it('refuses a damaged model instead of dying of it', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-models-'));
  try {
    const damaged = path.join(folder, 'voice-activity.onnx');
    copyFileSync(OWN_SPEECH_MODELS.vadModelPath, damaged);
    truncateSync(damaged, 5000);
    const digests = { [damaged]: '59892301a48e373121ff29ef512598b4e5ff7ebba1a461e05d490fb3c21b354b' };
    await expect(open({ vadModelPath: damaged, digests })).rejects.toThrow('damaged');
    await expect(open({ vadModelPath: path.join(folder, 'none') })).rejects.toThrow('ENOENT');
  } finally {
    rmSync(folder, { recursive: true });
  }
});

it('has a cloud write, waits for the network while it may, and tells what went wrong', async () => {
  service = await startServiceServer();
  const { requests, url } = service;
  service.on('POST', '/transcribe', () => Response.json({ text: `Part ${requests.length}` }));
  const backend = { type: 'vulkan-api', apiEndpoint: `${url}/transcribe`, apiAuthToken: 'first' } as const;
  const session = await open({ backend, whisperModelPath: undefined, transcriptionOnly: true });
  session.setWaitForNetwork(true);
  service.disturb('/transcribe', 'drop');
  const pushing = push(session, lecture.samples.slice(0, 9 * 16_000));
  await vi.waitFor(() => expect(session.getNetworkStatus().backlogSeconds).toBeGreaterThan(0), 5000);
  pipeline?.setApiAuthToken('second');
  await pushing;
  expect(session.getNetworkStatus()).toEqual({ networkWaitMs: 0, backlogSeconds: 0 });
  const tokens = requests.map(({ headers }) => headers.get('authorization'));
  expect([tokens[0], tokens[1]]).toEqual(['Bearer first', 'Bearer second']);

  service.disturb('/transcribe', () => new Response(null, { status: 402 }));
  await push(session, lecture.samples.slice(9 * 16_000, 13.4 * 16_000));
  await expect(session.finalize()).rejects.toThrow('CLOUD_TRANSCRIPTION_QUOTA_EXCEEDED');
  // What the service refused is not lost: the next try brings it.
  const { segments } = await session.finalize();
  expect(segments.at(-1)?.start).toBeCloseTo(9, 0);
  expect(new Set(segments.map(({ start }) => start)).size).toBe(segments.length);
  expect(requests).toHaveLength(segments.length + 2);
});

it('takes sound once when a helper dies over it and the cloud then refuses it', async () => {
  service = await startServiceServer();
  const refuse = () => new Response(null, { status: 503 });
  const troubles = [() => process.kill(pipeline?.pid as number, 'SIGKILL'), refuse, refuse];
  service.on('POST', '/transcribe', async () => {
    const answer = troubles.shift()?.();
    return answer instanceof Response ? answer : Response.json({ text: 'Some words' });
  });
  const backend = { type: 'vulkan-api', apiEndpoint: `${service.url}/transcribe` } as const;
  const session = await open({ backend, whisperModelPath: undefined, transcriptionOnly: true });
  session.setWaitForNetwork(true);
  service.disturb('/transcribe', 'drop');
  const sentences = lecture.samples.slice(0, 9 * 16_000);
  // Whoever pushes live sound does it again after a failure.
  await session.push(sentences).catch(() => session.push(sentences));
  expect(session.getNetworkStatus()).toEqual({ networkWaitMs: 0, backlogSeconds: 0 });
  const { segments } = await session.finalize();
  expect(segments.length).toBeGreaterThan(2);
  expect(segments.at(-1)?.start).toBeLessThan(9);
});
