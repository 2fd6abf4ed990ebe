/*
 * Runs `completeForWindow` against a test cloud and follows one window through three requests: a
 * whole answer, a stream and a refused stream. What the cloud received and what the window heard
 * are compared separately.
 */
import { expect, it } from 'vitest';
import type { Sender } from '#bridge/server/caller.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram } from '#main/foundation/test-program.ts';
import { startCloud } from '#tests/services/cloud.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { connectToModels } from './test-models.ts';
import { completeForWindow } from './window-completion.ts';

it('asks the user’s model for small tasks, whole or piece by piece', async () => {
  const cloud = await startCloud();
  const program = createTestProgram(cloud.settings);
  await connectToModels(cloud);
  settingsStorage.set('modelPreferences', 'extra', { modelId: 'openai/gpt-5-nano' });
  const heard: unknown[] = [];
  // Stands in for a window and keeps each event as an array of channel and payload, in the order
  // sent.
  const window = {
    id: 1,
    isDestroyed: () => false,
    send: (...event: unknown[]) => heard.push(event),
  } as Sender;
  const messages = [
    { role: 'system' as const, content: 'Be short.' },
    { role: 'user' as const, content: 'Hello' },
  ];

  expect(await completeForWindow(window, { messages, max_tokens: 5, stream: false })).toBe('Answer 1.');
  cloud.models.answer = async function* () {
    yield 'One';
    yield ' two';
  };
  expect(await completeForWindow(window, { messages, stream: true })).toEqual({ success: true });
  // Compared before the third request, since the array must match in length: two calls so far. The
  // first named no purpose and so went out as `unregistered`.
  expect(cloud.models.calls).toMatchObject([
    { model: 'openai/gpt-5-nano', purpose: 'unregistered', system: 'Be short.' },
    { isStream: true },
  ]);
  cloud.models.answer = modelRefusal(400, 'bad_request');
  await expect(completeForWindow(window, { messages, stream: true })).rejects.toThrow();
  // The whole answer sent no events. The stream sent two chunks and `done`; the refused one sent
  // only its error, with no `done` after it.
  expect(heard).toEqual([
    ['localModel:chunk', { content: 'One' }],
    ['localModel:chunk', { content: ' two' }],
    ['localModel:done', undefined],
    ['localModel:error', { error: expect.any(String) }],
  ]);
  program.remove();
  await cloud.stop();
});
