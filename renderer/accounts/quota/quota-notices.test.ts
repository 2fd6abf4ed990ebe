/*
 * Checks the quota notices of a note against a localStorage made from a map. Loading the module
 * afresh empties its memory but not the map, which stands for a new window on the same storage.
 * Times are passed in by hand, so the order of misses and dismissals is exact.
 */
import { beforeEach, expect, test, vi } from 'vitest';

const stored = new Map<string, string>();
let notices: typeof import('./quota-notices.ts');

beforeEach(async () => {
  stored.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
  await openWindow();
});

/** Another window, or a later start. */
async function openWindow(): Promise<void> {
  // Without this the import would give the same module again, with its records still in memory.
  vi.resetModules();
  notices = await import('./quota-notices.ts');
}

/**
 * Reads the variable at each call, so it asks the module loaded last.
 */
const isVisible = () => notices.isAiQuotaNoticeVisible(notices.getAiQuotaNotice('biology'));

test('the notice of a note comes with each miss, stays away once dismissed, and goes with the next recording', async () => {
  // With no record there is nothing to dismiss, and nothing may be stored.
  notices.dismissAiQuotaNotice('biology');
  expect(stored.size).toBe(0);

  notices.recordAiQuotaMiss('biology', 'translation', 100);
  notices.recordAiQuotaMiss('biology', 'meetingNotes', 200);
  await openWindow();
  expect(notices.getAiQuotaNotice('biology')).toEqual({ translationAt: 100, meetingNotesAt: 200 });
  expect(isVisible()).toBe(true);
  // The same time as the latest miss: 200 isn't later than 200, so the notice hides. The miss at
  // 201 brings it back.
  notices.dismissAiQuotaNotice('biology', 200);
  expect(isVisible()).toBe(false);
  notices.recordAiQuotaMiss('biology', 'translation', 201);
  expect(isVisible()).toBe(true);

  notices.clearAiQuotaNotice('biology');
  expect(isVisible()).toBe(false);
  expect(stored.size).toBe(0);
});

test('a record that nobody can read or write does not stop anything', async () => {
  // Cut off in the middle, so parsing throws and the note counts as having no record.
  stored.set('aiQuotaNotice:biology', '{"translationAt":');
  expect(isVisible()).toBe(false);
  vi.stubGlobal('localStorage', {
    ...localStorage,
    setItem() {
      throw new Error('QuotaExceededError');
    },
  });
  // Storing fails, but the record is still held in memory and therefore visible.
  notices.recordAiQuotaMiss('biology', 'translation', 1);
  expect(isVisible()).toBe(true);
});
