import { expect, it, vi } from 'vitest';
import { OWN_SPEECH_MODELS } from '#tests/lecture.ts';
import { HelperPipeline } from './pipeline.ts';
import { lecture, openPipeline, push } from './test-pipeline.ts';

it('does not wait for ever for a helper that hangs', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  try {
    const pipeline = await openPipeline({ transcriptionOnly: true });
    const session = pipeline.createSession();
    process.kill(pipeline.pid as number, 'SIGSTOP');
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
  const pipeline = await openPipeline({ transcriptionOnly: true });
  const session = pipeline.createSession();
  // The second sentence is deadly.
  pipeline.onMessage((message) => {
    if (message.event === 'working' && message.from > 20_000 && message.from < 30_000) {
      process.kill(pipeline.pid as number, 'SIGKILL');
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

it('stops at any moment, and takes the next session', async () => {
  const wait = new AbortController();
  const loading = HelperPipeline.load(OWN_SPEECH_MODELS, wait.signal);
  setTimeout(() => wait.abort(), 50);
  await expect(loading).rejects.toThrow('The speech helper was stopped');

  const pipeline = await openPipeline({ transcriptionOnly: true });
  const session = pipeline.createSession();
  const pushing = push(session, lecture.samples);
  await new Promise((resolve) => session.on('segments', resolve));
  session.cancel();
  await expect(pushing).rejects.toThrow('Operation cancelled');
  await expect(session.finalize()).rejects.toThrow('Operation cancelled');
  await session.close();

  const next = pipeline.createSession();
  await push(next, lecture.samples.slice(0, 2.6 * 16_000));
  const { segments } = await next.finalize();
  expect(segments.map(({ text }) => text).join(' ')).toMatch(/good morning.*everyone/i);
});
