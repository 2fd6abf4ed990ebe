import { useLayoutEffect, useRef } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import { lastInputWasTab } from '#renderer/kit/last-input.ts';
import { isInOverlay } from '#renderer/kit/return-focus.ts';

/** The marks of the sidebar's and the interface kit's pieces. */
const KIT_PIECE = '[data-sidebar], [data-slot]';

/** Names a folder or note in its row. The caller owns the text. */
export function InlineInput({
  value,
  onChange,
  onSubmit,
  onCancel,
  placeholder,
  className,
}: {
  value: string;
  onChange: (text: string) => void;
  onSubmit: () => void;
  onCancel: () => void;
  placeholder?: string;
  className?: string | undefined;
}) {
  const field = useRef<HTMLInputElement>(null);

  useLayoutEffect(() => {
    const takeFocus = () => {
      if (document.activeElement === field.current) return;
      field.current?.focus();
      field.current?.select();
    };
    // A menu that led here gives the focus back to its button first. After a key the next one is a letter of the name already.
    if (document.activeElement && !isInOverlay(document.activeElement)) takeFocus();
    const frame = requestAnimationFrame(takeFocus);
    return () => cancelAnimationFrame(frame);
  }, []);

  return (
    <input
      ref={field}
      value={value}
      placeholder={placeholder}
      aria-label={placeholder}
      spellCheck={false}
      className={cn(
        'h-6 w-full min-w-0 rounded-sm bg-sidebar-accent px-1 text-sm outline-none placeholder:text-muted-foreground',
        className,
      )}
      onChange={(event) => onChange(event.target.value)}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        // Enter may only choose what an input method offers.
        if (event.nativeEvent.isComposing) return;
        if (event.key === 'Enter') onSubmit();
        if (event.key === 'Escape') onCancel();
      }}
      onBlur={({ relatedTarget }) => {
        // Tab leaves it for good, else nobody without a mouse would get any further.
        if (relatedTarget?.closest(KIT_PIECE) && !lastInputWasTab())
          setTimeout(() => field.current?.focus(), 0);
        else onSubmit();
      }}
    />
  );
}
