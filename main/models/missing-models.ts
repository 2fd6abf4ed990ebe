import { modelCatalogService } from './catalog/model-catalog-service.ts';
import { initializeClaudeIntegration } from './claude/status.ts';
import { refreshCodexModels } from './codex/status.ts';

/** Whoever could not tell its models at the start, for want of a network, is asked again once there is one. */
export async function listMissingModels(): Promise<void> {
  const { codexModels, claudeModels } = modelCatalogService.getState();
  await Promise.all([
    modelCatalogService.ensureCloudCatalogLoaded(),
    codexModels.length === 0 && refreshCodexModels(),
    claudeModels.length === 0 && initializeClaudeIntegration(),
  ]);
}
