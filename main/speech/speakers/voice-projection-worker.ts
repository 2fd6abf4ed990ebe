import { parentPort, workerData } from 'node:worker_threads';
import { projectEmbeddings } from './voice-projection.ts';

parentPort?.postMessage(projectEmbeddings(workerData));
