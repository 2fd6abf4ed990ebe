import { type RefObject, useEffect, useEffectEvent } from 'react';
import { flushSync } from 'react-dom';
import { registerPendingEdit } from '#renderer/documents/pending-saves.ts';
import type { NoteKeyboardNavigation } from '#renderer/editor/note-keyboard-navigation.tsx';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { takeNewNote } from '#renderer/notes/new-note.ts';
import { storeFirstLines } from './first-words.ts';
import type { TitleEditing } from './title-editing.ts';

/**
 * A new note gets the caret once its body can take it too: whoever types a title and goes on below it loses no letter.
 */
const BODY_WAIT_MS = 10_000;

interface TitleField {
  field: RefObject<HTMLTextAreaElement | HTMLInputElement | null>;
  navigation: NoteKeyboardNavigation | undefined;
  write: (title: string) => void;
  editing: TitleEditing;
}

/** Puts what was typed while a new note opened into its title and body, and the caret behind it. */
export function useFirstWords(noteId: string, { field, navigation, write, editing }: TitleField): void {
  const writeTitle = useEffectEvent(write);
  useEffect(() => {
    const note = takeNewNote(noteId);
    if (!note) return;
    const { accountId, words } = note;
    const giveUpAt = performance.now() + BODY_WAIT_MS;
    let frame = 0;
    let shown = words.title;
    const show = (title: string) => {
      // At once: the next key writes behind it.
      if (title !== shown) flushSync(() => writeTitle(title));
      shown = title;
    };
    let isOver = false;
    const end = () => {
      isOver = true;
      cancelAnimationFrame(frame);
      stopWaiting();
      return words.end();
    };
    const follow = () => {
      const typed = words.read();
      const [title = '', ...lines] = typed.split('\n');
      const isForBody = lines.length > 0;
      const focusBody = navigation?.focusBodyRef.current;
      const isBodyThere = !navigation || focusBody || performance.now() > giveUpAt;
      if (!isBodyThere || (words.isComposing() && !isForBody)) {
        show(title);
        frame = requestAnimationFrame(follow);
        return;
      }
      const isWritingHere = end();
      if (focusBody && isForBody) {
        show(title);
        void editing.finish();
        focusBody(lines.join('\n'));
        return;
      }
      show(typed);
      if (isWritingHere) field.current?.focus();
      else if (document.activeElement !== field.current) void editing.finish();
    };
    /** The note is left or deleted, or Orvo ends, before the body could take the words: the core writes them there. */
    const handIn = (keepTitle: (title: string) => void) => {
      const [title = '', ...lines] = words.read().split('\n');
      keepTitle(title);
      if (!storeFirstLines(accountId, noteId, lines)) return false;
      end();
      return true;
    };
    const stopWaiting = registerPendingEdit(() => handIn(show));
    frame = requestAnimationFrame(follow);
    return () => {
      if (isOver) return;
      // The field may show another note by now.
      handIn((title) => {
        if (title !== shown) editing.type(getAccountDataApi(accountId).lectureNotes, noteId, title);
      });
      end();
    };
  }, [noteId, field, navigation, editing]);
}
