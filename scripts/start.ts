import { start } from '#main/shell/process/entry-sequence.ts';
import { buildInterface } from './interface.ts';

// What Orvo starts itself keeps its own ways.
delete process.env.NODE_COMPILE_CACHE;
await start({ findInterface: buildInterface });
