/*
 * Checks against real folders that the watcher tells of changed pages in one go, keeps quiet about
 * files that the tree doesn't show, and still hears a folder that was deleted and made again. Each
 * test gets a new library and watcher, and `told` collects the page paths of every tree told.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { OpenAccounts } from '#main/foundation/room.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import type { WikiTreeNode } from '#shared/wiki/records.ts';
import { WIKI_TREE_DEBOUNCE_MS } from '../constants.ts';
import { saveWikiFile } from '../pages/wiki-files.ts';
import { PageWatcher } from './page-watcher.ts';

let library: TestLibrary;
let watcher: PageWatcher;
let told: string[][];

/**
 * Flattens a tree to its pages in the order shown; a folder counts only through what is in it.
 */
const names = (tree: readonly WikiTreeNode[]): string[] =>
  tree.flatMap(({ path, children }) => (children ? names(children) : path));

beforeEach(async () => {
  library = createTestLibrary();
  told = [];
  // Runs the work directly and never announces another account.
  const accounts = {
    runSelected: (work: () => unknown) => Promise.resolve(work()),
    onSelected: () => () => {},
  } as unknown as OpenAccounts;
  saveWikiFile('topic/old.md', 'Old');
  watcher = new PageWatcher(accounts, (tree) => told.push(names(tree)));
  // The constructor starts watching without anybody waiting for it, and a page written before the
  // watchers are up would go unheard.
  await pause(50);
});

afterEach(() => {
  watcher.stop();
  library.remove();
});

/**
 * Waits for exactly one tree, so three saves told one by one would not match.
 */
const heard = (pages: string[]) => vi.waitFor(() => expect(told).toEqual([pages]));

test('tells once of several changes, and of none that nobody sees', async () => {
  for (const page of ['a.md', 'b.md', 'topic/c.md']) saveWikiFile(page, 'Text');
  await heard(['topic/c.md', 'topic/old.md', 'a.md', 'b.md']);

  told = [];
  saveWikiFile('log.md', 'Log');
  mkdirSync(library.path('wiki/raw'));
  writeFileSync(library.path('wiki/raw/source.md'), 'Source');
  // Twice the delay, so that an unwanted telling would have arrived by now.
  await pause(2 * WIKI_TREE_DEBOUNCE_MS);
  expect(told).toEqual([]);
});

test('goes on hearing of a folder that was deleted and made anew at once', async () => {
  rmSync(library.path('wiki/topic'), { recursive: true });
  saveWikiFile('topic/new.md', 'New');
  await heard(['topic/new.md']);
  told = [];
  // The first telling could still come from the folder above; this one needs a watcher on the new
  // folder itself.
  saveWikiFile('topic/newer.md', 'Newer');
  await heard(['topic/new.md', 'topic/newer.md']);
});
