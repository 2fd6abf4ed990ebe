// In plain JavaScript for the same reason as main/entry.js: every call would load a compiler first.
import { enableCompileCache } from 'node:module';
import path from 'node:path';

enableCompileCache(path.resolve(import.meta.dirname, '../../node_modules/.cache/orvo'));

const { run } = await import('./run.ts');
await run(process.argv.slice(2));
