/*
 * Ties the models into the program's start and end. It hands over their settings namespaces, sets
 * up at opening what needs the program's version, folders or secrets, registers the handlers, and
 * names the services that start with a window and the clean-ups. `ModelManager` gets its folders
 * in `open`, and the `leftDownloads` service later reaches the same manager through
 * `getInstance()`.
 */
import path from 'node:path';
import { expectFailures } from '#bridge/server/registry.ts';
import type { Room } from '#main/foundation/room.ts';
import { setupAgentHandlers } from './agent-operations.ts';
import { modelCatalogService } from './catalog/model-catalog-service.ts';
import { connectClaude } from './claude/connection.ts';
import { initializeClaudeIntegration } from './claude/status.ts';
import { setGatewayClientVersion } from './cloud/gateway.ts';
import { disposeCodexServer } from './codex/app-server.ts';
import { initializeCodexIntegration } from './codex/status.ts';
import { ModelManager } from './downloads/model-manager.ts';
import { setupModelDownloadHandlers } from './downloads/operations.ts';
import { isExpectedAiUserActionError } from './failures/ai-error.ts';
import { setupLanguageModelHandlers } from './language-model-operations.ts';
import { llamaWorkerService } from './local/worker-service.ts';
import { listMissingModels } from './missing-models.ts';
import { MODEL_CATALOG, MODEL_PREFERENCES, repairStoredModelPreferences } from './settings.ts';

export const models: Room = {
  name: 'models',
  settings: [MODEL_PREFERENCES, MODEL_CATALOG],
  // Called without a catalogue, so the stored choices are repaired with `cloudCatalog` as null.
  // The wrapper also keeps an argument of the caller from being taken for a catalogue.
  repairSettings: () => repairStoredModelPreferences(),
  open({ program, secrets, openExternal }) {
    setGatewayClientVersion(program.version);
    connectClaude({ folder: program.userData(), secrets, openExternal });
    ModelManager.open({
      modelsDirectory: path.join(program.userData(), 'models'),
      resourcesDirectory: program.paths.resources,
    });
  },
  operations(core) {
    expectFailures(isExpectedAiUserActionError);
    setupAgentHandlers();
    setupLanguageModelHandlers();
    setupModelDownloadHandlers(core);
  },
  services: [
    { name: 'languageModels', moment: 'withWindow', start: () => modelCatalogService.initialize() },
    { name: 'codex', moment: 'withWindow', start: initializeCodexIntegration },
    { name: 'claude', moment: 'withWindow', start: initializeClaudeIntegration },
    {
      name: 'missingModels',
      moment: 'withWindow',
      // Coming online asks for the missing models; going offline does nothing. The result isn't
      // waited for.
      start: ({ desktop, shutdown }) =>
        shutdown.add(
          'codexServer',
          desktop.system.onOnlineChanged((isOnline) => void (isOnline && listMissingModels())),
        ),
    },
    {
      name: 'leftDownloads',
      moment: 'withWindow',
      // The manager is looked up when the service starts: while this module loads, `open` has not
      // run yet.
      start: () => ModelManager.getInstance().removeLeftDownloads(),
    },
  ],
  cleanUps: { localModel: () => llamaWorkerService.stopLlamaWorker(), codexServer: disposeCodexServer },
};
