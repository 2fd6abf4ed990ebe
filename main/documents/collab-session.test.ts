import { expect, test } from 'vitest';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { MeetingNotesCollabSession } from './collab-session.ts';

const text = (words: string): RichTextValue => [
  { type: 'p', id: 'same', children: [{ text: words }] },
  {
    type: 'p',
    id: 'same',
    children: [{ text: 'link ' }, { type: 'a', url: 'https://example.com', children: [{ text: 'x' }] }],
  },
  { type: 'blockquote', children: [{ text: 'quote' }] },
];
const open = (words: string) => MeetingNotesCollabSession.create('note', text(words), () => {});

test('the same text always begins as the same document, another text as one of another writer', async () => {
  const [one, again, other] = [await open('a'), await open('a'), await open('b')];
  one.connectRenderer(1);
  expect(again.connectRenderer(1)).toEqual(one.connectRenderer(1));
  expect(other.getSnapshot().clientIds).not.toEqual(one.getSnapshot().clientIds);
  expect([one.revision, one.id === again.id]).toEqual([0, false]);
  const ids = one.getContent().map(({ id }) => id);
  expect(new Set(ids).size).toBe(3);

  expect(one.connectedRendererIds.size).toBe(1);
  one.setContent(text('c'));
  expect(one.revision).toBe(1);
  expect(one.getContent().map(({ id }) => id)).toEqual(ids);
});

test('a long line gets links at both ends in a few steps, not in one for each letter', async () => {
  const words = 'some words '.repeat(700);
  const session = await MeetingNotesCollabSession.create(
    'note',
    [{ type: 'p', id: 'a', children: [{ text: `x${words}y` }] }],
    () => {},
  );
  const link = (letter: string) => ({ type: 'a', url: 'https://a.example', children: [{ text: letter }] });
  session.setContent([
    { type: 'p', id: 'a', children: [{ text: '' }, link('x'), { text: words }, link('y'), { text: '' }] },
  ]);
  expect(session.editor.api.string([0])).toBe(`x${words}y`);
  expect(session.editor.operations.length).toBeLessThan(20);
});
