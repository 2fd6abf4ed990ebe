import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { usePendingSave } from '#renderer/documents/pending-saves.ts';
import { useNoteKeyboardNavigation } from '#renderer/editor/note-keyboard-navigation.tsx';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { isComposing } from '#renderer/kit/composing.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { TitleEditing } from './title-editing.ts';
import { useFirstWords } from './use-first-words.ts';

/** The note's title, typed in place. Enter leads on to the note's body. */
export function NoteTitleBar({ noteId }: { noteId: string }) {
  const { t } = useTranslation(['modal', 'common', 'sidebar']);
  const { lectureNotes } = useAccountDataApi();
  const { getNoteTitle, setNoteTitleOptimistic, refreshTreeData } = useSidebar();
  const navigation = useNoteKeyboardNavigation();
  const ownField = useRef<HTMLTextAreaElement | HTMLInputElement>(null);
  const field = navigation?.titleRef ?? ownField;

  const onLost = useRef((_noteId: string) => {});
  onLost.current = () => {
    showErrorToast(t('sidebar:updateNoteError'));
    // The sidebar shows what was typed; it has to show again what is kept.
    void refreshTreeData();
  };
  const [editing] = useState(() => new TitleEditing((id) => onLost.current(id)));
  usePendingSave(
    () => editing.flush(),
    () => editing.unsaved(),
  );

  const savedTitle = getNoteTitle(noteId) ?? '';
  const [text, setText] = useState(savedTitle);
  // Before anything is painted: another note must not show under the title of the last one.
  useLayoutEffect(() => setText(editing.draftOf(noteId) ?? savedTitle), [editing, noteId, savedTitle]);
  const write = (typed: string) => {
    // It may grow to several lines, but pasted ones become one.
    const title = typed.replaceAll(/(?<!\s)\s*[\r\n]\s*/g, ' ');
    editing.type(lectureNotes, noteId, title);
    setText(title);
    setNoteTitleOptimistic(noteId, title.trim() === '' ? '' : title);
  };
  useFirstWords(noteId, { field, navigation, write, editing });

  // biome-ignore lint/correctness/useExhaustiveDependencies: leaving a note ends the editing of its title
  useEffect(() => () => void editing.finish(), [editing, noteId]);

  const grow = useCallback(() => {
    const element = field.current;
    if (!element) return;
    element.style.height = 'auto';
    element.style.height = `${element.scrollHeight}px`;
  }, [field]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the field grows with its text
  useLayoutEffect(grow, [grow, text]);
  useEffect(() => {
    const container = field.current?.parentElement;
    if (!container) return;
    let width = container.clientWidth;
    const observer = new ResizeObserver(() => {
      if (container.clientWidth === width) return;
      width = container.clientWidth;
      grow();
    });
    observer.observe(container);
    return () => observer.disconnect();
  }, [field, grow]);

  return (
    <textarea
      ref={field as React.RefObject<HTMLTextAreaElement>}
      rows={1}
      data-note-title
      value={text}
      aria-label={t('common:title')}
      placeholder={t('modal:titleDefault')}
      spellCheck={false}
      className="block w-full resize-none overflow-hidden bg-transparent font-bold text-[34px] leading-tight tracking-[-0.015em] outline-none placeholder:text-muted-foreground/75"
      onChange={({ target }) => write(target.value)}
      onBlur={() => void editing.finish()}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || isComposing(event.nativeEvent)) return;
        event.preventDefault();
        event.currentTarget.blur();
        navigation?.focusBodyRef.current?.();
      }}
    />
  );
}
