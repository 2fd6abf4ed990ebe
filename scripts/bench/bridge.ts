/*
 * Times calls of editorMedia.importFile from a real window, with a handler that hands the bytes
 * straight back, so a payload crosses twice per trip. The loop and its clock run inside the window
 * as a string of code, into which size and count are written. The median is taken there, too, so
 * one number comes back for a whole series.
 */
import { createIpcHandler } from '#bridge/server/registry.ts';
import { openWindowAlone } from '../window-alone.ts';
import type { Benchmark } from './benchmark.ts';

/** There and back between a real window and a core that does nothing but answer. */
export const measure: Benchmark = async ({ session, print }) => {
  const { window, close } = await openWindowAlone(session, () => {
    // An operation that takes bytes; here it answers them, too.
    createIpcHandler('editorMedia:importFile', (_caller, { data }) => data as never);
  });
  // An answer of another length throws in the window instead of giving a figure. The 60 seconds
  // hold for the whole series, not for one trip.
  const roundTrip = (bytes: number, times: number) =>
    window.run<number>(
      `(async () => {
        const data = new Uint8Array(${bytes}).fill(1);
        const trips = [];
        for (let index = 0; index < ${times}; index++) {
          const start = performance.now();
          const answer = await api.editorMedia.importFile({ data, mimeType: 'image/png', originalName: '', noteId: '1' });
          trips.push(performance.now() - start);
          if (answer.length !== data.length) throw new Error('Bytes were lost');
        }
        return trips.sort((a, b) => a - b)[Math.floor(trips.length / 2)];
      })()`,
      { timeoutMs: 60_000 },
    );
  try {
    // A warm-up whose result is dropped: what the first calls cost extra would otherwise fall into
    // the printed figure.
    await roundTrip(100, 50);
    print({
      name: 'A question of the window',
      means:
        'From a window to the part of Orvo that keeps the notes, and back, with next to nothing to carry',
      value: await roundTrip(100, 200),
      unit: 'ms',
    });
    print({
      name: 'A large question',
      means: 'The same with a picture of 10 MB, each way',
      value: await roundTrip(10_000_000, 15),
      unit: 'ms',
    });
  } finally {
    await close();
  }
};
