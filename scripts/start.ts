import { buildInterface } from './interface.ts';

buildInterface();
// What Orvo starts itself keeps its own ways.
delete process.env.NODE_COMPILE_CACHE;
const entry = '../main/entry.js';
await import(entry);
