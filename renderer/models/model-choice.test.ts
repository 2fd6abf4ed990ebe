import { expect, test } from 'vitest';
import { LOCAL_MODEL, type ModelDefinition } from '#shared/models/model-catalog.ts';
import { getDefaultSelectorModelId, resolveModelChoice, withoutReplacedModels } from './model-choice.ts';

const model = (id: string): ModelDefinition => ({ id, name: id, provider: 'orvo', tier: 'free' });
const auto = model('orvo/auto');
const vesk = model('orvo/vesk');
const writer = model('openai/writer');

test.each([
  ['what is listed stays', 'openai/writer', [auto, writer], true, 'openai/writer'],
  ['the better model takes the place of the automatic one', 'orvo/auto', [auto, vesk], true, 'orvo/vesk'],
  ['which stays where there is no better one', 'orvo/auto', [auto, writer], true, 'orvo/auto'],
  ['a model that is gone gives way to the default', 'xai/gone', [writer, auto], true, 'orvo/auto'],
  ['but not before the catalogue is there', 'xai/gone', [LOCAL_MODEL], false, 'xai/gone'],
  ['without a choice the default counts', undefined, [LOCAL_MODEL], false, LOCAL_MODEL.id],
  ['an empty list judges nothing', 'xai/gone', [], true, 'xai/gone'],
])('%s', (_, requested, source, isComplete, chosen) => {
  const models = withoutReplacedModels(source);
  expect(resolveModelChoice(requested, { models, defaultModelId: 'orvo/auto', isComplete })).toBe(chosen);
});

test('a default that is not listed is the first model there is', () => {
  expect(getDefaultSelectorModelId([vesk, writer], 'orvo/auto')).toBe('orvo/vesk');
  expect(getDefaultSelectorModelId([], 'orvo/auto')).toBe('');
});
