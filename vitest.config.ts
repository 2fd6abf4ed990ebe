import { globSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';

const processors = availableParallelism();
/** By itself Vitest leaves one processor to itself, and with it half of a small machine. */
const maxWorkers = Math.max(2, processors - 1);
/** Others would only run a second time. */
const withNotes = (files: string) =>
  globSync(files).filter((file) => /createTest(Library|Recorder)\(/.test(readFileSync(file, 'utf8')));
const patience = 'tests/patience.ts';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{main,bridge,platform,shared,workers,resources,renderer,scripts}/**/*.test.{ts,tsx}'],
          setupFiles: [patience],
          pool: 'forks',
          maxWorkers,
          // All files run side by side; on a busy machine one of them may wait for long.
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        test: {
          // What works on the notes has to work the same on those that sync.
          name: 'synced-stores',
          include: withNotes('main/{notes,speech}/**/*.test.ts'),
          setupFiles: [patience, 'main/sync/store/test-synced-stores.ts'],
          pool: 'forks',
          maxWorkers,
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/journeys/**/*.test.ts'],
          setupFiles: [patience],
          expect: { poll: { timeout: 30_000 } },
          pool: 'forks',
          // Each journey opens the real program on a screen of its own, and waits for most of its time: three fit on any
          // machine, and on a larger one three for every four processors.
          maxWorkers: Math.max(3, Math.floor(processors * 0.75)),
          sequence: { groupOrder: 1 },
          // A window manager, a browser, a sound server and a real recogniser take part, each in its own time.
          retry: 1,
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
});
