/*
 * Checks the inbox's small conversions, from published notices, ages and rich text nodes to what
 * is shown. Components are rendered to a string, so no browser is needed.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { formatAge } from './notice-items.tsx';
import { RichText, type RichTextNode } from './rich-text.tsx';
import { feedLanguage, summaryOfPublished } from './use-announcements.ts';

// Vitest lifts this above the imports, so modules that use the bridge while loading, such as by
// subscribing to changes, find these stubs.
vi.mock('#bridge/client/window.ts', () => ({
  api: { accounts: { onChanged() {} }, desktopSync: { onStoreChanged() {} } },
  bootstrap: { services: new Set(), platform: 'linux' },
}));

// "de-AT" is cut to "de"; "zh-Hans" and "ja" fall back to "en". The id "7-en" loses its language
// and becomes "7".
test('a published notice shows in the windows that it is for, under the id that the list has', () => {
  expect(['ko', 'de-AT', 'zh-Hans', 'ja'].map(feedLanguage)).toEqual(['ko', 'de', 'en', 'en']);
  const window = { language: 'en', platform: 'darwin' };
  const published = { id: '7-en', locale: 'en', platforms: ['darwin'], title: 'New' };
  expect(summaryOfPublished(published, window)).toMatchObject({ id: '7', title: 'New' });
  expect(summaryOfPublished({ ...published, locale: 'ko' }, window)).toBeNull();
  expect(summaryOfPublished({ ...published, platforms: ['win32'] }, window)).toBeNull();
});

// 59 / 60 of a minute is 59 seconds, and -5 lies in the future. From 30 days on, the date replaces
// the count.
test.each([
  [59 / 60, 'just now'],
  [-5, 'just now'],
  [61, '1h'],
  [29 * 24 * 60, '29d'],
  [30 * 24 * 60, 'Jan 5'],
])('%i minutes ago', (minutes, expected) => {
  // Noon in local time, so the expected day holds in each time zone.
  const then = new Date(2026, 0, 5, 12);
  expect(formatAge(then.toISOString(), then.getTime() + minutes * 60_000)).toBe(expected);
});

// The number 3 gives both marks, the word "bold" none. An unknown heading tag becomes `h2`; an
// unknown type keeps its children in a `div`, or draws nothing without any.
test.each<[RichTextNode, RegExp]>([
  [{ type: 'text', text: 'Hi', format: 3 }, /^<em><strong>Hi<\/strong><\/em>$/],
  [{ type: 'text', text: 'Hi', format: 'bold' }, /^Hi$/],
  [{ type: 'heading', tag: 'h7', children: [{ type: 'text', text: 'Hi' }] }, /^<h2[^>]*>Hi<\/h2>$/],
  [{ type: 'list', listType: 'check', children: [{ type: 'listitem' }] }, /^<ul[^>]*><li><\/li><\/ul>$/],
  [{ type: 'banner', children: [{ type: 'text', text: 'Hi' }] }, /^<div>Hi<\/div>$/],
  [{ type: 'banner' }, /^$/],
])('%j', (node, expected) => {
  expect(renderToStaticMarkup(<RichText node={node} />)).toMatch(expected);
});
