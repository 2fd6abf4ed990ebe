/*
 * Checks that text typed before a note has its page survives refused saves without being doubled.
 * The bare import of first-words.ts matters: loading it registers the pending edit that the flush
 * runs.
 */
import { expect, test, vi } from 'vitest';
import { flushAllPendingSaves } from '#renderer/documents/pending-saves.ts';
import { expectTitleOf, type FirstWords } from '#renderer/notes/new-note.ts';
import { joinTexts } from '#shared/rich-text/join-texts.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import './first-words.ts';

/**
 * Hoisted, because vi.mock calls are moved above the imports and would otherwise use this before
 * it exists.
 */
const notes = vi.hoisted(() => ({
  lectureNotes: { update: vi.fn(async () => {}) },
  meetingNotes: { userEdit: vi.fn() },
}));
vi.mock('#bridge/client/window.ts', () => ({ api: { app: { getVersion: async () => '' } } }));
vi.mock('#renderer/foundation/reads/account-data.ts', () => ({ getAccountDataApi: () => notes }));
vi.mock('#renderer/documents/describe-unsaved.ts', () => ({ describeUnsaved: () => ({}) }));

test('what was typed into notes without a page is stored once, however often a full disk refuses it', async () => {
  const texts: Record<string, RichTextValue> = {};
  let refusals = 3;
  // The text is merged before the refusal is thrown, so a retry meets its own lines again as the
  // other side.
  notes.meetingNotes.userEdit.mockImplementation(async ({ noteId, base, content }) => {
    // The core goes on with what it can't store yet.
    texts[noteId] = joinTexts({ base, own: content, other: texts[noteId] ?? [] });
    if (refusals-- > 0) throw new Error('disk full');
  });
  for (const id of ['first', 'second']) {
    const words = { title: '', read: () => `Title\nof the ${id}\nend`, end: () => true } as FirstWords;
    expectTitleOf({ id, accountId: 'ann', words });
  }
  for (let times = 0; times < 3; times++) await flushAllPendingSaves();
  // Five calls in all: three refused and one accepted for each note, so 3 - 5 = -2. Sending a
  // stored text again would go lower.
  expect(refusals).toBe(-2);
  for (const id of ['first', 'second']) {
    expect(notes.lectureNotes.update).toHaveBeenCalledWith(id, { title: 'Title' });
    expect(texts[id]?.map(({ children }) => children)).toEqual([
      [{ text: `of the ${id}` }],
      [{ text: 'end' }],
    ]);
  }
});
