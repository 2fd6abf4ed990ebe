/*
 * Connects the windows with the one ModelManager of the process: requests go in through the
 * handlers of the 'models' domain, and the manager's events go out to the windows, some also to
 * the log and to telemetry. `ModelManager.open` must have run before, since the setup fetches the
 * instance at once. Failures take two ways: `logged` writes them down and passes them on, while
 * `answered` turns a failed download into an ordinary reply.
 */
import type { ModelDownloadFailure } from '#bridge/contract/speech.ts';
import { safeBroadcast } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import { ModelDownloadError } from './download-error.ts';
import { ModelManager } from './model-manager.ts';

/** What windows ask of the models, and what they hear of downloads. */
export function setupModelDownloadHandlers({ desktop }: Pick<App, 'desktop'>): void {
  const manager = ModelManager.getInstance();
  // Adds listeners on each call, so a second setup on the same manager would send every event
  // twice.
  relayDownloads(manager);
  createDomainHandlers('models', {
    getCatalogue: () =>
      logged('Failed to fetch model metadata:', async () => {
        const catalogue = await manager.fetchModelMetadata();
        // A copy, because the manager hands the same catalogue object to everyone and needs the
        // models of other platforms left in it.
        return { ...catalogue, models: catalogue.models.filter((model) => manager.isPlatformMatch(model)) };
      }),
    download: (_caller, model) => answered('download model', () => manager.downloadModel(model)),
    // Says no while only the program's own model serves, whereas `getPath` and `openFolder` accept
    // that earlier form.
    isInstalled: (_caller, modelId) =>
      logged('Failed to check model installation:', () => manager.isPresentFormInstalled(modelId)),
    getDownloads: () => manager.getRunningDownloads(),
    areRequiredInstalled: () => manager.areRequiredModelsInstalled(),
    areSpeechInstalled: () => manager.areSttModelsInstalled(),
    getPath: (_caller, modelId) => logged('Failed to get model path:', () => manager.getModelPath(modelId)),
    openFolder: (_caller, modelId) =>
      logged('Failed to open model folder:', async () => {
        const folder = await manager.getModelPath(modelId);
        // A falsy answer from `openPath` becomes an error here, so `success` is never sent for a
        // folder that didn't open.
        if (!(await desktop.system.openPath(folder))) throw new Error(`No program opens ${folder}`);
        return { success: true };
      }),
    getPendingMigrations: () =>
      logged('Failed to get pending migrations:', () => manager.getPendingMigrations()),
    takeDamagedNotice: () => manager.takeDamagedNotice(),
    runMigration: (_caller, model) =>
      answered('execute migration', async () => {
        await manager.executeMigration(model);
        // Nothing means that the migration went through; a failed download comes back as an object
        // with its code.
        return undefined;
      }),
  });
}

function relayDownloads({ events }: ModelManager): void {
  events.on('downloadStarted', (event) => {
    console.log(`Model download started: ${event.modelName}`);
    trackEvent('model_download_started');
    safeBroadcast('models:downloadStarted', event);
  });
  // Comes many times in a download, so it is neither logged nor tracked.
  events.on('downloadProgress', (event) => safeBroadcast('models:downloadProgress', event));
  events.on('downloadCompleted', (event) => {
    console.log(`Model download completed: ${event.modelName}`);
    trackEvent('model_download_completed');
    safeBroadcast('models:downloadCompleted', event);
  });
  events.on('damaged', (event) => safeBroadcast('models:damaged', event));
  events.on('downloadFailed', (event) => {
    const { modelName, error } = event;
    // The event carries only the code, so an error is built from it just to ask whether it
    // deserves a warning.
    const log = new ModelDownloadError(error).isReported ? console.warn : console.debug;
    log(`Model download error: ${modelName} - ${error}`);
    trackEvent('model_download_failed', { reason: error });
    safeBroadcast('models:downloadFailed', event);
  });
}

async function logged<T>(message: string, work: () => Promise<T>): Promise<T> {
  try {
    // The `await` is needed: a bare return would hand the rejection past this `catch`, and nothing
    // would be logged.
    return await work();
  } catch (error) {
    console.error(message, error);
    throw error;
  }
}

/** A download that failed is an answer, for the window to show; other failures are failures. */
async function answered<T>(what: string, work: () => Promise<T>): Promise<T | ModelDownloadFailure> {
  try {
    return await work();
  } catch (error) {
    // A 404 from the hub reaches the window as { error: 'NOT_FOUND' }. An unreadable catalogue
    // fails before `#download` begins to wrap errors, so it is thrown on.
    if (error instanceof ModelDownloadError) {
      console.debug(`Failed to ${what} (${error.code}):`, error.message);
      return { error: error.code };
    }
    console.error(`Failed to ${what}:`, error);
    throw error;
  }
}
