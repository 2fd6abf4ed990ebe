/*
 * Checks how two texts that went different ways from a common base are joined. A table of short
 * cases covers lines changed, added and deleted on one side or both; separate tests take a very
 * long line, marks and properties of an item, and two devices that keep exchanging their texts.
 * The cases are written in a small notation that `text` turns into blocks, for the input as well
 * as the expected result.
 */
import { expect, test } from 'vitest';
import { joinTexts } from './join-texts.ts';
import { lettersOf, type RichTextElement, type RichTextValue } from './value.ts';

/** "a:one b:two_words" are two lines with their ids. */
const text = (lines: string): RichTextValue =>
  lines
    .split(' ')
    .filter(Boolean)
    .map((line) => {
      // Nothing before the colon leaves the block without an `id` at all, as in ":abXdef", which
      // is what a second copy of a block looks like after joining.
      const [id = '', letters = ''] = line.split(':');
      return { type: 'p', ...(id && { id }), children: [{ text: letters.replaceAll('_', ' ') }] };
    });

// Each row holds the title, the base, the own text, the other text and the result. Where both
// wrote at the same place, the other's letters come first: "1x" and "1y" give "1yx". An empty base
// stands for two texts whose common beginning isn't known.
test.each([
  ['each changed another line', 'a:1 b:2', 'a:1x b:2', 'a:1 b:2y', 'a:1x b:2y'],
  ['one is further in the same line', 'a:1', 'a:1xyz', 'a:1xy', 'a:1xyz'],
  ['both wrote on in one line', 'a:1', 'a:1x', 'a:1y', 'a:1yx'],
  ['each changed another place of a line', 'a:abcdef', 'a:Xbcdef', 'a:abcde', 'a:Xbcde'],
  ['both changed the same place of a line', 'a:abcdef', 'a:abXdef', 'a:abYdef', 'a:abYdef :abXdef'],
  ['each deleted letters beside those of the other', 'a:abcdef', 'a:acdef', 'a:abdef', 'a:adef'],
  ['one changed letters that the other deleted', 'a:abcdef', 'a:abXdef', 'a:adef', 'a:abXdef'],
  [
    'one wrote before a word for which the other put one with the same letters',
    'a:a_work_b',
    'a:a_new_work_b',
    'a:a_worn_b',
    'a:a_new_worn_b',
  ],
  ['each wrote words of their own between two others', 'a:a__b', 'a:a_one_b', 'a:a_two_b', 'a:a_two_one_b'],
  [
    'nobody knows with what the two began',
    '',
    'a:They_began_here_1',
    'a:All_They_began_2',
    'a:All_They_began_2_here_1',
  ],
  [
    'nobody knows with what two different lines began',
    '',
    'a:heat_is_work',
    'a:cold_rest',
    'a:cold_rest :heat_is_work',
  ],
  ['each deleted a line', 'a:1 b:2 c:3', 'b:2 c:3', 'a:1 b:2', 'b:2'],
  ['a deleted line was changed by the other', 'a:1 b:2', 'a:1', 'a:1 b:2x', 'a:1 b:2x'],
  ['both added lines', 'a:1 b:2', 'a:1 c:3 d:4 b:2', 'a:1 b:2 e:5', 'a:1 c:3 d:4 b:2 e:5'],
  ['the other one is empty', 'a:1', 'a:1 b:2', 'z:', 'a:1 b:2'],
])('%s', (_, base, own, other, joined) => {
  expect(joinTexts({ base: text(base), own: text(own), other: text(other) })).toEqual(text(joined));
});

// The line has 8889 letters, and the other's two deletions lie between the own ones, so the
// changes alternate along it.
test('each deletes two letters far from each other in a long line, and all others stay', () => {
  const line = Array.from({ length: 2000 }, (_, word) => `${word}`).join('_');
  const without = (...places: number[]) =>
    text(`a:${[...line].filter((_, at) => !places.includes(at)).join('')}`);
  const joined = joinTexts({ base: text(`a:${line}`), own: without(2000, 7000), other: without(2300, 6700) });
  expect(joined).toEqual(without(2000, 2300, 6700, 7000));
});

// The tick and the bold word come from the own text, the words behind them and the link from the
// other. The other's `checked: false` equals the base, so it doesn't count as a change and can't
// undo the tick.
test('an item that is ticked, and in which a word becomes bold, while somebody writes in it', () => {
  const item = { type: 'p', id: 'a', listStyleType: 'todo', indent: 1 };
  const link = { type: 'a', url: 'https://orvo.example', children: [{ text: 'list' }] };
  const own = { ...item, checked: true, children: [{ text: 'Buy ' }, { text: 'milk', bold: true }] };
  const other = {
    ...item,
    checked: false,
    children: [{ text: 'Buy milk 🥛, see the ' }, link, { text: '' }],
  };
  const base = [{ ...item, checked: false, children: [{ text: 'Buy milk' }] }];
  expect(joinTexts({ base, own: [own], other: [other] } as never)).toEqual([
    {
      ...item,
      checked: true,
      children: [
        { text: 'Buy ' },
        { text: 'milk', bold: true },
        { text: ' 🥛, see the ' },
        link,
        { text: '' },
      ],
    },
  ]);
});

// In the first round the devices hold "minex" and "mineo", and the cloud keeps "minex". The second
// device then joins them to "mineox", while the first has yet to see the "o".
test('two devices on which one paragraph is written at once keep every letter, in one line', () => {
  const devices = ['x', 'o'].map((key) => ({ key, typed: 0, note: text('a:mine') }));
  let cloud = text('a:mine');
  for (let round = 0; round < 20; round++) {
    const base = cloud;
    for (const device of devices) {
      device.typed++;
      device.note = text(`a:${lettersOf(device.note[0] as RichTextElement)}${device.key}`);
    }
    // Only the later text stays there.
    cloud = devices[round % 2]?.note as RichTextValue;
    // `base` is the cloud's text from before this round, which both devices had typed on top of or
    // already joined.
    for (const device of devices) device.note = joinTexts({ base, own: cloud, other: device.note });
  }
  for (const { note } of devices) {
    expect(note).toHaveLength(1);
    const letters = lettersOf(note[0] as RichTextElement);
    for (const { key, typed } of devices) {
      // One letter of difference is allowed, because the last one typed on a device may not have
      // reached the other yet. The starting word "mine" contains neither key, so only typed
      // letters are counted.
      expect(Math.abs(letters.split(key).length - 1 - typed)).toBeLessThan(2);
    }
  }
});
