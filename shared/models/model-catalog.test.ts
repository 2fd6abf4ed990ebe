/*
 * Runs the catalogue and the mending of preferences against one small cloud catalogue. The
 * expectations depend on which group lists which model, so a change to the shared fixture shifts
 * the fallbacks in the last table as well as the group lists in the first test. Models of the
 * user's own connections are passed in by the test that needs them.
 */
import { expect, test } from 'vitest';
import {
  buildEffectiveModelCatalog,
  getClaudeModelFamily,
  getModelProviderFromId,
  LOCAL_MODEL,
  type ModelCatalog,
  type ModelDefinition,
  resolveMeetingNotesModel,
  withLocalModelsGated,
} from './model-catalog.ts';
import { normalizeModelPreference } from './model-preferences.ts';

const model = (id: string, tier: ModelDefinition['tier'] = 'vesk', name = id): ModelDefinition => ({
  id,
  name,
  provider: id.split('/')[0] ?? '',
  tier,
});
const auto = model('orvo/auto', 'free');
const vesk = model('orvo/vesk');
const nano = model('gpt-5-nano');

/**
 * The groups differ on purpose: nano stands only in general, extra_ai offers just the automatic
 * route, and chat has an empty name, so the built-in "Chat" has to fill in.
 */
const cloud: ModelCatalog = {
  apiVersion: 'v2',
  models: [auto, vesk, nano],
  groups: [
    { id: 'general', name: 'Everyday', models: [auto, vesk, nano] },
    { id: 'chat', name: '', models: [vesk, auto] },
    { id: 'extra_ai', name: 'Extra AI', models: [auto] },
    { id: 'meeting_notes', name: 'Meeting Notes', models: [vesk, auto] },
  ],
};
const listed = ({ groups }: ModelCatalog) =>
  Object.fromEntries(groups.map(({ name, models }) => [name, models.map(({ id }) => id)]));

test('each group lists what can do its work, whoever serves it', () => {
  const codex = model('codex/gpt', 'codex');
  const claude = model('claude/opus', 'claude');
  const custom = model('custom/llama', 'free');
  const local = LOCAL_MODEL.id;

  // The cloud's bare gpt-5-nano comes out under its present id. Claude is missing from Extra AI
  // and Meeting Notes, and the local model from Meeting Notes, because their group lists leave
  // these out.
  expect(listed(buildEffectiveModelCatalog(cloud, [codex], [claude], [custom]))).toEqual({
    Everyday: ['orvo/auto', 'orvo/vesk', 'openai/gpt-5-nano', custom.id, local, codex.id, claude.id],
    Chat: ['orvo/vesk', 'orvo/auto', custom.id, local, codex.id, claude.id],
    'Extra AI': ['orvo/auto', custom.id, local, codex.id],
    'Meeting Notes': ['orvo/vesk', 'orvo/auto', custom.id, codex.id],
  });
  const alone = { General: [local], Chat: [local], 'Extra AI': [local], 'Meeting Notes': [] };
  expect(listed(buildEffectiveModelCatalog(null))).toEqual(alone);
  // Without a cloud the local model is all there is, so gating it has to empty the model list and
  // every group.
  const gated = withLocalModelsGated(buildEffectiveModelCatalog(null), 'darwin', 'x64');
  expect([gated.models, ...Object.values(listed(gated))].flat()).toEqual([]);
});

test('an id tells who serves the model', () => {
  // 'orvo' is a known provider but has no slash, so it names no model; '__proto__' must not be
  // found as an inherited key of the alias table.
  const ids = [LOCAL_MODEL.id, 'gpt-5-nano', 'custom/a/b', 'else/x', 'orvo', '__proto__'];
  expect(ids.map(getModelProviderFromId)).toEqual([
    'local',
    'openai',
    'custom',
    undefined,
    undefined,
    undefined,
  ]);
  const families = ['claude/default', 'claude/claude-sonnet-5', 'claude/other'].map(getClaudeModelFamily);
  expect(families).toEqual(['opus', 'sonnet', undefined]);
});

test('meeting notes are written by the chosen model, else by the best there is', () => {
  const models = [auto, vesk, model('openai/gpt-5-nano')];
  // 'gone/away' matches nothing, so the tier decides: vesk wins although the free model stands
  // before it.
  const chosen = ['gpt-5-nano', 'gone/away'].map((id) => resolveMeetingNotesModel(models, id)?.id);
  expect(chosen).toEqual(['openai/gpt-5-nano', 'orvo/vesk']);
  expect(resolveMeetingNotesModel([model('codex/x', 'codex'), auto], '')).toBe(auto);
  expect(resolveMeetingNotesModel([], 'orvo/auto')).toBeUndefined();
});

// Retired gpt-5.4 shows why the group matters: general offers its successor orvo/vesk, while
// extra_ai doesn't, so there the default orvo/auto is taken.
test.each([
  // What was chosen, and what becomes of it without a catalogue and with one.
  ['chat', 'claude/default', 'claude/opus', 'claude/opus'],
  ['summary', 'openai/gpt-5.4', 'openai/gpt-5.4', 'orvo/vesk'],
  ['extra', 'openai/gpt-5.4', 'openai/gpt-5.4', 'orvo/auto'],
  ['summary', 'vendor/unknown', 'vendor/unknown', 'orvo/auto'],
  ['summary', 'gpt-5-nano', 'openai/gpt-5-nano', 'openai/gpt-5-nano'],
  ['chat', 'gpt-5-nano', 'openai/gpt-5-nano', 'orvo/auto'],
  ['meetingNotes', LOCAL_MODEL.id, LOCAL_MODEL.id, 'orvo/auto'],
  ['summary', LOCAL_MODEL.id, LOCAL_MODEL.id, LOCAL_MODEL.id],
  ['extra', 'off', 'off', 'off'],
  ['chat', 'off', 'off', 'orvo/auto'],
  ['extra', 'custom/gone', 'custom/gone', 'custom/gone'],
  ['chat', '', 'orvo/auto', 'orvo/auto'],
  ['chat', 7, 'orvo/auto', 'orvo/auto'],
] as const)('as the model for %s, %s becomes %s, then %s', (type, modelId, atStart, withCatalog) => {
  // The extra key checks that the result is built anew with nothing but modelId.
  const preference = { modelId, other: 1 };
  expect(normalizeModelPreference(type, preference)).toEqual({ modelId: atStart });
  expect(normalizeModelPreference(type, preference, cloud)).toEqual({ modelId: withCatalog });
});
