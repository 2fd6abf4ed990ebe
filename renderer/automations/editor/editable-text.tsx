import { type KeyboardEvent, useRef, useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import { isComposing } from '#renderer/kit/composing.ts';
import { TextArea, TextField } from '#renderer/kit/text-field.tsx';
import { focusAtEnd } from './focus-at-end.ts';

/** A text that becomes a field where it stands. Without `onChange` it is only read. */
export function EditableText({
  value,
  multiline = false,
  placeholder,
  label,
  className,
  onChange,
}: {
  value: string;
  multiline?: boolean;
  placeholder?: string;
  /** Says what the text is where nothing beside it does. */
  label?: string;
  className?: string;
  onChange?: (text: string) => void;
}) {
  const [isEditing, setIsEditing] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  // A field that goes loses its focus, which would keep what Escape has just dropped.
  const hasEnded = useRef(false);

  const end = (text?: string) => {
    if (hasEnded.current) return;
    hasEnded.current = true;
    setIsEditing(false);
    if (text !== undefined && text.trim() !== '' && text !== value) onChange?.(text.trim());
  };

  if (!isEditing) {
    return (
      <button
        ref={button}
        type="button"
        disabled={!onChange}
        aria-label={label && `${label}: ${value || placeholder || ''}`}
        className={cn(
          'min-w-0 max-w-full rounded-sm text-left outline-none enabled:cursor-text enabled:hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring',
          multiline ? 'whitespace-pre-wrap wrap-anywhere' : 'truncate',
          value === '' && 'text-muted-foreground',
          className,
        )}
        onClick={() => {
          hasEnded.current = false;
          setIsEditing(true);
        }}
      >
        {value || placeholder}
      </button>
    );
  }

  const Field = multiline ? TextArea : TextField;
  return (
    <Field
      // Called once, as the function is the same one at every drawing.
      ref={focusAtEnd}
      data-own-escape
      defaultValue={value}
      placeholder={placeholder}
      aria-label={label ?? placeholder}
      className={cn('h-auto py-1', className)}
      {...(multiline && { rows: 3 })}
      onBlur={({ currentTarget }: { currentTarget: HTMLInputElement | HTMLTextAreaElement }) =>
        end(currentTarget.value)
      }
      onKeyDown={(event: KeyboardEvent<HTMLInputElement | HTMLTextAreaElement>) => {
        if (isComposing(event.nativeEvent)) return;
        const isKept = event.key === 'Enter' && !event.shiftKey;
        if (!isKept && event.key !== 'Escape') return;
        event.preventDefault();
        const text = event.currentTarget.value;
        end(isKept ? text : undefined);
        // The keyboard goes on from the text.
        requestAnimationFrame(() => button.current?.focus());
      }}
    />
  );
}
