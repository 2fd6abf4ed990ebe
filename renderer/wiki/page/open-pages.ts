import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { api } from '#bridge/client/window.ts';
import { registerPendingSave } from '#renderer/documents/pending-saves.ts';
import { showSaveFailure } from '#renderer/documents/save-failure-toast.tsx';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { dismissToast } from '#renderer/kit/toast.tsx';
import { type OtherTextStore, type PageState, PageText } from './page-text.ts';

interface OpenPage {
  accountId: AccountId;
  text: PageText;
}

/** The pages that are on screen, and those that were left before they could be saved: each in its own account. */
const open = new Map<string, OpenPage>();

const keyOf = (accountId: AccountId, path: string) => JSON.stringify([accountId, path]);

function openPage(accountId: AccountId, path: string): PageText {
  const key = keyOf(accountId, path);
  const known = open.get(key)?.text;
  if (known) return known;
  const text = new PageText(path, getAccountDataApi(accountId).wiki, otherTextStore(key));
  open.set(key, { accountId, text });
  return text;
}

function otherTextStore(key: string): OtherTextStore {
  const name = `wiki-other-text:${key}`;
  return {
    read: () => sessionStorage.getItem(name),
    write(text) {
      try {
        if (text === null) sessionStorage.removeItem(name);
        else sessionStorage.setItem(name, text);
      } catch (error) {
        console.warn('[Wiki] The other text of a page is too long to be kept:', error);
      }
    },
  };
}

/** A page as the wiki has it, or as the user is writing it. */
export function useWikiPage(accountId: AccountId, path: string): { text: PageText; state: PageState } {
  const text = useMemo(() => openPage(accountId, path), [accountId, path]);
  const state = useSyncExternalStore(text.watch, text.getState);
  useEffect(() => {
    const key = keyOf(accountId, path);
    // Drawn once and left before this, it was forgotten.
    if (!open.has(key)) open.set(key, { accountId, text });
    text.holders++;
    void text.read();
    return () => {
      text.holders--;
      // The editor may hand in its last change a moment later.
      const saved = text.flush().then(() => text.flush());
      void saved.then(
        () => forget(key),
        (error) => tellOfFailure(key, text, error),
      );
    };
  }, [accountId, path, text]);
  return { text, state };
}

function forget(key: string): void {
  if (open.get(key)?.text.holders === 0) open.delete(key);
}

/** Its page can't do so any more. */
function tellOfFailure(key: string, text: PageText, error: unknown): void {
  const toast = `wiki-save-${key}`;
  showSaveFailure(toast, error, () => void text.flush().catch(() => {}));
  const stop = text.watch(() => {
    if (text.getState().hasSaveFailed) return;
    stop();
    dismissToast(toast);
    forget(key);
  });
}

const pagesOf = (accountId: AccountId) =>
  [...open.values()].filter((page) => page.accountId === accountId).map(({ text }) => text);

api.wiki.onTreeChanged(({ accountId }) => {
  for (const text of pagesOf(accountId)) if (text.holders > 0) void text.read();
});

/** Before all pages are deleted: what was typed would bring its page back. */
export async function savePages(accountId: AccountId): Promise<void> {
  await Promise.allSettled(pagesOf(accountId).map((text) => text.flush()));
}

export function dropPages(accountId: AccountId): void {
  for (const text of pagesOf(accountId)) text.drop();
}

registerPendingSave(
  () => Promise.allSettled([...open.values()].map(({ text }) => text.flush())),
  () =>
    [...open.values()].flatMap(({ text }) =>
      text.draft === undefined ? [] : [{ title: text.path, markdown: text.draft }],
    ),
);
