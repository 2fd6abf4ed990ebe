import type { ClaudeModel } from './claude.ts';

/** The models that the API's client knows, with the length of their answers. */
const MODEL_IDS = [
  'claude-fable-5',
  'claude-fable-5-1',
  'claude-fable-5-2',
  'claude-opus-4-1-20250805',
  'claude-opus-4-5-20251101',
  'claude-opus-4-6',
  'claude-opus-4-7',
  'claude-opus-4-8',
  'claude-opus-5',
  'claude-opus-5-5',
  'claude-sonnet-4-20250514',
  'claude-sonnet-4-5-20250929',
  'claude-sonnet-4-6',
  'claude-sonnet-5',
  'claude-sonnet-5-5',
  'claude-haiku-4-5-20251001',
  'claude-haiku-5-5',
];

/** "claude-opus-4-5-20251101" is called "Claude Opus 4.5". */
function nameOf(id: string): string {
  const [, family = '', ...version] = id.replace(/-\d{8}$/, '').split('-');
  return `Claude ${family.charAt(0).toUpperCase()}${family.slice(1)} ${version.join('.')}`;
}

export const CLAUDE_MODELS: readonly ClaudeModel[] = MODEL_IDS.map((id) => ({ id, name: nameOf(id) }));
