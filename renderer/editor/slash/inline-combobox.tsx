import { autoUpdate, flip, offset, shift, useFloating } from '@platejs/floating';
import { Hotkeys, isHotkey, type PointRef, type TElement } from 'platejs';
import { useEditorRef, useSelected } from 'platejs/react';
import {
  type ChangeEvent,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useDeferredValue,
  useEffect,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal, flushSync } from 'react-dom';
import { cn } from '#renderer/kit/class-names.ts';
import { FLOATING_SURFACE } from '#renderer/kit/overlay-styles.ts';
import { defaultFilter } from './combobox-filter.ts';
import { takeTypedAhead } from './typed-ahead.ts';

export interface ComboboxItem {
  value: string;
  label: string;
  group: string;
  keywords?: readonly string[];
  /** What the row shows. */
  content: ReactNode;
  focusEditor?: boolean;
  onClick(): void;
}

interface InlineComboboxProps {
  /** The node that stands in the text while the menu is open. */
  element: TElement;
  trigger: string;
  items: readonly ComboboxItem[];
  filter?: typeof defaultFilter;
}

/** A menu that opens in the text at a trigger character; what is typed after it searches the items. */
export function InlineCombobox({ element, trigger, items, filter = defaultFilter }: InlineComboboxProps) {
  const editor = useEditorRef();
  const input = useRef<HTMLInputElement>(null);
  const listId = useId();
  const [search, setSearch] = useState('');
  const [activeValue, setActiveValue] = useState<string>();
  // The list follows when there is time, so that typing is never held up by it.
  const settledSearch = useDeferredValue(search);
  const find = (text: string) => {
    const shown = items.filter((item) => filter(item, text));
    return { shown, active: shown.find((item) => item.value === activeValue) ?? shown[0] };
  };
  const { shown, active } = find(settledSearch);
  const insertPoint = useInsertPoint(element);

  /** False when it was closed before. */
  const close = (): boolean => {
    const path = editor.api.findPath(element);
    if (path) editor.tf.withoutSaving(() => editor.tf.removeNodes({ at: path }));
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
    if (!isOwn) return;
    // The editor is still placing its caret, and would take it out of the field again.
    const timer = setTimeout(() => {
      flushSync(() => setSearch(takeTypedAhead()));
      input.current?.focus();
    }, 0);
    return () => clearTimeout(timer);
  }, [isOwn]);

  const choose = (item: ComboboxItem) => {
    close();
    if (item.focusEditor !== false) editor.tf.focus();
    item.onClick();
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing) return;
    // A key counts for what was typed, also when the list hasn't caught up yet.
    const { shown, active } = find(event.currentTarget.value);
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      event.preventDefault();
      const step = event.key === 'ArrowDown' ? 1 : -1;
      const index = active ? shown.indexOf(active) : -1;
      setActiveValue(shown.at((index + step) % shown.length)?.value);
      return;
    }
    if (event.key === 'Enter') {
      event.preventDefault();
      if (active) choose(active);
      return;
    }
    const { selectionStart, selectionEnd, value } = event.currentTarget;
    const isAtStart = selectionStart === 0 && selectionEnd === 0;
    const isAtEnd = selectionStart === value.length;
    if (isHotkey('backspace', event) && isAtStart) {
      close();
      editor.tf.focus();
    } else if (isHotkey('escape', event)) {
      cancel();
      editor.tf.focus();
    } else if ((isHotkey('left', event) && isAtStart) || (isHotkey('right', event) && isAtEnd)) {
      cancel();
      editor.tf.focus();
      editor.tf.move({ distance: 1, reverse: event.key === 'ArrowLeft' });
    } else if (Hotkeys.isUndo(event) || Hotkeys.isRedo(event)) {
      close();
      if (Hotkeys.isUndo(event)) editor.tf.undo();
      else editor.tf.redo();
      editor.tf.focus();
    } else {
      return;
    }
    event.preventDefault();
  };

  const { refs, floatingStyles } = useFloating({
    placement: 'bottom-start',
    strategy: 'fixed',
    middleware: [offset(6), flip({ padding: 12 }), shift({ padding: 12 })],
    // A search makes the list shorter, and it must stay at its text.
    whileElementsMounted: autoUpdate,
  });

  return (
    <>
      <span
        className="relative inline-flex min-h-[1lh] items-baseline rounded-sm bg-muted px-1"
        ref={refs.setReference}
      >
        {trigger}
        <span className="relative">
          {/* Gives the field the width of its text. */}
          <span aria-hidden className="invisible whitespace-pre">
            {search || '\u200B'}
          </span>
          <input
            aria-activedescendant={active && `${listId}-${active.value}`}
            aria-autocomplete="list"
            aria-controls={listId}
            aria-expanded
            aria-label="Search commands"
            className="absolute top-0 left-0 h-full w-full min-w-[1ch] bg-transparent outline-none"
            onBlur={cancel}
            onChange={(event: ChangeEvent<HTMLInputElement>) => {
              setSearch(event.target.value);
              setActiveValue(undefined);
            }}
            onKeyDown={onKeyDown}
            ref={input}
            role="combobox"
            value={search}
          />
        </span>
      </span>
      {createPortal(
        <div
          className={cn('z-50 max-h-[288px] w-[300px] overflow-y-auto py-1', FLOATING_SURFACE)}
          id={listId}
          // A click must not take the focus out of the search field: that would close the menu first.
          onMouseDown={(event) => event.preventDefault()}
          ref={refs.setFloating}
          role="listbox"
          style={floatingStyles}
        >
          {shown.length === 0 && <p className="px-3 py-1.5 text-sm text-muted-foreground">No results</p>}
          <ComboboxGroups
            active={active}
            choose={choose}
            items={shown}
            listId={listId}
            setActive={setActiveValue}
          />
        </div>,
        document.body,
      )}
    </>
  );
}

interface ComboboxGroupsProps {
  items: readonly ComboboxItem[];
  active: ComboboxItem | undefined;
  listId: string;
  choose(item: ComboboxItem): void;
  setActive(value: string): void;
}

function ComboboxGroups({ items, active, listId, choose, setActive }: ComboboxGroupsProps) {
  const groups = Map.groupBy(items, (item) => item.group);
  return [...groups].map(([group, members]) => (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is no part of a list of options
    <div
      aria-label={group}
      className="px-1 py-1 not-last:border-b not-last:border-border"
      key={group}
      role="group"
    >
      <div aria-hidden className="px-2 py-1 text-xs font-medium text-muted-foreground">
        {group}
      </div>
      {members.map((item) => (
        <ComboboxRow
          choose={choose}
          id={`${listId}-${item.value}`}
          isActive={item === active}
          item={item}
          key={item.value}
          setActive={setActive}
        />
      ))}
    </div>
  ));
}

interface ComboboxRowProps {
  item: ComboboxItem;
  id: string;
  isActive: boolean;
  choose(item: ComboboxItem): void;
  setActive(value: string): void;
}

function ComboboxRow({ item, id, isActive, choose, setActive }: ComboboxRowProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (isActive) row.current?.scrollIntoView({ block: 'nearest' });
  }, [isActive]);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the search field keeps the focus and handles the keys
    <div
      aria-selected={isActive}
      className="flex h-8 items-center gap-2 rounded-md px-2 text-sm select-none aria-selected:bg-accent aria-selected:text-accent-foreground"
      id={id}
      onClick={() => choose(item)}
      onMouseMove={() => !isActive && setActive(item.value)}
      ref={row}
      role="option"
      tabIndex={-1}
    >
      {item.content}
    </div>
  );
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
