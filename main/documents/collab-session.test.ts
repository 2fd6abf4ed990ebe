/*
 * Drives sessions directly, without windows or a database, and compares the text, ids and bytes
 * that come out. Several tests rest on one rule: the same note id and text begin as the same
 * document, so changes made in separate sessions can be joined. The others hold setContent and
 * append to small changes, and findBase to a base that passes nothing for deleted by mistake.
 */
import { NodeIdPlugin } from 'platejs';
import { expect, test } from 'vitest';
import { lettersOf, type RichTextValue } from '#shared/rich-text/value.ts';
import { MeetingNotesCollabSession } from './collab-session.ts';
import { digestOf } from './stored-document.ts';

/**
 * Two blocks share an id and the quote has none. A new document keeps 'same' for the first and
 * makes up 'block-1' and 'block-2' for the others.
 */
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
  // Equal bytes need an equal client id, which is why it is derived from the digest of note and
  // text; a random one would differ here.
  expect(again.connectRenderer(1)).toEqual(one.connectRenderer(1));
  expect(other.getSnapshot().clientIds).not.toEqual(one.getSnapshot().clientIds);
  // Writing the first text counts as no revision, for the session listens to the document only
  // afterwards.
  expect([one.revision, one.id === again.id]).toEqual([0, false]);
  const ids = one.getContent().map(({ id }) => id);
  expect(new Set(ids).size).toBe(3);

  expect(one.connectedRendererIds.size).toBe(1);
  one.setContent(text('c'));
  expect(one.revision).toBe(1);
  // The new value again brings one id twice and one not at all. setContent makes up none, so the
  // blocks have to keep those they had.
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
  // Slate empties this list in a microtask after a change, so it is read before anything is
  // awaited. The line has 7702 letters.
  expect(session.editor.operations.length).toBeLessThan(20);
});

test('what a newer version put between the words of a line stays there while the line is written on', async () => {
  const place = { type: 'place', where: 'Rome', children: [{ text: '' }] };
  const children = [{ text: 'Meet in ', bold: true as const }, place, { text: ' at noon' }];
  const { editor, value } = await MeetingNotesCollabSession.create(
    'note',
    [{ type: 'p', children }],
    () => {},
  );
  expect(value[0]?.children).toMatchObject(children);
  editor.tf.insertText('!', { at: editor.api.end([0]) });
  // Forced, it goes over all nodes and not just the changed ones, so a rule that drops unknown
  // elements would show.
  editor.tf.normalize({ force: true });
  expect(editor.children[0]?.children).toMatchObject([...children.slice(0, 2), { text: ' at noon!' }]);
});

test('the text isn’t looked through once more for the id of each line that comes into it', async () => {
  const session = await open('a');
  let looks = 0;
  session.editor.setOptions(NodeIdPlugin, { onDuplicateIdScan: () => looks++ });
  const lines = Array.from({ length: 300 }, (_, at) => ({ ...text('b')[0], id: `line-${at}` }) as never);
  session.setContent(lines);
  // The same 300 ids come a second time. The first lines keep theirs, the added ones need others:
  // 600 different ids in the end.
  session.append(lines, []);
  const ids = session.value.map(({ id }) => id);
  expect([ids[299], new Set(ids).size]).toEqual(['line-299', 600]);
  expect(looks).toBeLessThan(5);
});

// A row holds the common beginning, what two people make of it, and the parts that must stand in
// the joined text exactly once. The last row has no spaces to tell words apart by.
test.each([
  ['heat is work', ['1. heat is work.', 'All heat is work!'], ['1. ', 'All ', 'heat is work', '!']],
  [' heat  is work ', ['heat  is work so', 'and heat  is work'], ['heat  is work', 'so', 'and']],
  ['one two three four', ['1 two 3 four', 'one 2 three 4'], ['1', '2', '3', '4']],
  ['熱は仕事です', ['「熱は仕事です」', '・熱は仕事です。'], ['「', '」', '・', '。', '熱は仕事です']],
])(
  'what two people leave of "%s" while both change it in two places stands there once',
  async (start, lines, parts) => {
    const text = (line: string) => [{ type: 'p', id: 'a', children: [{ text: line }] }];
    const sessions = await Promise.all(
      lines.map(async (line) => {
        const session = await MeetingNotesCollabSession.create('note', text(start), () => {});
        session.setContent(text(line));
        expect(session.value.map(lettersOf)).toEqual([line]);
        return session;
      }),
    );
    // Taken before anything is joined, so that each holds the changes of one person. Joining a
    // session with its own document adds nothing.
    const documents = sessions.map(({ stored }) => stored);
    for (const session of sessions) for (const document of documents) session.joinDocument(document);
    const [joined, ...others] = sessions.map(({ value }) => value.map(lettersOf).join('\n'));
    expect(others).toEqual([joined]);
    // Two pieces mean that the part occurs once; a lost one would give one piece, a doubled one
    // three.
    for (const part of parts) expect(joined?.split(part)).toHaveLength(2);
  },
);

test('somebody who began long ago with a text that was saved here hundreds of times since has deleted nothing of the new words', async () => {
  const line = (words: string): RichTextValue => [{ type: 'p', id: 'a', children: [{ text: words }] }];
  const session = await MeetingNotesCollabSession.create('note', line('begun'), () => {});
  const save = () => {
    const stored = JSON.stringify(session.value);
    session.rememberText(stored, session.value);
    return digestOf(stored);
  };
  const begun = save();
  // More than the 200 texts that a session remembers. At 201 it drops 50 of the older ones, but
  // never the first, which is the one needed below.
  for (let word = 0; word < 500; word++) {
    session.setContent(line(`begun${' new'.repeat(word + 1)}`));
    save();
  }
  const theirs = line('begun elsewhere');
  // Whether they can tell with which text they have begun, or not.
  for (const seen of [[begun], ['another'], []]) {
    // Without a known digest the newest text counts of which theirs lacks nothing. All later ones
    // hold 'new', so 'begun' is left.
    expect(session.findBase(theirs, seen).map(lettersOf)).toEqual(['begun']);
  }
  // This one lacks 'begun' as well, so no text fits and the base is empty.
  expect(session.findBase(line('of their own'), [])).toEqual([]);
});
