/*
 * Checks that the first decision about a former user is final. With an old note the first call
 * stores true; without one it stores false, and the note added before the second call no longer
 * changes that.
 */
import { expect, test } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram } from '#main/foundation/test-program.ts';
import { createTestLibrary } from '#main/notes/test-library.ts';
import { isOnboardingComplete, ONBOARDING, recogniseFormerUser } from './onboarding.ts';

test.each([
  ['whoever has notes from before knows Orvo', true, true],
  ['whoever left the first steps in the middle and has a note since does not', false, false],
])('%s', async (_name, hasOldNote, isComplete) => {
  const running = createTestProgram();
  const library = createTestLibrary();
  settingsStorage.registerNamespace(ONBOARDING);
  // Both ways to run work simply call it, so either account's question is answered by the same
  // test library.
  const accounts = {
    selectedUserId: null,
    run: async <T>(_id: string | null, work: () => T | Promise<T>) => work(),
    runSelected: async <T>(work: () => T | Promise<T>) => work(),
    onSelected: () => () => {},
  };
  try {
    if (hasOldNote) await library.addNote('old');
    await recogniseFormerUser({ accounts });
    await library.addNote('new');
    await recogniseFormerUser({ accounts });
    expect(isOnboardingComplete()).toBe(isComplete);
  } finally {
    // Cleans up even when the expectation fails, so the next row starts without this row's notes.
    library.remove();
    running.remove();
  }
});
