import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { ModelManager } from '#main/models/downloads/model-manager.ts';
import { readLecture } from '#tests/lecture.ts';
import { PipelineLoader } from './pipeline/pipeline-loader.ts';

let running: TestProgram;
beforeEach(() => {
  running = createTestProgram();
});
afterEach(() => running.remove());

it('writes down what is said although the downloaded model is damaged, and tells of it once', async () => {
  const modelsDirectory = path.join(running.userData, 'models');
  const files = { whisper: ['turbo-decoder.int8.onnx', 'turbo-encoder.int8.onnx', 'turbo-tokens.txt'] };
  for (const [folder, names] of Object.entries({ ...files, diarization: ['voice-activity.onnx'] })) {
    mkdirSync(path.join(modelsDirectory, folder), { recursive: true });
    for (const name of names) writeFileSync(path.join(modelsDirectory, folder, name), 'damaged');
  }
  const resourcesDirectory = path.resolve(import.meta.dirname, '../../resources');
  const models = ModelManager.open({ modelsDirectory, resourcesDirectory });
  expect(await models.getPendingMigrations()).toEqual([]);

  const loader = new PipelineLoader({ models, appVersion: '1', isAppQuitting: () => false });
  const pipeline = await loader.loadRecognizer('en');
  const session = pipeline.createSession();
  await session.push(readLecture().samples.slice(0, 2.6 * 16_000));
  const { segments } = await session.finalize();
  pipeline.close();
  expect(segments.map(({ text }) => text).join(' ')).toMatch(/good morning.*everyone/i);
  expect(readdirSync(path.join(modelsDirectory, 'whisper'))).toContain('turbo-encoder.int8.onnx.damaged');
  expect((await models.getPendingMigrations()).map(({ id }) => id)).toEqual([
    'whisper-large-v3-turbo-decoder',
  ]);
  expect(models.takeDamagedNotice()).toMatchObject({ modelId: 'whisper-large-v3-turbo-decoder' });
  expect(models.takeDamagedNotice()).toBeNull();
});
