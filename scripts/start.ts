/*
 * Awaits an entry from joinCore, or takes the source module if that rejects, then imports it and
 * hands buildInterface to its start.
 */
import { joinCore } from './core.ts';
import { buildInterface } from './interface.ts';

// What Orvo starts itself keeps its own ways.
delete process.env.NODE_COMPILE_CACHE;
const entry = await joinCore().catch((error: unknown) => {
  console.warn('The core runs from its sources, and starts more slowly:', error);
  return '#main/entry-sequence.ts';
});
const { start }: typeof import('#main/entry-sequence.ts') = await import(entry);
await start({ findInterface: buildInterface });
