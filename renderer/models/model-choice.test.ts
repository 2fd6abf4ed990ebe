/*
 * Checks the rules by which a stored model choice is turned into one that can be used now. Small
 * hand-made lists stand for the catalogue, and each table row gives a situation, the choice and
 * the expected id or name. The cases cover replaced, missing and not yet loaded models,
 * connections that don't answer, and the narrower choice for a part of the notes.
 */
import { expect, test } from 'vitest';
import { LOCAL_MODEL, type ModelDefinition } from '#shared/models/model-catalog.ts';
import {
  chooseInScope,
  findAwayModel,
  getDefaultSelectorModelId,
  resolveModelChoice,
  withoutReplacedModels,
} from './model-choice.ts';

/**
 * The provider is "orvo" whatever the id says. Where a test depends on the provider of a listed
 * model, it sets it itself.
 */
const model = (id: string): ModelDefinition => ({ id, name: id, provider: 'orvo', tier: 'free' });
const auto = model('orvo/auto');
const vesk = model('orvo/vesk');
const writer = model('openai/writer');

// In the fifth row the missing id stays because the list isn't complete. In the sixth there is no
// id to keep, so the default is looked for, isn't listed, and the first model is taken.
test.each([
  ['what is listed stays', 'openai/writer', [auto, writer], true, 'openai/writer'],
  ['the better model takes the place of the automatic one', 'orvo/auto', [auto, vesk], true, 'orvo/vesk'],
  ['which stays where there is no better one', 'orvo/auto', [auto, writer], true, 'orvo/auto'],
  ['a model that is gone gives way to the default', 'xai/gone', [writer, auto], true, 'orvo/auto'],
  ['but not before the catalogue is there', 'xai/gone', [LOCAL_MODEL], false, 'xai/gone'],
  ['without a choice the default counts', undefined, [LOCAL_MODEL], false, LOCAL_MODEL.id],
  ['an empty list judges nothing', 'xai/gone', [], true, 'xai/gone'],
])('%s', (_, requested, source, isComplete, chosen) => {
  // Filtered before resolving, as the selector does: with both automatic models listed,
  // "orvo/auto" is no longer in the list that has to resolve it.
  const models = withoutReplacedModels(source);
  expect(resolveModelChoice(requested, { models, defaultModelId: 'orvo/auto', isComplete })).toBe(chosen);
});

test('a default that is not listed is the first model there is', () => {
  expect(getDefaultSelectorModelId([vesk, writer], 'orvo/auto')).toBe('orvo/vesk');
  expect(getDefaultSelectorModelId([], 'orvo/auto')).toBe('');
});

// The name is what follows the provider and its slash, so "custom/org/home" keeps its second slash
// and becomes "org/home".
test.each([
  ['a server that is not started', 'custom/org/home', 'general', 'org/home'],
  ['an agent without a network', 'codex/gpt-5.5', 'meeting_notes', 'gpt-5.5'],
  ['one that is switched off', 'claude/opus', 'general', undefined],
  ['what the cloud lists no more', 'xai/gone', 'general', undefined],
] as const)('a model that is not listed now, of %s', (_, requested, groupId, name) => {
  const connections = { custom: true, codex: true, claude: false };
  expect(findAwayModel(requested, { models: [auto], groupId, connections })?.name).toBe(name);
  // Both providers now list something, but not the requested id. That gives up a "codex" model,
  // while a "custom" one is kept.
  const others = ['codex', 'custom'].map((provider) => ({ ...writer, provider }));
  const isKept = findAwayModel(requested, { models: others, groupId, connections }) !== undefined;
  expect(isKept).toBe(requested.startsWith('custom/'));
  // It takes no tools, which the notetaker can't do without.
  const all = { ...connections, claude: true };
  expect(findAwayModel('claude/opus', { models: [], groupId: 'meeting_notes', connections: all })).toBe(
    undefined,
  );
});

test.each([
  ['an agent that reaches beyond it', 'codex/gpt-5.5', 'orvo/vesk'],
  ['the automatic model, which the better one replaces', 'orvo/auto', 'orvo/vesk'],
  ['a server that is not started', 'custom/home', 'custom/home'],
])('about a part of the notes: %s', (_, modelId, expected) => {
  const preference = { modelId, defaultModelId: 'orvo/auto' };
  const connections = { custom: true, codex: true, claude: true };
  // The codex model is dropped by its id, so it doesn't matter that its provider reads "orvo".
  const offered = [auto, writer, vesk, model('codex/gpt-5.5')];
  const chosen = chooseInScope(preference, offered, connections);
  expect(chosen.modelId).toBe(expected);
  // Whatever a selector would replace, it stores for all chats.
  expect(resolveModelChoice(chosen.modelId, { ...chosen, isComplete: true })).toBe(expected);
  // With nothing offered and no server to add, the answer is the automatic model, even for a codex
  // choice whose connection is on.
  expect(chooseInScope(preference, [], { ...connections, custom: false }).modelId).toBe('orvo/auto');
});
