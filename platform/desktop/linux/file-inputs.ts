import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import path from 'node:path';
import type { Dialogs, FileFilter } from '../desktop.ts';
import type { AppWindow } from './window.ts';

/** What every desktop knows of file types, a line each: `50:image/png:*.png`. */
const KNOWN_TYPES = '/usr/share/mime/globs2';
const MOST_NAMED = 5;

/** What a page's field for files asks for. */
interface Question {
  accept: string;
  folders: boolean;
}

const READ_QUESTION = 'function () { return { accept: this.accept, folders: this.webkitdirectory } }';
const ASK_AGAIN = 'function () { this.showPicker() }';
const TELL_CANCELLED = "function () { this.dispatchEvent(new Event('cancel', { bubbles: true })) }";

/**
 * Answers the page's fields for files with Orvo's own dialog: the one of the browser speaks the browser's language, not the
 * desktop's, and belongs to no window.
 */
export function answerFileInputs(window: AppWindow, dialogs: Dialogs): void {
  const { session } = window.page;
  let isAsking = false;
  /** Whoever chooses twice mostly does so in the same place. */
  let folder = homedir();

  const answer = async (backendNodeId: number, multiple: boolean) => {
    const { object } = await session.send('DOM.resolveNode', { backendNodeId });
    const { objectId } = object;
    const ask = { objectId, functionDeclaration: READ_QUESTION, returnByValue: true };
    const { accept, folders } = (await session.send('Runtime.callFunctionOn', ask)).result.value as Question;
    const filters = await filtersOf(accept);
    let files: string[] | null;
    try {
      files = await dialogs.openFiles({ folder, filters, multiple, folders, parent: window });
    } catch (error) {
      console.warn('[Desktop] The browser asks for files from now on:', (error as Error).message);
      await session.send('Page.setInterceptFileChooserDialog', { enabled: false });
      const again = { objectId, functionDeclaration: ASK_AGAIN, userGesture: true };
      await session.send('Runtime.callFunctionOn', again);
      return;
    }
    if (window.isDestroyed()) return;
    if (files?.[0]) {
      folder = path.dirname(files[0]);
      await session.send('DOM.setFileInputFiles', { files, backendNodeId });
    } else await session.send('Runtime.callFunctionOn', { objectId, functionDeclaration: TELL_CANCELLED });
    // Else the page would keep the field, and what stood around it, for good.
    if (objectId) session.tell('Runtime.releaseObject', { objectId });
  };

  session.on('Page.fileChooserOpened', ({ backendNodeId, mode }) => {
    if (isAsking || backendNodeId === undefined) return;
    isAsking = true;
    answer(backendNodeId, mode === 'selectMultiple')
      .catch((error: Error) => console.warn('[Desktop] No file was chosen:', error.message))
      .finally(() => {
        isAsking = false;
      });
  });
  session.tell('Page.setInterceptFileChooserDialog', { enabled: true });
}

/** The accepted files, then all: a page's wish is no more than that. `accept` is a list like `.pdf,image/*`. */
async function filtersOf(accept: string): Promise<FileFilter[]> {
  const wishes = accept.split(',').map((wish) => wish.trim().toLowerCase());
  const types = wishes.filter((wish) => wish.includes('/'));
  const endings = wishes.filter((wish) => wish.startsWith('.')).map((wish) => wish.slice(1));
  if (types.length > 0) endings.push(...(await endingsOf(types)));
  const extensions = [...new Set(endings)].filter((ending) => /^[\w.+-]+$/.test(ending));
  if (extensions.length === 0) return [];
  const names = [...new Set(wishes.map(nameOf))];
  if (names.length > MOST_NAMED) names.splice(MOST_NAMED, Number.POSITIVE_INFINITY, '…');
  return [
    { name: names.join(', '), extensions },
    { name: '*', extensions: ['*'] },
  ];
}

/** `.pdf` and `application/pdf` both are "PDF". */
const nameOf = (wish: string) => (wish.endsWith('/*') ? wish : wish.replace(/^(\.|.*\/)/, '').toUpperCase());

/** None where the desktop knows no types: then every file is offered. */
async function endingsOf(types: string[]): Promise<string[]> {
  const known = await readFile(KNOWN_TYPES, 'utf8').catch(() => '');
  const isWanted = (type: string) =>
    types.some((wish) => (wish.endsWith('/*') ? type.startsWith(wish.slice(0, -1)) : type === wish));
  return [...known.matchAll(/^\d+:([^:]+):\*\.([^:\n]+)/gm)].flatMap(([, type = '', ending = '']) =>
    isWanted(type) ? [ending] : [],
  );
}
