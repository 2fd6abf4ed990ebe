import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import type { WorkerOpener } from '@powersync/node';

interface PackagedWorkerOptions {
  /** The packages lie beside it. */
  readonly resourcesPath: string;
  /** Of the engine's SQLite extension for this machine. */
  readonly extensionFilename: string;
  readonly workerScriptPath: string;
}

/** In a packaged Orvo the engine's threads run a script of ours, which knows where the extension lies. */
export function createPackagedPowerSyncWorkerOpener(options: PackagedWorkerOptions): WorkerOpener {
  const { resourcesPath, extensionFilename, workerScriptPath } = options;
  const packages = path.resolve(resourcesPath, '..', 'node_modules');
  const powerSyncExtensionPath = path.join(packages, '@powersync', 'node', 'lib', extensionFilename);
  return (_ownWorker, workerOptions) =>
    new Worker(workerScriptPath, { ...workerOptions, workerData: { powerSyncExtensionPath } });
}

/** For the program whose resources these are. */
export async function packagedWorkerOpener(resourcesPath: string): Promise<WorkerOpener> {
  const { getPowerSyncExtensionFilename } = await import('@powersync/node/worker.js');
  return createPackagedPowerSyncWorkerOpener({
    resourcesPath,
    extensionFilename: getPowerSyncExtensionFilename(),
    workerScriptPath: fileURLToPath(new URL('../../../workers/powersync-worker.ts', import.meta.url)),
  });
}
