import { buildInterface } from './interface.ts';

buildInterface();
const entry = '../main/entry.js';
await import(entry);
