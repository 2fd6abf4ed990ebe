/*
 * Gathers the wiki's state into one status: Codex, the progress of a build, the models on offer,
 * the chosen one and the tree of pages. Models come from Codex in its own form and are turned into
 * the bridge's form before the selection is checked against them. A Codex that can't list its
 * models leaves the list empty, so the rest of the status still arrives.
 */
import type { WikiModelInfo, WikiStatus } from '#bridge/contract/wiki.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { type CodexModel, getCodexServer } from '#main/models/codex/app-server.ts';
import { getCodexStatus } from '#main/models/codex/status.ts';
import { getWikiProgress } from './builds/builds.ts';
import { reconcileWikiModelSelection, selectedWikiEffort, toWikiEffort } from './model-choice.ts';
import { getWikiTree } from './pages/wiki-files.ts';

export async function getWikiStatus(refresh: boolean): Promise<WikiStatus> {
  const [tree, codex] = await Promise.all([getWikiTree(), getCodexStatus(refresh)]);
  const isReady = codex.enabled && codex.installed && codex.subscriptionAuthenticated;
  // A Codex that is disabled, missing or signed out isn't asked for models at all.
  const models = (isReady ? await listWikiModels() : []).map(toWikiModelInfo);
  return {
    codex,
    ingestion: getWikiProgress(),
    models,
    ...reconcileWikiModelSelection(models),
    selectedEffort: selectedWikiEffort(),
    selectedFastMode: settingsStorage.get('wiki', 'selectedFastMode'),
    tree,
  };
}

/** None when Codex doesn't tell: then nobody knows whether the chosen one is still offered. */
export const listWikiModels = (): Promise<CodexModel[]> =>
  getCodexServer()
    .listModels()
    .catch((error) => {
      console.warn('[Wiki] Codex did not list its models:', error);
      return [];
    });

/**
 * Optional fields that Codex leaves out become false, null or empty. A service tier without an id
 * is dropped, and one without a name goes by its id: `{ id: 'x', name: '' }` is shown as 'x'.
 */
export function toWikiModelInfo(model: CodexModel): WikiModelInfo {
  return {
    id: model.id,
    name: model.displayName,
    isDefault: model.isDefault ?? false,
    defaultReasoningEffort: toWikiEffort(model.defaultReasoningEffort),
    defaultServiceTier: model.defaultServiceTier ?? null,
    serviceTiers: (model.serviceTiers ?? []).flatMap(({ id, name, description }) =>
      id ? { id, name: name || id, description: description ?? '' } : [],
    ),
    supportedReasoningEfforts: (model.supportedReasoningEfforts ?? []).flatMap(
      ({ reasoningEffort, description }) => {
        // An effort for which the wiki has no counterpart is left out of the list, as `flatMap`
        // makes nothing of an empty array.
        const id = toWikiEffort(reasoningEffort);
        return id ? { id, description: description ?? '' } : [];
      },
    ),
  };
}
