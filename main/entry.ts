import { enableCompileCache } from 'node:module';
import path from 'node:path';

// Comes before every other module, so that each is compiled only once in its life.
enableCompileCache(path.resolve(import.meta.dirname, '../node_modules/.cache/orvo'));

const { start } = await import('./shell/entry-sequence.ts');
await start();
