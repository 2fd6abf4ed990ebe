/*
 * Puts a Plate editor on screen and connects it with what surrounds it: the registry of editors,
 * the note's title, the toolbar and the remembered caret. useReadOnlySwitch decides between
 * reading and writing, and most effects here are set up again when that answer or the editor
 * changes. Keys pressed in the text pass through onKeyDown, where the first helper that takes one
 * ends the chain. The empty-note hint is drawn by Placeholder, beside the document.
 */
import type { TElement } from 'platejs';
import { RangeApi } from 'platejs';
import { PlateContent, type PlateEditor, useEditorSelector } from 'platejs/react';
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isComposing } from '#renderer/kit/composing.ts';
import { focusAtOnce, readCaretBeforeKeys } from './caret.ts';
import { watchComposition } from './composition.ts';
import { moveToDocumentEdge } from './document-edges.ts';
import { leaveByTab } from './leave-by-tab.ts';
import { goOnWriting, leaveCaret } from './left-caret.ts';
import { EDITOR_CONTAINER_ATTRIBUTE, registerNoteEditor } from './note-editor-registry.ts';
import { type NoteKeyboardNavigation, useNoteKeyboardNavigation } from './note-keyboard-navigation.tsx';
import { drawDocumentDirectly } from './render-editable.tsx';
import { scrollToCaret } from './scroll-to-caret.ts';
import { skipSelectionScan } from './selection-scan.ts';
import { searchByLinkKey } from './toolbar/link-key.ts';
import { focusToolbar, isToolbarKey, leaveTimestampByKey } from './toolbar/reach-toolbar.ts';
import { EditorPlaceholderContext } from './views/editable-views.tsx';
import { writeBelowByClick, writeBelowByEnter } from './write-below.ts';
import { writeTyped } from './write-typed.ts';

/** Lets the screen around an editor switch between reading and writing. */
export interface ReadOnlySwitch {
  readOnly: boolean;
  toggleReadOnly(): void;
}

interface NoteEditorInnerProps {
  editor: PlateEditor;
  editorId: string;
  defaultReadOnly?: boolean;
  forceReadOnly?: boolean;
  placeholder?: string;
  label?: string;
  place?: string;
  onBlur?: () => void;
  className?: string;
  contentClassName?: string;
}

