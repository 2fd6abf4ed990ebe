/*
 * Checks that withoutOutsidePictures keeps a picture that carries its own bytes and turns one
 * given by address into text.
 */
import { expect, test } from 'vitest';
import { withoutOutsidePictures } from './ai.ts';

test('a model’s provider loads no address that a plugin names as a picture', () => {
  const picture = (image_url: unknown) => ({ type: 'image_url', image_url });
  const [own, theirs] = ['data:image/png;base64,AA', 'https://example.com/?notes'];
  const words = { type: 'text', text: 'What is this?' };
  const ask = (...content: unknown[]) => ({ role: 'user', content });
  const plain = { role: 'system', content: 'Be brief.' };
  // The outside address comes once inside an object and once as a bare string, since both forms
  // are read.
  expect(
    withoutOutsidePictures([
      plain,
      ask(words, picture({ url: own }), picture({ url: theirs }), picture(theirs)),
    ]),
  ).toEqual([
    plain,
    ask(words, picture({ url: own }), { type: 'text', text: theirs }, { type: 'text', text: theirs }),
  ]);
});
