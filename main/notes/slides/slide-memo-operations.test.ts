/*
 * Checks how slide memos move into a note's body, first as a plain conversion to blocks and then
 * through the registered operations against a test library. The handlers are registered once with
 * a mocked append, so each step of a test decides whether moved text really reaches the database.
 * Memos are written straight through the repository, and the count of those left shows whether a
 * move deleted them.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { OperationArguments, OperationName } from '#bridge/contract/contract.ts';
import { runOperation } from '#bridge/server/registry.ts';
import { extractPlainTextFromRichText } from '#shared/rich-text/plain-text.ts';
import { NoteComponentsRepository } from '../components/note-components-repository.ts';
import type { OpenDocuments } from '../open-documents.ts';
import { createTestLibrary, notesAlone, type TestLibrary } from '../test-library.ts';
import { setupSlideMemoHandlers, slideMemoSectionsToBlocks } from './slide-memo-operations.ts';

let library: TestLibrary;
const written = (text: string) => [{ type: 'p', id: 'block', children: [{ text }] }];

const append = vi.fn<OpenDocuments['appendUserContent']>();

beforeAll(() =>
  setupSlideMemoHandlers({
    openDocuments: { ...notesAlone.openDocuments, appendUserContent: append },
  }),
);
beforeEach(async () => {
  library = createTestLibrary();
  await library.addNote('note');
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  library.remove();
});

const call = <N extends OperationName>(name: N, ...args: OperationArguments<N>) =>
  runOperation({ sender: { id: 1, isDestroyed: () => false, send() {} } }, name, args);

async function addMemo(slideIndex: number, content: string | object[]): Promise<void> {
  // The `slidesComponentId` must equal the id passed to the calls below. No slides component with
  // that id is added, which is why the heading further down starts with the fallback "Slides".
  await new NoteComponentsRepository().createNoteComponent({
    note_id: 'note',
    component_type: 'slide_memo',
    title: 'Memo',
    metadata: JSON.stringify({ slidesComponentId: 'slides', slideIndex }),
    content_text: JSON.stringify(typeof content === 'string' ? written(content) : content),
  });
}
const memosLeft = async () =>
  (await new NoteComponentsRepository().getNoteComponentsByType('note', 'slide_memo')).length;

test('memos move under a heading for each slide, in the order of the slides', () => {
  const blocks = slideMemoSectionsToBlocks([
    { slideIndex: 10, heading: 'Ten', content: written('last') },
    { slideIndex: 3, heading: 'Three', content: written(' ') },
    { slideIndex: 2, heading: 'Two', content: written('first') },
  ]);
  // Slide 3 holds only a space and drops out before the dividers are placed, so one `hr` remains
  // between 2 and 10.
  expect(extractPlainTextFromRichText(blocks)).toBe('Two\nfirst\nTen\nlast');
  expect(blocks.map((block) => ('type' in block ? block.type : ''))).toEqual(['h3', 'p', 'hr', 'h3', 'p']);
  expect(JSON.stringify(blocks)).not.toContain('"id"');
});

test('memos are deleted only once their text is seen in the note', async () => {
  // A blank memo isn't worth keeping, yet a move still deletes it.
  await addMemo(1, ' ');
  expect(await call('slideMemos:hasMemos', 'note', 'slides')).toBe(false);
  expect(await call('slideMemos:moveIntoNoteMemo', 'note', 'slides', 'Slide')).toEqual({ success: true });
  expect(await memosLeft()).toBe(0);

  await addMemo(2, 'keep me');
  expect(await call('slideMemos:hasMemos', 'note', 'slides')).toBe(true);
  // This append succeeds but stores nothing, so the check that follows it finds no text and the
  // memo has to survive.
  append.mockResolvedValue();
  await expect(call('slideMemos:moveIntoNoteMemo', 'note', 'slides', 'Slide')).rejects.toThrow(
    'they were kept',
  );
  expect(await memosLeft()).toBe(1);

  // Now the blocks land in a stored body, which the move reads back before it deletes.
  append.mockImplementation(async (note_id, blocks) => {
    const body = {
      note_id,
      component_type: 'meeting_notes',
      title: 'Notes',
      content_text: JSON.stringify(blocks),
    };
    await new NoteComponentsRepository().createNoteComponent(body as never);
  });
  await call('slideMemos:moveIntoNoteMemo', 'note', 'slides', 'Slide');
  expect(append.mock.lastCall?.[1][0]).toMatchObject({ children: [{ text: 'Slides - Slide 2' }] });
  expect(await memosLeft()).toBe(0);

  // A crash left the memo although its text was there already.
  await addMemo(2, 'keep me');
  // Clearing forgets the earlier calls but keeps the implementation, so the next assertion counts
  // only the coming move.
  append.mockClear();
  await call('slideMemos:moveIntoNoteMemo', 'note', 'slides', 'Slide');
  expect(append).not.toHaveBeenCalled();
  expect(await memosLeft()).toBe(0);

  // What is written there later isn't, though it has no words.
  await addMemo(2, [{ type: 'img', url: 'orvo-media://a.png', children: [{ text: '' }] }]);
  // By words alone this memo is just the heading "Slides - Slide 2", which the body already holds,
  // so a comparison of plain text would skip the picture.
  await call('slideMemos:moveIntoNoteMemo', 'note', 'slides', 'Slide');
  expect(append).toHaveBeenCalledOnce();
});
