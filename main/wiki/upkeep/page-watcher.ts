import { type FSWatcher, watch } from 'node:fs';
import { readdir } from 'node:fs/promises';
import path from 'node:path';
import type { OpenAccounts } from '#main/foundation/room.ts';
import type { WikiTreeNode } from '#shared/wiki/records.ts';
import { WIKI_TREE_DEBOUNCE_MS } from '../constants.ts';
import { canChangeTree, ensureWikiRoot, getWikiTree, isHiddenName } from '../pages/wiki-files.ts';

/** Tells of changes to the pages on screen, whoever makes them: the agent, a window, or a program of the user's. */
export class PageWatcher {
  readonly #accounts: OpenAccounts;
  readonly #tell: (tree: WikiTreeNode[]) => void;
  readonly #stopListening: () => void;
  #watchers: FSWatcher[] = [];
  #timer: NodeJS.Timeout | undefined;
  /** Each look at the folders takes the place of the one before. */
  #look = 0;
  #hasEnded = false;

  /** `tell` runs in the notes of the account on screen. */
  constructor(accounts: OpenAccounts, tell: (tree: WikiTreeNode[]) => void) {
    this.#accounts = accounts;
    this.#tell = tell;
    this.#stopListening = accounts.onSelected(() => void this.#watchSelected());
    void this.#watchSelected();
  }

  stop(): void {
    this.#hasEnded = true;
    this.#stopListening();
    clearTimeout(this.#timer);
    for (const watcher of this.#watchers.splice(0)) watcher.close();
  }

  async #watchSelected(): Promise<void> {
    clearTimeout(this.#timer);
    await this.#run(async () => this.#watchAnew());
  }

  async #tellTree(): Promise<void> {
    await this.#run(async () => {
      // Before the pages are read: what changes from then on is told by the new watchers.
      await this.#watchAnew();
      const tree = await getWikiTree();
      if (!this.#hasEnded) this.#tell(tree);
    });
  }

  async #run(work: () => Promise<void>): Promise<void> {
    try {
      await this.#accounts.runSelected(work);
    } catch (error) {
      console.warn('[WikiFileWatcher] Skipped tree broadcast:', error);
    }
  }

  /**
   * One watcher for each folder. Node's own for whole trees watches every page as well, and goes deaf for a folder that is
   * deleted and made again at once, as programs do that exchange files between computers.
   */
  async #watchAnew(): Promise<void> {
    const look = ++this.#look;
    const root = await ensureWikiRoot();
    const watchers: FSWatcher[] = [];
    const watchFolder = async (place: string): Promise<void> => {
      const folder = path.join(root, place);
      const watcher = this.#watchFolder(folder, place);
      if (!watcher) return;
      watchers.push(watcher);
      const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
      const folders = entries.filter((entry) => entry.isDirectory() && !isHiddenName(entry.name));
      await Promise.all(folders.map(({ name }) => watchFolder(`${place}${name}/`)));
    };
    await watchFolder('');
    const isLatest = look === this.#look && !this.#hasEnded;
    for (const watcher of isLatest ? this.#watchers : watchers) watcher.close();
    if (isLatest) this.#watchers = watchers;
  }

  #watchFolder(folder: string, place: string): FSWatcher | undefined {
    if (this.#hasEnded) return undefined;
    try {
      return watch(folder, (_event, name) => {
        if (name !== null && canChangeTree(place + name)) this.#tellSoon();
      }).on('error', (error) => this.#giveUp(error));
    } catch (error) {
      // It was deleted just now; the folder above tells of that.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') this.#giveUp(error);
      return undefined;
    }
  }

  #tellSoon(): void {
    clearTimeout(this.#timer);
    if (!this.#hasEnded) this.#timer = setTimeout(() => void this.#tellTree(), WIKI_TREE_DEBOUNCE_MS);
  }

  /** The computer has no watchers left, for example. */
  #giveUp(error: unknown): void {
    if (this.#hasEnded) return;
    console.error('[WikiFileWatcher] Watcher error, stopping:', error);
    this.stop();
  }
}