export function NoteEditorInner({
  editor,
  editorId,
  defaultReadOnly = false,
  forceReadOnly = false,
  placeholder,
  label,
  place = editorId,
  onBlur,
  className = '',
  contentClassName = '',
}: NoteEditorInnerProps) {
  const readOnly = useReadOnlySwitch(editor, defaultReadOnly, forceReadOnly);
  const navigation = useNoteKeyboardNavigation();
  const container = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const { t } = useTranslation('sidebar');
  const tabHandlers = useMemo(leaveByTab, []);
  // A switch between reading and writing registers a new entry: the cleanup removes the old one
  // first, then listeners hear of the new one.
  useEffect(() => registerNoteEditor(editorId, { editor, readOnly }), [editorId, editor, readOnly]);
  useFocusBody(editor, readOnly, navigation);
  // A new editor draws into an element of its own.
  useEffect(() => {
    if (!content.current) return;
    // Each call returns the function that undoes it, and all are undone before another editor's
    // element is set up.
    const stops = [
      skipSelectionScan(content.current),
      readCaretBeforeKeys(editor, content.current),
      watchComposition(editor, content.current),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [editor]);

  useEffect(() => {
    if (container.current && !readOnly) return writeBelowByClick(editor, container.current);
  }, [editor, readOnly]);

  // A layout effect ends while the text still has the focus.
  useLayoutEffect(() => {
    // Read now, because the ref may already be empty when the cleanup runs at unmount.
    const element = content.current;
    return () => leaveCaret({ place, editorId }, editor, element);
  }, [place, editorId, editor]);
  useEffect(() => {
    // Runs after the layout cleanup above, so on a change of place the old caret is left before
    // writing goes on at the new place.
    if (!readOnly) goOnWriting({ place, editorId }, editor);
  }, [place, editorId, editor, readOnly]);

  // The order matters: the toolbar key, the link key and the document edges are tried in read-only
  // notes too, while everything from writeBelowByEnter on needs a writable one.
  const onKeyDown = (event: KeyboardEvent) => {
    // Menus and fields in the text have keys of their own.
    if (event.target !== event.currentTarget) return;
    if (isToolbarKey(event)) {
      event.preventDefault();
      focusToolbar(editor);
      return;
    }
    if (searchByLinkKey(editor, readOnly, event)) return;
    if (moveToDocumentEdge(editor, event)) return;
    if (!readOnly && writeBelowByEnter(editor, event)) return;
    // Backspace at the very start of the text has nothing to delete, so it moves to the end of the
    // title instead. With the title "Plan" the caret lands at 4, behind the last letter.
    if (!navigation?.titleRef.current || readOnly || !isPlainBackspace(event) || !isAtStart(editor)) return;
    event.preventDefault();
    const title = navigation.titleRef.current;
    title.focus();
    title.setSelectionRange(title.value.length, title.value.length);
  };

  return (
    <EditorPlaceholderContext value={placeholder}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: keys of the controls in the text pass through */}
      <div
        className={`relative ${className}`}
        // What an input method composes is no text of the document yet, but hints must make room for it.
        onCompositionStart={({ currentTarget }) => currentTarget.toggleAttribute('data-composing', true)}
        onCompositionEnd={({ currentTarget }) => currentTarget.toggleAttribute('data-composing', false)}
        onKeyDown={(event) => leaveTimestampByKey(editor, event)}
        {...tabHandlers}
        ref={container}
        {...{ [EDITOR_CONTAINER_ATTRIBUTE]: editorId }}
      >
        <PlateContent
          aria-label={label ?? t('note')}
          aria-multiline
          className={`note-content select-text text-base leading-relaxed outline-none ${contentClassName}`}
          disableDefaultStyles
          onBlur={onBlur}
          onKeyDown={onKeyDown}
          readOnly={readOnly}
          ref={content}
          renderEditable={drawDocumentDirectly}
          role="textbox"
          scrollSelectionIntoView={scrollToCaret as never}
          style={{ whiteSpace: 'pre-wrap', wordWrap: 'break-word', position: 'relative' }}
        />
        {placeholder && <Placeholder text={placeholder} />}
      </div>
    </EditorPlaceholderContext>
  );
}

/** Beside the document instead of in it, where a block that changes its kind would keep it beneath its text. */
function Placeholder({ text }: { text: string }) {
  // Yields a boolean, so typing redraws the hint only when the note becomes empty or stops being
  // so. A single empty heading or list item doesn't count as empty, since the hint is laid out for
  // a plain paragraph.
  const isEmpty = useEditorSelector((editor) => {
    const [block] = editor.children;
    return editor.children.length === 1 && block?.type === 'p' && !block.listStyleType && isEmptyBlock(block);
  }, []);
  if (!isEmpty) return null;
  return (
    <div
      aria-hidden
      className="pointer-events-none absolute inset-x-0 top-0 in-data-composing:hidden py-1 text-base text-muted-foreground leading-relaxed"
    >
      {text}
    </div>
  );
}

function isEmptyBlock({ children }: TElement): boolean {
  // An inline element has no text of its own, so a block that begins with one isn't empty.
  return children.length === 1 && children[0]?.text === '';
}

function useReadOnlySwitch(editor: PlateEditor, defaultReadOnly: boolean, forceReadOnly: boolean): boolean {
  // defaultReadOnly counts only at the first render; a later change of it has no effect.
  const [isSwitchedOn, setIsSwitchedOn] = useState(defaultReadOnly);
  // What was once forced stays read-only until somebody decides to write.
  useEffect(() => {
    if (forceReadOnly) setIsSwitchedOn(true);
  }, [forceReadOnly]);
  // forceReadOnly is also read directly, because the effect above sets the state only after a
  // render that would still be writable.
  const readOnly = forceReadOnly || isSwitchedOn;
  useEffect(() => {
    const readOnlySwitch: ReadOnlySwitch = {
      readOnly,
      toggleReadOnly: () => {
        // While reading is forced, toggling does nothing; afterwards the first toggle allows
        // writing.
        if (!forceReadOnly) setIsSwitchedOn((isOn) => !isOn);
      },
    };
    // Written onto the editor object itself, so whoever holds the editor can read and toggle the
    // mode. The assignment alone redraws nothing.
    Object.assign(editor, readOnlySwitch);
  }, [editor, readOnly, forceReadOnly]);
  return readOnly;
}

function useFocusBody(
  editor: PlateEditor,
  readOnly: boolean,
  navigation: NoteKeyboardNavigation | undefined,
): void {
  useEffect(() => {
    if (!navigation || readOnly) return;
    // The caret is set before the text is written, so what was typed lands at the start of the
    // note; focus comes last.
    const focusBody = (typed = '') => {
      editor.tf.select(editor.api.start([]));
      writeTyped(editor, typed);
      focusAtOnce(editor);
    };
    navigation.focusBodyRef.current = focusBody;
    return () => {
      // Another editor may have put its own function here by now, and that one has to stay.
      if (navigation.focusBodyRef.current === focusBody) navigation.focusBodyRef.current = null;
    };
  }, [editor, readOnly, navigation]);
}

function isPlainBackspace(event: KeyboardEvent): boolean {
  const { key, shiftKey, ctrlKey, altKey, metaKey, nativeEvent } = event;
  // During a composition Backspace belongs to the input method, which shortens its own unfinished
  // text.
  return key === 'Backspace' && !shiftKey && !ctrlKey && !altKey && !metaKey && !isComposing(nativeEvent);
}

function isAtStart(editor: PlateEditor): boolean {
  const { selection } = editor;
  // An expanded selection doesn't count even if it begins at the start: there Backspace has text
  // to delete.
  return selection !== null && RangeApi.isCollapsed(selection) && editor.api.isStart(selection.anchor, []);
}
