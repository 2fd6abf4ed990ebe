import { type RefObject, useEffect, useEffectEvent } from 'react';
import { flushSync } from 'react-dom';
import type { NoteKeyboardNavigation } from '#renderer/editor/note-keyboard-navigation.tsx';
import { takeNewNote } from '#renderer/notes/new-note.ts';

/**
 * A new note gets the caret once its body can take it too: whoever types a title and goes on below it loses no letter.
 */
const BODY_WAIT_MS = 10_000;

interface TitleField {
  field: RefObject<HTMLTextAreaElement | HTMLInputElement | null>;
  navigation: NoteKeyboardNavigation | undefined;
  write: (title: string) => void;
  /** What the field does when it is left. */
  finish: () => void;
}

/** Puts what was typed while a new note opened into its title and body, and the caret behind it. */
export function useFirstWords(noteId: string, { field, navigation, write, finish }: TitleField): void {
  const writeTitle = useEffectEvent(write);
  const finishTitle = useEffectEvent(finish);
  useEffect(() => {
    const words = takeNewNote(noteId);
    if (!words) return;
    const giveUpAt = performance.now() + BODY_WAIT_MS;
    let shown = words.title;
    const show = (title: string) => {
      // At once: the next key writes behind it.
      if (title !== shown) flushSync(() => writeTitle(title));
      shown = title;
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
      const isWritingHere = words.end();
      if (focusBody && isForBody) {
        show(title);
        finishTitle();
        focusBody(lines.join('\n'));
        return;
      }
      show(typed);
      if (isWritingHere) field.current?.focus();
      else if (document.activeElement !== field.current) finishTitle();
    };
    let frame = requestAnimationFrame(follow);
    return () => {
      cancelAnimationFrame(frame);
      words.end();
    };
  }, [noteId, field, navigation]);
}
