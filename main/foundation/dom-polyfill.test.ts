/*
 * Runs the polyfill in the core's own environment and lets the editor framework turn HTML into
 * nodes, which needs the parser that the polyfill installs.
 */
import { createSlateEditor } from 'platejs';
import { expect, test } from 'vitest';
import { BaseEditorKit } from '#shared/rich-text/plugins.ts';
import { initDomPolyfill } from './dom-polyfill.ts';

test('the core reads HTML into rich text', () => {
  const kept = class {};
  // Stands for a global that exists already; the polyfill must leave it, on the first call and the
  // second.
  Object.assign(globalThis, { HTMLElement: kept });
  initDomPolyfill();
  initDomPolyfill();
  expect(globalThis).toHaveProperty('HTMLElement', kept);
  const editor = createSlateEditor({ plugins: BaseEditorKit });
  // A fragment without `<html>`, so the parser has to wrap it in a document first.
  const element =
    '<h2>Plan</h2><p>A <strong>bold</strong> <a href="https://example.com">link</a></p><li data-list-style-type="disc" data-indent="2">item</li>';
  const nodes = editor.api.html.deserialize({ element });
  expect(nodes).toMatchObject([
    { type: 'h2', children: [{ text: 'Plan' }] },
    {
      type: 'p',
      children: [
        { text: 'A ' },
        { text: 'bold', bold: true },
        { text: ' ' },
        { type: 'a', url: 'https://example.com' },
      ],
    },
    { type: 'p', indent: 2, listStyleType: 'disc', children: [{ text: 'item' }] },
  ]);
});
