import { expect, test, vi } from 'vitest';
import type { NoteComponentRow } from '#shared/notes/note-component.ts';
import { serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { slideMemo } from './text-kinds.ts';
import { WrittenText } from './written-text.ts';

const written = (text: string) => [{ type: 'p', children: [{ text }] }];

/** A note with one PDF; its store can be told to fail. */
function openMemo(page: number, rows = new Map<string, Partial<NoteComponentRow>>([['pdf', {}]])) {
  const store = { isDown: false };
  const answer = async <T>(value: () => T) => {
    await Promise.resolve();
    if (store.isDown) throw new Error('The store is down');
    return value();
  };
  const noteComponents = {
    getById: (id: string) => answer(() => rows.get(id) ?? null),
    getByType: () => answer(() => [...rows.values()].filter((row) => row.component_type === 'slide_memo')),
    saveText: (id: string, content_text: string) =>
      answer(() => {
        const row = rows.get(id);
        return row && Object.assign(row, { content_text });
      }),
    create: (row: object) =>
      answer(() => {
        const id = `memo-${rows.size}`;
        rows.set(id, { ...row, id });
        return rows.get(id);
      }),
  };
  const notes = { noteComponents, lectureNotes: { getById: async () => ({}) } };
  const listener = { onFailure: vi.fn(), onRecovered: vi.fn(), onSaved: vi.fn() };
  const memo = new WrittenText(slideMemo('pdf', page), notes as never, 'note', listener);
  const memos = () =>
    [...rows.values()]
      .filter((row) => row.component_type === 'slide_memo')
      .map(({ title, metadata, content_text }) => [title, metadata, content_text]);
  return { memo, memos, rows, store, listener };
}

test('a page has one memo, whatever was saved at once or could not be read before', async () => {
  const first = openMemo(3);
  await first.memo.read();
  first.memo.change(written('Pores'));
  const saves = [first.memo.flush()];
  first.memo.change(written('Pores!'));
  saves.push(first.memo.flush());
  await Promise.all(saves);
  const place = '{"slidesComponentId":"pdf","slideIndex":3}';
  expect(first.memos()).toEqual([['Slide 3', place, serializeStoredRichText(written('Pores!'))]]);

  const next = openMemo(3, first.rows);
  next.store.isDown = true;
  await expect(next.memo.read()).rejects.toThrow();
  next.store.isDown = false;
  next.memo.change(written('Roots'));
  await next.memo.flush();
  expect(next.memos()).toEqual([['Slide 3', place, serializeStoredRichText(written('Roots'))]]);
});

test('a memo that was deleted is made again only while its PDF is there', async () => {
  const { memo, memos, rows } = openMemo(1);
  await memo.read();
  memo.change(written('Light'));
  await memo.flush();
  rows.delete('memo-1');
  memo.change(written('Light and water'));
  await memo.flush();
  expect(memos()).toHaveLength(1);
  rows.clear();
  memo.change(written('Light, water and air'));
  await memo.flush();
  expect(memos()).toEqual([]);
});
