/*
 * Tests how slide memos are saved through WrittenText, against a store that is a Map of rows. Each
 * test opens a memo on a fake of the note API, changes and flushes it, and then looks at the rows
 * or at what the editor was handed. The fake's note component calls answer a little later, so a
 * change can fall into the middle of a save.
 */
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
    // Looked up at each call, so a test can take the store down and bring it back for the same
    // memo.
    if (store.isDown) throw new Error('The store is down');
    return value();
  };
  const noteComponents = {
    getById: (id: string) => answer(() => rows.get(id) ?? null),
    getByType: () => answer(() => [...rows.values()].filter((row) => row.component_type === 'slide_memo')),
    saveText: (id: string, content_text: string, base?: string) =>
      answer(() => {
        // With base [a], a row holding [a,b] and new text [c]: taking "[a" from the row leaves
        // ",b]", and "[c" before it gives [c,b].
        const row = rows.get(id);
        // As the core does: what others have added since stays.
        const others =
          base && row?.content_text !== base && row?.content_text?.replace(base.slice(0, -1), '');
        const joined = others ? content_text.slice(0, -1) + others : undefined;
        // The row is changed in place, so a test that holds it sees later saves. A missing row
        // gives undefined.
        return row && { ...Object.assign(row, { content_text: joined ?? content_text }), joined };
      }),
    create: (row: object) =>
      answer(() => {
        // Beside the PDF's row the first memo becomes memo-1, the id that a later test deletes.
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
  // Not awaited, so that the second change and flush come while the first save may still be
  // creating the row.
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
  // The failed read left this memo without knowledge of the stored row; saving has to find that
  // row instead of adding a second.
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
  // This takes the PDF's row away too, unlike the deletion above.
  rows.clear();
  memo.change(written('Light, water and air'));
  await memo.flush();
  expect(memos()).toEqual([]);
});

test('what others write into a memo comes to the editor once nobody types, and never costs a letter', async () => {
  const { memo, rows } = openMemo(1);
  await memo.read();
  memo.change(written('Light'));
  await memo.flush();
  const editor = { isComposing: () => false, takeOver: vi.fn() };
  memo.follow(editor);
  const others = { type: 'p', children: [{ text: 'Theirs' }] };
  const row = [...rows.values()].at(-1) as { content_text: string };
  // Written straight into the row, so the memo learns of it only through its next save.
  row.content_text = serializeStoredRichText([...written('Light'), others]);

  memo.change(written('Light and'));
  const saving = memo.flush();
  // Typed during the save: the editor must not be handed the joined text yet, or these letters
  // would be lost.
  memo.change(written('Light and air'));
  await saving;
  expect(editor.takeOver).not.toHaveBeenCalled();
  // Nothing is typed during this save, so the joined text reaches the editor, exactly once.
  await memo.flush();
  const both = [...written('Light and air'), others];
  expect(editor.takeOver.mock.calls).toEqual([[both]]);
  expect(row.content_text).toBe(serializeStoredRichText(both));
  expect(memo.draft).toBeUndefined();
});
