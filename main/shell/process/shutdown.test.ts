/*
 * Checks how services are ended, first on Shutdown alone and then through cleanUpBeforeQuit with a
 * program that is only a stub. Console output is collected in `logged` before each test, since the
 * messages are part of what is expected.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isAppQuitting, isQuitting } from '#main/foundation/process/quitting.ts';
import { Shutdown } from '#main/foundation/process/shutdown.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { cleanUpBeforeQuit } from './quit.ts';

let logged: string[];
beforeEach(() => {
  logged = [];
  for (const method of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation((...values) => void logged.push(values.join(' ')));
  }
});
afterEach(() => vi.restoreAllMocks());

/**
 * Stands for a service that hangs: its promise never settles.
 */
const forever = () => new Promise<void>(() => {});

/** Quits, and answers the exit code. */
function quit(shutdown: Shutdown, timeoutMs: number): Promise<number> {
  // The stub's `exit` is this promise's `resolve`, so the exit code becomes the answer.
  return new Promise((resolve) => {
    let onQuit = (_event: { hold(): void }) => {};
    const program = {
      onBeforeQuit(listener: typeof onQuit) {
        onQuit = listener;
      },
      exit: resolve,
    };
    cleanUpBeforeQuit(program as unknown as DesktopProcess, {
      shutdown,
      closeDesktop: async () => {},
      timeoutMs,
    });
    const hold = vi.fn();
    // The listener runs up to its first await within this call. So `hold` must have been called by
    // the next line; held any later, the program might already be gone.
    onQuit({ hold });
    expect(hold).toHaveBeenCalledOnce();
  });
}

test('services end in order, and what fails or hangs never keeps the notes from being saved', async () => {
  const shutdown = new Shutdown();
  const ended: string[] = [];
  shutdown.add('database', () => ended.push('database'));
  shutdown.add('httpApi', forever);
  shutdown.add('notetaker', async () => ended.push('notetaker'));
  shutdown.add('pendingSaves', () => {
    ended.push('pendingSaves');
    throw new Error('no page');
  });
  shutdown.add('transcription', () => Promise.reject(new Error('no microphone')));
  await shutdown.run(30);
  // Neither the order of adding nor its reverse gives both this list and the messages below: the
  // order is Shutdown's own.
  expect(ended).toEqual(['pendingSaves', 'notetaker', 'database']);
  expect(logged).toEqual([
    'Error during cleanup: pendingSaves: Error: no page',
    'Error during cleanup: httpApi takes too long; continuing without it',
    'Error during cleanup: transcription: Error: no microphone',
  ]);
});

test('quitting ends with code 0, also when the clean-up never does', async () => {
  const hung = new Shutdown();
  hung.add('sync', forever);
  // The 30 ms bound the whole clean-up here, not a single service, so the log names none.
  expect(await quit(hung, 30)).toBe(0);
  expect(logged).toEqual([
    'Application shutting down, cleaning up...',
    'Cleanup timed out, forcing exit',
    'Cleanup complete, exiting...',
  ]);
  expect([isQuitting(), isAppQuitting()]).toEqual([true, true]);
});
