/*
 * Pins down how the components of a note are ordered, read, merged and judged empty, and how
 * references inside them to images and slides are found or changed. The inputs are small literal
 * components, many with contents that are blank, malformed or of the wrong type, since stored text
 * has to be read whatever it holds. Where a test uses `toBe` on a string, the stored text must
 * match to the letter.
 */
import { expect, test } from 'vitest';
import { findDisplayComponentByType, sortNoteComponentsForDisplay } from './component-order.ts';
import { getNoteComponentPlainText } from './component-text.ts';
import { editorMediaReferenceIds, readableEditorMediaReferenceIds } from './editor-media.ts';
import { isNoteEmptyForCleanup } from './empty-note.ts';
import { findNoteMemoComponent, mergeNoteMemoContents } from './note-memo.ts';
import { listSlideMemos, parseSlideCommentMetadata, repointSlidesReference } from './slide-annotations.ts';

const paragraph = (text: string) => JSON.stringify([{ type: 'p', children: [{ text }] }]);
const [IMAGE, OTHER] = ['0190b0a0-0000-7000-8000-00000000000a', '0190b0a0-0000-7000-8000-00000000000b'];

test('components come in display order, those without a number last', () => {
  const components = [
    { id: 'c', component_type: 'summary' },
    { id: 'b', component_type: 'summary', title: 'B', display_order: 1 },
    { id: 'a', component_type: 'summary', title: 'a', display_order: 1 },
    { id: 'd', component_type: 'memo', title: 'z', display_order: 1 },
  ];
  // Three components share number 1: the memo leads although its title sorts last, and "B" stands
  // before "a", which an order that ignores case would turn round.
  expect(sortNoteComponentsForDisplay(components).map(({ id }) => id)).toEqual(['d', 'b', 'a', 'c']);
  expect(findDisplayComponentByType(components, 'summary')?.id).toBe('b');
});

test('the memo of a note is the written legacy memo, else its meeting notes', () => {
  const memo = (content_text: string) => ({ component_type: 'memo', content_text });
  const notes = { component_type: 'meeting_notes', content_text: '' };
  // Text in the old memo outweighs the notes, although these come first in the list.
  expect(findNoteMemoComponent([notes, memo(paragraph('old'))])?.component_type).toBe('memo');
  expect(findNoteMemoComponent([notes, memo(paragraph(''))])).toBe(notes);
  // Without meeting notes even a blank memo is returned, so the caller still gets the component
  // that exists.
  expect(findNoteMemoComponent([memo(' ')])?.component_type).toBe('memo');

  expect(mergeNoteMemoContents(paragraph('a'), paragraph('b'))).toBe(
    '[{"type":"p","children":[{"text":"a"}]},{"type":"p","children":[{"text":"b"}]}]',
  );
  // A side with nothing but blanks adds no empty paragraph; the other comes back as the very
  // string it was.
  expect(mergeNoteMemoContents(paragraph(' '), paragraph('b'))).toBe(paragraph('b'));
  // Equal texts are not doubled, so merging the same content again changes nothing.
  expect(mergeNoteMemoContents(paragraph('a'), paragraph('a'))).toBe(paragraph('a'));
});

// Slides, recordings and routine output count by being there, even with null or empty text; the
// other types listed count by what their text holds.
test.each([
  ['slides', null, false],
  ['recording', null, false],
  ['transcript', '[]', true],
  ['transcript', '[{"originalText":"hi"}]', false],
  ['meeting_notes', paragraph(''), true],
  ['summary', paragraph('text'), false],
  ['slide_comment', '  ', true],
  ['routine_output', '', false],
])('a note with only %s holding %s is empty: %s', (component_type, content_text, isEmpty) => {
  expect(isNoteEmptyForCleanup([{ component_type, content_text }])).toBe(isEmpty);
});

test('image references are found at any depth, and broken ones refused', () => {
  const image = { type: 'img', url: `orvo-file:///${IMAGE}`, children: [{ text: '' }] };
  const nested = JSON.stringify([image, { text: `see (orvo-file:///${OTHER}) and ${IMAGE}` }, image]);
  // The first image occurs several times but is listed once, and the ids keep the order in which
  // they first appear.
  expect(editorMediaReferenceIds(nested)).toEqual([IMAGE, OTHER]);
  // Text that isn't JSON is searched too, here a Markdown image.
  expect(editorMediaReferenceIds(`![](orvo-file:///${OTHER})`)).toEqual([OTHER]);

  // Capital letters in the id make the first reference invalid: the strict reader throws for the
  // whole text, the lenient one skips it and still finds the second.
  const broken = `orvo-file:///${IMAGE.toUpperCase()} orvo-file:///${OTHER}`;
  expect(() => editorMediaReferenceIds(broken)).toThrow('invalid_editor_media_reference');
  expect(readableEditorMediaReferenceIds(broken)).toEqual([OTHER]);
  // Nesting of 102 lists goes past the depth limit, which has an error of its own.
  const deep = `${'['.repeat(102)}"orvo-file:///${IMAGE}"${']'.repeat(102)}`;
  expect(() => editorMediaReferenceIds(deep)).toThrow('editor_media_content_too_deep');
});

test('memos and comments follow their slides', () => {
  const memo = (slideIndex: unknown, slidesComponentId = 'slides') => ({
    component_type: 'slide_memo',
    metadata: JSON.stringify({ slidesComponentId, slideIndex, contentFormat: 'x' }),
  });
  // The index stored as text and the memo of other slides drop out; the two on page 1 keep their
  // given order, ahead of page 3.
  const components = [memo(3), memo('1'), memo(1), memo(2, 'others'), memo(1)];
  expect(listSlideMemos(components, 'slides').map(({ component }) => component)).toEqual([
    components[2],
    components[4],
    components[0],
  ]);
  // Without `y` the place is incomplete, so the result is null and not a partial key.
  expect(parseSlideCommentMetadata('{"slidesComponentId":"s","slideIndex":1,"x":0.5}')).toBeNull();

  const copies = new Map([['slides', 'copy']]);
  expect(repointSlidesReference('{"slidesComponentId":"slides","slideIndex":1}', copies)).toBe(
    '{"slidesComponentId":"copy","slideIndex":1}',
  );
  // Metadata that can't be parsed is handed back unchanged.
  expect(repointSlidesReference('[not json', copies)).toBe('[not json');
});

test('plain text of each kind of component', () => {
  const text = (component_type: string, content_text: string) =>
    getNoteComponentPlainText({ component_type, content_text });
  expect(text('summary', paragraph('Hello'))).toBe('Hello');
  expect(
    text('transcript', '[{"createdAt":0,"originalText":"one"},{"createdAt":1,"originalText":"two"}]'),
  ).toBe('one\ntwo');
  expect(text('transcript', 'not a list')).toBe('not a list');
});
