import { globSync, readFileSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import path from 'node:path';
import { defineConfig } from 'vitest/config';
import { LongestFirst } from './tests/longest-first.ts';

/** What one test leaves idle the programs that others start fill: with more at a time they only keep each other waiting. */
const maxWorkers = Math.max(2, availableParallelism());
/** Others would only run a second time. */
const withNotes = (files: string) =>
  globSync(files).filter((file) => /createTest(Library|Recorder)\(/.test(readFileSync(file, 'utf8')));
const patience = 'tests/patience.ts';

// Read where a process starts: by those that run tests, and by all that tests start.
process.env.NODE_COMPILE_CACHE ??= path.join(import.meta.dirname, 'node_modules/.cache/orvo');
const loadedByNode = {
  pool: 'forks' as const,
  runner: 'tests/node-loads-tests.ts',
  server: { deps: { external: [/node-loads-tests/] } },
};

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          name: 'unit',
          include: ['{main,bridge,platform,shared,workers,resources,renderer,scripts}/**/*.test.{ts,tsx}'],
          ...loadedByNode,
          setupFiles: [patience],
          maxWorkers,
          // All files run side by side; on a busy machine one of them may wait for long.
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
      {
        test: {
          // What works on the notes has to work the same on those that sync.
          name: 'synced-stores',
          include: withNotes('main/{notes,speech}/**/*.test.ts'),
          ...loadedByNode,
          setupFiles: [patience, 'main/sync/store/test-synced-stores.ts'],
          maxWorkers,
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['tests/journeys/**/*.test.ts'],
          ...loadedByNode,
          setupFiles: [patience],
          expect: { poll: { timeout: 60_000 } },
          maxWorkers,
          // A window manager, a browser, a sound server and a real recogniser take part, each in its own time.
          retry: 1,
          testTimeout: 240_000,
          hookTimeout: 240_000,
        },
      },
    ],
  },
});
