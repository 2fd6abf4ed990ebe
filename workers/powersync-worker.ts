/** The sync engine's side of a packaged Orvo: a thread for one connection to a store of notes. */
import { workerData } from 'node:worker_threads';
import { startPowerSyncWorker } from '@powersync/node/worker.js';

const { powerSyncExtensionPath } = workerData as { powerSyncExtensionPath: string };
startPowerSyncWorker({ extensionPath: () => powerSyncExtensionPath });
