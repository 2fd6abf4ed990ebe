/*
 * Runs the way of files into a note on an editor with the real plugins: as placeholders, as
 * finished pictures, through undo and redo, and as refused uploads. No upload takes place; the
 * tests call fillPlaceholder with a made-up result. The map uploadingFiles belongs to the module
 * and is shared by all tests, so each has to leave it empty for those after it that look into it.
 */
import { createPlateEditor, type PlateEditor } from 'platejs/react';
import { expect, test } from 'vitest';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import { GfmEditorKit } from '../editable-kit.tsx';
import {
  fillPlaceholder,
  insertMedia,
  insertMediaAtCaret,
  MediaPlugin,
  uploadingFiles,
} from './media-plugin.ts';

/**
 * Stands for both files of the first test, so both pictures end up with the name 'a.png'.
 */
const uploaded = {
  fileRefId: '01a2cc52-aee1-7395-8000-000000000000',
  fileName: 'a.png',
  key: 'a.png',
  mimeType: 'image/png',
  name: 'a.png',
  originalName: 'a.png',
  size: 3,
  type: 'image/png',
  url: 'orvo-file:///01a2cc52-aee1-7395-8000-000000000000',
};

/**
 * Only name, type and size count for the limits; the content is zeros.
 */
function file(name: string, type: string, bytes = 3): File {
  return new File([new Uint8Array(bytes)], name, { type });
}

/**
 * The single empty paragraph is the block that an inserted picture may replace.
 */
function open(): PlateEditor {
  const value = [{ type: 'p', children: [{ text: '' }] }];
  return createPlateEditor({ plugins: GfmEditorKit, value, nodeId: {} }) as unknown as PlateEditor;
}

const kinds = (editor: PlateEditor) => editor.children.map(({ type }) => type);

test('undo takes back the picture and brings it again, never its placeholder', async () => {
  const editor = open();
  insertMedia(editor, [file('a.png', 'image/png'), file('b.png', 'image/png')], {
    at: [0],
    replaces: true,
  });
  expect(kinds(editor)).toEqual(['placeholder', 'placeholder']);
  // Lets the editor finish the change of the insertion first, so that filling comes later and
  // apart from it, as after a real upload.
  await new Promise((resolve) => setTimeout(resolve));
  for (const placeholder of [...editor.children])
    fillPlaceholder(editor, placeholder as RichTextElement, uploaded);
  expect(editor.children[0]).toMatchObject({ type: 'img', url: uploaded.url, name: 'a.png', isUpload: true });
  expect(editor.children[0]).not.toHaveProperty('mediaType');
  expect(uploadingFiles.size).toBe(0);
  const filled = editor.children;
  // One step takes back both pictures and brings the paragraph again, because removing it and
  // inserting them were one batch.
  editor.tf.undo();
  expect(kinds(editor)).toEqual(['p']);
  // Redo repeats the insertion, whose stored node fillPlaceholder has replaced with the finished
  // picture; otherwise placeholders would come back here.
  editor.tf.redo();
  expect(editor.children).toEqual(filled);
});

// 17 MB is above the 16 of a video, and four images are above three. In the last case each kind
// keeps its limit, but 3 images, a PDF, a text and a blob make 6 files, above the 5 in all.
test.each([
  [[file('a', 'video/mp4', 17 * 1024 ** 2)], { code: 413, data: { maxFileSize: '16MB' } }],
  [Array(4).fill(file('a', 'image/png')), { code: 402, data: { fileType: 'image', maxFileCount: 3 } }],
  [
    [...Array(3).fill(file('a', 'image/png')), ...['a.pdf', 'b.txt', 'c.zip'].map((name) => file(name, ''))],
    { code: 402, data: { fileType: null, maxFileCount: 5 } },
  ],
])('files that are too many or too large are refused together', (files, error) => {
  const editor = open();
  insertMedia(editor, files, {});
  expect(editor.getOption(MediaPlugin, 'error')).toMatchObject(error);
  expect(kinds(editor)).toEqual(['p']);
});

test('a picture that is pasted into code goes below it', () => {
  const editor = open();
  const lines = ['a', 'b'].map((text) => ({ type: 'code_line', children: [{ text }] }));
  editor.tf.setValue([{ type: 'code_block', children: lines }]);
  // The caret is in the first of two lines, so the test also shows that the picture goes below the
  // whole block and not between its lines.
  editor.tf.select([0, 0], { edge: 'end' });
  insertMediaAtCaret(editor, [file('a.png', 'image/png')]);
  expect(kinds(editor)).toEqual(['code_block', 'placeholder']);
  // This placeholder is never filled, and the next test reads the first file in the map.
  uploadingFiles.clear();
});

test('a picture that a page carries as text becomes a file', () => {
  const editor = open();
  const picture = { type: 'img', url: `data:image/png;base64,${btoa('abc')}`, children: [{ text: '' }] };
  // Only the picture with its content in the address becomes a placeholder; the one with a web
  // address stays an image.
  editor.tf.insertFragment([picture, { ...picture, url: 'https://a.b/c.png' }] as never);
  expect(kinds(editor)).toEqual(['placeholder', 'img']);
  const [file] = uploadingFiles.values();
  // The name comes from the type, and the 3 bytes are those of 'abc' after decoding, not the
  // longer base64 text.
  expect([file?.name, file?.type, file?.size]).toEqual(['image.png', 'image/png', 3]);
});
