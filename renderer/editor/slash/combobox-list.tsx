import { autoUpdate, flip, offset, shift, useFloating } from '@platejs/floating';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { cn } from '#renderer/kit/class-names.ts';
import { FLOATING_SURFACE } from '#renderer/kit/overlay-styles.ts';
import { type ComboboxItem, useCombobox } from './combobox-context.ts';

/** The list, at the place in the text where it stands. */
export function InlineComboboxContent({ children }: { children: ReactNode }) {
  const { listId } = useCombobox();
  const { refs, floatingStyles } = useFloating({
    placement: 'bottom-start',
    strategy: 'fixed',
    middleware: [offset(6), flip({ padding: 12 }), shift({ padding: 12 })],
    // A search makes the list shorter, and it must stay at its text.
    whileElementsMounted: autoUpdate,
  });
  return (
    <>
      <span className="absolute inset-0 -z-10" ref={refs.setReference} />
      {createPortal(
        <div
          className={cn(
            'z-50 max-h-[288px] w-[300px] overflow-y-auto py-1 not-has-[[role=option],p]:hidden',
            FLOATING_SURFACE,
          )}
          id={listId}
          // A click must not take the focus out of the search field: that would close the menu first.
          onMouseDown={(event) => event.preventDefault()}
          ref={refs.setFloating}
          role="listbox"
          style={floatingStyles}
        >
          {children}
        </div>,
        document.body,
      )}
    </>
  );
}

/** Stands in the list while nothing else does. */
export function InlineComboboxEmpty({ children }: { children: ReactNode }) {
  const { shown } = useCombobox();
  if (shown.length > 0) return null;
  return <p className="px-3 py-1.5 text-sm text-muted-foreground">{children}</p>;
}

export function InlineComboboxGroup({ label, children }: { label?: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is no part of a list of options
    <div
      aria-label={label}
      className="hidden border-border border-b px-1 py-1 not-[:has(~_*_[role=option])]:border-b-0 has-[[role=option]]:block"
      role="group"
    >
      {children}
    </div>
  );
}

export function InlineComboboxGroupLabel({ children }: { children: ReactNode }) {
  return (
    <div aria-hidden className="px-2 py-1 text-xs font-medium text-muted-foreground">
      {children}
    </div>
  );
}

/** Shows while the search finds it. */
export function InlineComboboxItem({ children, ...item }: ComboboxItem & { children: ReactNode }) {
  const { listId, shown, active, addItem, setActive, choose } = useCombobox();
  const row = useRef<HTMLDivElement>(null);
  const own = useRef<ComboboxItem>(item);
  Object.assign(own.current, item);
  useLayoutEffect(() => addItem(own.current), [addItem]);
  const isActive = active === own.current;
  useEffect(() => {
    if (isActive) row.current?.scrollIntoView({ block: 'nearest' });
  }, [isActive]);
  if (!shown.includes(own.current)) return null;
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the search field keeps the focus and handles the keys
    <div
      aria-disabled={item.disabled || undefined}
      aria-selected={isActive}
      className="flex h-8 items-center gap-2 rounded-md px-2 text-sm select-none aria-disabled:opacity-45 aria-selected:bg-accent aria-selected:text-accent-foreground"
      id={`${listId}-${item.value}`}
      onClick={() => choose(own.current)}
      onMouseMove={() => !isActive && setActive(own.current)}
      ref={row}
      role="option"
      tabIndex={-1}
    >
      {children}
    </div>
  );
}
