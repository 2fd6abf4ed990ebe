import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo, useSyncExternalStore } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { dismissToast } from '#renderer/kit/toast.tsx';
import { richTextValueToMarkdown } from '#shared/rich-text/markdown.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { describeUnsaved } from './describe-unsaved.ts';
import { registerPendingSave } from './pending-saves.ts';
import { keepRevision, revisionsRead } from './revisions-read.ts';
import { showSaveFailure } from './save-failure-toast.tsx';
import { findTextKind } from './text-kinds.ts';
import { type ShownText, type TextKind, WrittenText } from './written-text.ts';

interface OpenText {
  accountId: AccountId;
  noteId: string;
  text: WrittenText;
}

/** The texts that are on screen, and those that were left before they could be saved. */
const open = new Map<string, OpenText>();

const keyOf = (kind: TextKind, accountId: AccountId, noteId: string) =>
  JSON.stringify([accountId, noteId, kind.name, kind.part]);

/** One text of a note, the same for every screen that shows it. */
function openText(kind: TextKind, accountId: AccountId, noteId: string): WrittenText {
  const key = keyOf(kind, accountId, noteId);
  const known = open.get(key)?.text;
  if (known) return known;
  const failureToast = `${kind.name}-save-${noteId}`;
  const text: WrittenText = new WrittenText(kind, getAccountDataApi(accountId), noteId, {
    onFailure(error) {
      console.error(`[WrittenText] Could not save the ${kind.name} of note ${noteId}:`, error);
      keepForNextPage(key, text);
      showSaveFailure(failureToast, error, () => void text.flush().catch(() => {}));
    },
    onRecovered() {
      sessionStorage.removeItem(UNSAVED_TEXT + key);
      dismissToast(failureToast);
      forget(key);
    },
    onSaved: (revision) => keepRevision(accountId, noteId, revision),
  });
  open.set(key, { accountId, noteId, text });
  const unsaved = sessionStorage.getItem(UNSAVED_TEXT + key);
  if (unsaved) text.resume(parseStoredRichText(unsaved));
  return text;
}

/** Unless it is still shown, or isn't saved yet. */
function forget(key: string): void {
  const text = open.get(key)?.text;
  if (text && text.holders === 0 && !text.draft) open.delete(key);
}

/** Saves one text now, if it is open; rejects when that fails. The user has been told then. */
export async function flushText(kind: TextKind, accountId: AccountId, noteId: string): Promise<void> {
  await open.get(keyOf(kind, accountId, noteId))?.text.flush();
}

/** The same for all open texts of a name. */
export async function flushTexts(name: string, accountId: AccountId, noteId: string): Promise<void> {
  const wanted = [...open.values()].filter(
    ({ text, ...place }) =>
      text.kind.name === name && place.accountId === accountId && place.noteId === noteId,
  );
  await Promise.all(wanted.map(({ text }) => text.flush()));
}

/** Shows what the store holds now, if the text is open. */
export async function readTextAgain(kind: TextKind, accountId: AccountId, noteId: string): Promise<void> {
  await open.get(keyOf(kind, accountId, noteId))?.text.read();
}

/** A text of a note, as the store has it or as the user is writing it; `shown` is there once it was read. */
export function useWrittenText(
  kind: TextKind,
  noteId: string,
): { text: WrittenText; shown: ShownText | undefined } {
  const accountId = useAccountId();
  const text = useMemo(() => openText(kind, accountId, noteId), [kind, accountId, noteId]);
  const shown = useSyncExternalStore(text.watch, text.getShown);

  useEffect(() => {
    const key = keyOf(kind, accountId, noteId);
    // Drawn once and left before this, it was forgotten.
    if (!open.has(key)) open.set(key, { accountId, noteId, text });
    text.holders++;
    if (text.holders === 1) void readOrTell(text, noteId);
    return () => {
      text.holders--;
      // The editor may hand in its last change a moment later.
      const saved = text.flush().then(() => text.flush());
      void saved.then(
        () => forget(key),
        () => {},
      );
    };
  }, [kind, accountId, noteId, text]);

  const { data: revisions } = useQuery(revisionsRead(accountId, noteId));
  useEffect(() => {
    if (revisions && text.isOlderThan(revisions)) void readOrTell(text, noteId);
  }, [revisions, text, noteId]);
  return { text, shown };
}

async function readOrTell(text: WrittenText, noteId: string): Promise<void> {
  try {
    await text.read();
  } catch (error) {
    console.error(`[WrittenText] Could not read note ${noteId}:`, error);
  }
}

registerPendingSave(
  () => Promise.all([...open.values()].map(({ text }) => text.flush().catch(() => {}))),
  () => {
    const unsaved = [...open.values()].filter(({ text }) => text.draft);
    return Promise.all(
      unsaved.map(({ accountId, noteId, text }) =>
        describeUnsaved(accountId, noteId, richTextValueToMarkdown(text.draft)),
      ),
    );
  },
);

const UNSAVED_TEXT = 'unsaved-text:';

/** The page may be loaded anew at any moment: for another language, or after a crash. */
function keepForNextPage(key: string, { draft }: WrittenText): void {
  if (!draft) return;
  try {
    sessionStorage.setItem(UNSAVED_TEXT + key, serializeStoredRichText(draft));
  } catch (error) {
    console.error('[WrittenText] An unsaved text is too long to outlive this page:', error);
  }
}

/** Goes on saving what the page before this one couldn't. */
for (const key of Object.keys(sessionStorage)) {
  if (!key.startsWith(UNSAVED_TEXT)) continue;
  const [accountId, noteId, name, part] = JSON.parse(key.slice(UNSAVED_TEXT.length));
  const kind = findTextKind(name, part);
  if (kind) openText(kind, accountId, noteId);
}
