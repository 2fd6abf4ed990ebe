// Starts the core from its sources, for tests and measurements; `npm start` begins with scripts/start.ts. In plain JavaScript:
// Node keeps what it made of TypeScript, but only once it is told where. Without that every start loads a compiler first,
// which takes as long as half the browser does.
import { enableCompileCache } from 'node:module';
import path from 'node:path';

enableCompileCache(path.resolve(import.meta.dirname, '../node_modules/.cache/orvo'));

const { start } = await import('./entry-sequence.ts');
await start();
