import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { ClaudeModel } from '#platform/claude/claude.ts';
import { CLAUDE_MODELS } from '#platform/claude/models.ts';
import {
  CLAUDE_MODEL_FAMILIES,
  type ClaudeModelFamily,
  getClaudeModelFamily,
  type ModelDefinition,
} from '#shared/models/model-catalog.ts';
import { claude, isClaudeEnabled } from './connection.ts';

/** Orvo offers Claude's families; whoever asks one gets the newest model of it that the account may use. */

/** What the account may use; null until it has told. */
let offeredModelIds: ReadonlySet<string> | null = null;

/** While Claude doesn't tell, what it said last counts. */
export async function refreshOfferedModelIds(): Promise<void> {
  try {
    offeredModelIds = new Set(await claude().client.listModelIds());
  } catch (error) {
    console.warn('[Claude] Model list unavailable; keeping the last one:', error);
  }
}

export function newestClaudeModels(): ReadonlyMap<ClaudeModelFamily, ClaudeModel> {
  const newest = new Map<ClaudeModelFamily, ClaudeModel>();
  for (const model of CLAUDE_MODELS) {
    const family = getClaudeModelFamily(model.id);
    if (!family || (offeredModelIds && !offeredModelIds.has(model.id))) continue;
    const known = newest.get(family);
    if (!known || isNewerVersion(claudeVersion(model.id), claudeVersion(known.id))) newest.set(family, model);
  }
  return newest;
}

export function listClaudeModels(): ModelDefinition[] {
  const newest = newestClaudeModels();
  return CLAUDE_MODEL_FAMILIES.flatMap((family) => {
    const name = newest.get(family)?.name;
    return name ? [{ id: `claude/${family}`, name, provider: 'claude', tier: 'claude' }] : [];
  });
}

/** Nothing is offered that has been switched off while it was asked for. */
export function storeModels(models: ModelDefinition[]): void {
  settingsStorage.set('modelCatalog', 'claudeModels', isClaudeEnabled() ? models : []);
}

/** [4, 5] of "claude-opus-4-5-20251101". */
export function claudeVersion(modelId: string): number[] {
  const [, , ...version] = modelId.split('-');
  return version.filter((piece) => !/^\d{8}$/.test(piece)).map(Number);
}

export function isNewerVersion(candidate: readonly number[], current: readonly number[]): boolean {
  for (let at = 0; at < Math.max(candidate.length, current.length); at++) {
    const difference = (candidate[at] ?? 0) - (current[at] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return false;
}
