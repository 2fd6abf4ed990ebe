import { Hotkeys, isHotkey, type PointRef, type TElement } from 'platejs';
import { type PlateEditor, useEditorRef, useSelected } from 'platejs/react';
import {
  createContext,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useCallback,
  useContext,
  useDeferredValue,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { writeOn } from '../caret.ts';
import { withoutUndo } from '../collab-binding.ts';
import { EarlyField, type TextField } from '../early-field.tsx';
import { ComboboxContext, type ComboboxItem } from './combobox-context.ts';
import { defaultFilter } from './combobox-filter.ts';

interface InlineComboboxProps {
  /** The node that stands in the text while the menu is open. */
  element: TElement;
  trigger: string;
  filter?: typeof defaultFilter;
  /** Opens the list only once something is searched for. */
  hideWhenNoValue?: boolean;
  showTrigger?: boolean;
  /** Given, the search text is held outside. */
  value?: string;
  setValue?(value: string): void;
  children: ReactNode;
}

interface SearchField {
  trigger: string;
  showTrigger: boolean;
  input: RefObject<TextField | null>;
  onChange(text: string): void;
  onBlur(): void;
  onKeyDown(event: KeyboardEvent, input: TextField): void;
}

const SearchFieldContext = createContext<SearchField | undefined>(undefined);

/** A menu that opens in the text at a trigger character; what is typed after it searches the items. */
export function InlineCombobox({
  element,
  trigger,
  filter = defaultFilter,
  hideWhenNoValue = false,
  showTrigger = true,
  value,
  setValue,
  children,
}: InlineComboboxProps) {
  const editor = useEditorRef();
  const input = useRef<TextField>(null);
  const listId = useId();
  const [ownSearch, setOwnSearch] = useState('');
  const search = value ?? ownSearch;
  const setSearch = setValue ?? setOwnSearch;
  const [activeValue, setActiveValue] = useState<string>();
  const [items, setItems] = useState<readonly ComboboxItem[]>([]);
  const addItem = useCallback((item: ComboboxItem) => {
    setItems((known) => [...known, item]);
    return () => setItems((known) => known.filter((other) => other !== item));
  }, []);
  // The list follows when there is time, so that typing is never held up by it.
  const settledSearch = useDeferredValue(search);
  const find = (text: string) => {
    const shown = hideWhenNoValue && text === '' ? [] : items.filter((item) => filter(item, text));
    const usable = shown.filter((item) => !item.disabled);
    return { shown, usable, active: usable.find((item) => item.value === activeValue) ?? usable[0] };
  };
  const { shown, active } = find(settledSearch);
  const insertPoint = useInsertPoint(element);

  /** False when it was closed before. */
  const close = (): boolean => {
    const path = editor.api.findPath(element);
    if (path) withoutUndo(editor, () => editor.tf.removeNodes({ at: path }));
    return path !== undefined;
  };
  /** What was typed goes back into the text. */
  const cancel = () => {
    const at = insertPoint.current?.current;
    if (close() && at) editor.tf.insertText(trigger + (input.current?.value ?? search), { at });
  };
  useDeselected(cancel);

  const isOwn = !element.userId || element.userId === editor.meta.userId;
  useEffect(() => {
    // Typed, it has the keyboard already. After another draw of the page the editor is still placing its caret.
    if (!isOwn || document.activeElement === input.current) return;
    const timer = setTimeout(() => input.current?.focus());
    return () => clearTimeout(timer);
  }, [isOwn]);

  const choose = (item: ComboboxItem) => {
    if (item.disabled) return;
    close();
    if (item.focusEditor !== false) writeOn(editor);
    item.onClick?.();
  };
  const onKeyDown = (event: KeyboardEvent, field: TextField) => {
    if (event.nativeEvent.isComposing) return;
    // A key counts for what was typed, also when the list hasn't caught up yet.
    const { usable, active } = find(field.value);
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      const step = event.key === 'ArrowDown' ? 1 : -1;
      const index = active ? usable.indexOf(active) : -1;
      setActiveValue(usable.at((index + step) % usable.length)?.value);
    } else if (event.key === 'Enter') {
      if (active) choose(active);
    } else if (!leaveByKey(editor, event, field, close, cancel)) {
      return;
    }
    event.preventDefault();
  };

  const field: SearchField = {
    trigger,
    showTrigger,
    input,
    onChange: (text) => {
      setSearch(text);
      setActiveValue(undefined);
    },
    onBlur: cancel,
    onKeyDown,
  };
  const setActive = (item: ComboboxItem) => !item.disabled && setActiveValue(item.value);
  return (
    <ComboboxContext value={{ listId, search, shown, active, setActive, choose, addItem }}>
      <SearchFieldContext value={field}>{children}</SearchFieldContext>
    </ComboboxContext>
  );
}

