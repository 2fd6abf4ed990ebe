/*
 * Lets a local HTTP service play the cloud recogniser and disturbs it, to check that a session
 * neither loses sound nor writes it down twice. The pipelines have no Whisper model, so the texts
 * come from requests to /transcribe. Each disturbance is set before the push that should meet it,
 * and waiting for the network is switched on before the first sound.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { startServiceServer } from '#tests/services/server.ts';
import { lecture, openPipeline, push } from './test-pipeline.ts';

it('has a cloud write, waits for the network while it may, and tells what went wrong', async () => {
  const service = await startServiceServer();
  onTestFinished(() => service.stop());
  const { requests, url } = service;
  service.on('POST', '/transcribe', () => Response.json({ text: `Part ${requests.length}` }));
  const backend = { type: 'vulkan-api', apiEndpoint: `${url}/transcribe`, apiAuthToken: 'first' } as const;
  const pipeline = await openPipeline({ backend, whisperModelPath: undefined, transcriptionOnly: true });
  const session = pipeline.createSession();
  session.setWaitForNetwork(true);
  service.disturb('/transcribe', 'drop');
  // Not awaited: this push stays pending while the network is away, and the token has to change
  // meanwhile.
  const pushing = push(session, lecture.samples.slice(0, 9 * 16_000));
  await vi.waitFor(() => expect(session.getNetworkStatus().backlogSeconds).toBeGreaterThan(0));
  pipeline.setApiAuthToken('second');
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
  // One request per segment, plus the dropped one and the one refused with 402: four segments
  // would make six requests.
  expect(requests).toHaveLength(segments.length + 2);
});

it('takes sound once when a helper dies over it and the cloud then refuses it', async () => {
  const service = await startServiceServer();
  onTestFinished(() => service.stop());
  const refuse = () => new Response(null, { status: 503 });
  // Used up one per request, after which texts are answered. `pipeline` is read only when a
  // request arrives, so it may be declared further down.
  const troubles = [() => process.kill(pipeline.pid as number, 'SIGKILL'), refuse, refuse];
  service.on('POST', '/transcribe', async () => {
    const answer = troubles.shift()?.();
    return answer instanceof Response ? answer : Response.json({ text: 'Some words' });
  });
  const backend = { type: 'vulkan-api', apiEndpoint: `${service.url}/transcribe` } as const;
  const pipeline = await openPipeline({ backend, whisperModelPath: undefined, transcriptionOnly: true });
  const session = pipeline.createSession();
  session.setWaitForNetwork(true);
  service.disturb('/transcribe', 'drop');
  // All 9 s in one push, so that the helper dies while the call is still open.
  const sentences = lecture.samples.slice(0, 9 * 16_000);
  // Whoever pushes live sound does it again after a failure.
  await session.push(sentences).catch(() => session.push(sentences));
  // A death also resets the waiting time, as a dead helper can't report that the network is back.
  expect(session.getNetworkStatus()).toEqual({ networkWaitMs: 0, backlogSeconds: 0 });
  const { segments } = await session.finalize();
  expect(segments.length).toBeGreaterThan(2);
  // Sound taken twice would make the stream 18 s long, with segments starting beyond 9 s.
  expect(segments.at(-1)?.start).toBeLessThan(9);
});
