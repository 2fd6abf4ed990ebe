import { afterEach, expect, test, vi } from 'vitest';
import type { Sender } from '#bridge/server/caller.ts';
import { connectPages } from '#bridge/server/events.ts';
import { MainPage } from '../windows/main-page.ts';
import { DeepLinkService } from './deep-links.ts';

// The connected pages outlive a test, so they are taken away after each one.
afterEach(() => connectPages(null));

test('every subscriber hears every link but those of advertisements, whatever the others do', () => {
  // With no main window, links only stay pending here, and the subscribers alone are observed.
  const links = new DeepLinkService({ get: () => null, onCreated: () => () => {}, tell() {} });
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const heard: string[] = [];
  links.subscribe((url) => heard.push(`first ${url}`));
  links.subscribe(() => {
    throw new Error('no link of mine');
  });
  const stop = links.subscribe((url) => heard.push(`last ${url}`));
  // Of two links in one command line only the first is handled, so b is missing from what was
  // heard.
  links.checkLaunchDeepLink(['node', 'main/entry.js', '--background', 'orvo://a', 'orvo://b']);
  links.handleDeepLink('orvo://marketing/whatever?x=1');
  stop();
  links.handleDeepLink('orvo://c');
  expect(heard).toEqual(['first orvo://a', 'last orvo://a', 'first orvo://c']);
  // The failing subscriber gets a and c, which makes two; the marketing link ends before it
  // reaches subscribers.
  expect(log).toHaveBeenCalledTimes(2);
});

test('a page that still loads hears everything once it listens, in order', () => {
  const heard: unknown[] = [];
  let isConnected = false;
  const send = (event: string, payload: unknown) => {
    if (!isConnected) throw new Error('The page is gone');
    heard.push([event, payload]);
  };
  const page = { id: 1, isDestroyed: () => false, send } as Sender;
  connectPages({ all: () => [page], main: () => page });
  const mainPage = new MainPage();
  mainPage.begins();
  mainPage.tell('app:deepLink', 'orvo://a');
  isConnected = true;
  mainPage.tell('app:newNote', undefined);
  // A connection alone isn't enough: messages wait until listens() is called.
  expect(heard).toEqual([]);
  mainPage.listens();
  mainPage.tell('app:deepLink', 'orvo://b');
  expect(heard).toEqual([
    ['app:deepLink', 'orvo://a'],
    ['app:newNote', undefined],
    ['app:deepLink', 'orvo://b'],
  ]);
});