/** The trigger character, and behind it the field for the search. */
export function InlineComboboxInput() {
  const editor = useEditorRef();
  const field = useContext(SearchFieldContext);
  const state = useContext(ComboboxContext);
  const place = useRef<HTMLSpanElement>(null);
  const [font, setFont] = useState('');
  useLayoutEffect(() => setFont(place.current ? getComputedStyle(place.current).font : ''), []);
  const frame = editor.api.toDOMNode(editor)?.parentElement;
  if (!field || !state || !frame) return null;
  const { active, listId, search } = state;
  const anchor = `--${CSS.escape(listId)}`;
  return (
    <>
      {field.showTrigger && field.trigger}
      {/* Gives the field the width of its text. */}
      <span aria-hidden className="invisible whitespace-pre" ref={place} style={{ anchorName: anchor }}>
        {search || '\u200B'}
      </span>
      {/* Lies over the text: in it, the editor would put its own caret into the place of the field's. */}
      {createPortal(
        <EarlyField
          attributes={{
            'aria-activedescendant': active && `${listId}-${active.value}`,
            'aria-autocomplete': 'list',
            'aria-controls': listId,
            'aria-expanded': 'true',
            'aria-label': 'Search commands',
            class:
              'absolute top-[anchor(top)] left-[anchor(left)] h-[anchor-size(height)] w-[anchor-size(width)] min-w-[1ch] bg-transparent outline-none',
            role: 'combobox',
            // What only gives the width is hidden, and would hide the field as well.
            style: `position-anchor: ${anchor}; position-visibility: always; font: ${font}`,
          }}
          kind="line"
          onBlur={field.onBlur}
          onInput={field.onChange}
          onKeyDown={field.onKeyDown}
          ref={field.input}
          value={search}
        />,
        frame,
      )}
    </>
  );
}

/** The keys that end the menu and lead back into the text; false for any other. */
function leaveByKey(
  editor: PlateEditor,
  event: KeyboardEvent,
  { selectionStart, selectionEnd, value }: TextField,
  close: () => void,
  cancel: () => void,
): boolean {
  const isKey = (key: string) => isHotkey(key, { byKey: true }, event);
  const isAtStart = selectionStart === 0 && selectionEnd === 0;
  const isAtEnd = selectionStart === value.length;
  if (isKey('backspace') && isAtStart) {
    close();
    writeOn(editor);
  } else if (isKey('escape')) {
    cancel();
    writeOn(editor);
  } else if ((isKey('left') && isAtStart) || (isKey('right') && isAtEnd)) {
    cancel();
    writeOn(editor);
    editor.tf.move({ distance: 1, reverse: event.key === 'ArrowLeft' });
  } else if (Hotkeys.isUndo(event) || Hotkeys.isRedo(event)) {
    close();
    if (Hotkeys.isUndo(event)) editor.tf.undo();
    else editor.tf.redo();
    writeOn(editor);
  } else {
    return false;
  }
  return true;
}

/** Where the typed text goes back to when the menu is cancelled; the place follows edits around it. */
function useInsertPoint(element: TElement): RefObject<PointRef | null> {
  const editor = useEditorRef();
  const point = useRef<PointRef | null>(null);
  useLayoutEffect(() => {
    const path = editor.api.findPath(element);
    const before = path && editor.api.before(path);
    if (!before) return;
    const ref = editor.api.pointRef(before);
    point.current = ref;
    return () => {
      ref.unref();
    };
  }, [editor, element]);
  return point;
}

/** Tells when the caret has left the menu's place in the text. */
function useDeselected(onDeselect: () => void): void {
  const isSelected = useSelected();
  const wasSelected = useRef(isSelected);
  useEffect(() => {
    if (wasSelected.current && !isSelected) onDeselect();
    wasSelected.current = isSelected;
  });
}
