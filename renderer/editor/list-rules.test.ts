/*
 * Checks that a marker and a space turn a paragraph into a list item, and that the same marker
 * typed again there leaves the item as it was.
 */
import { createPlateEditor } from 'platejs/react';
import { expect, test } from 'vitest';
import { GfmEditorKit } from './editable-kit.tsx';

test.each([
  ['-', 'disc'],
  ['1.', 'decimal'],
  ['[]', 'todo'],
])('"%s" begins a list, and leaves an item of that list as it is', (marker, listStyleType) => {
  const editor = createPlateEditor({
    plugins: GfmEditorKit,
    value: [{ type: 'p', children: [{ text: '' }] }],
  });
  editor.tf.select([0], { edge: 'start' });
  const type = (text: string) => {
    for (const letter of text) editor.tf.insertText(letter);
  };
  // The first round starts the list, the second types into its empty item; both must end alike.
  for (let time = 0; time < 2; time++) {
    type(`${marker} `);
    expect(editor.children).toMatchObject([{ listStyleType, children: [{ text: '' }] }]);
  }
  type('bread');
  expect(editor.children).toMatchObject([{ listStyleType, children: [{ text: 'bread' }] }]);
});
