/*
 * Checks the pure parsing behind the reel import: shortcodes from links, titles from page titles,
 * and the sound's address from a manifest. No window or network is needed for it.
 */
import { expect, test } from 'vitest';
import { parseInstagramShortcode } from './instagram-reel.ts';
import { parseDashAudioUrl, titleFromOgTitle } from './reel-page.ts';

// Null marks a link that must be refused. The refused ones cover an account page, a missing
// shortcode, an escaped slash, a foreign host and a link without its scheme.
test.each([
  ['https://www.instagram.com/reel/C1_a-b/?igsh=x', 'C1_a-b'],
  [' https://Instagram.com/ann/reel/C1/ ', 'C1'],
  ['https://www.instagram.com/ann/', null],
  ['https://www.instagram.com/reel/', null],
  ['https://www.instagram.com/reel/a%2Fb', null],
  ['https://example.com/reel/C1', null],
  ['instagram.com/reel/C1', null],
])('%s leads to the reel %s', (url, shortcode) => {
  if (shortcode) expect(parseInstagramShortcode(url)).toBe(shortcode);
  else expect(() => parseInstagramShortcode(url)).toThrow('invalid_url');
});

test.each([
  ['Ann on Instagram: "Leaves: why they fall"', 'Leaves: why they fall'],
  ['Ann: “ Leaves ” ', 'Leaves'],
  ['Leaves', 'Leaves'],
  ['Ann: ""', 'Instagram'],
  [null, 'Instagram'],
])('the page title %s gives the note "%s"', (ogTitle, title) => {
  expect(titleFromOgTitle(ogTitle)).toBe(title);
});

// Two things could mislead the search: the enclosing set bears the audio type too, and the film's
// address comes first.
test('of a manifest the sound is taken, not the picture', () => {
  const manifest = `<AdaptationSet mimeType="audio/mp4">
    <Representation id="1" mimeType="video/mp4"><BaseURL>https://a/film</BaseURL></Representation>
    <Representation id="2" codecs="mp4a" mimeType="audio/mp4"><SegmentBase/><BaseURL>https://a/sound?a=1&amp;b=2</BaseURL>`;
  expect(parseDashAudioUrl(manifest)).toBe('https://a/sound?a=1&b=2');
  expect(parseDashAudioUrl('<MPD/>')).toBeNull();
});
