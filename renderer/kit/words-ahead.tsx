import { useLayoutEffect, useRef } from 'react';

let words = '';

/**
 * Stands in for a field that is still being loaded: it has the keyboard, and keeps what is typed, which else would go into the
 * text that was written before.
 */
export function WordsAhead({ label }: { label: string }) {
  const field = useRef<HTMLTextAreaElement>(null);
  useLayoutEffect(() => {
    const { current } = field;
    current?.focus({ preventScroll: true });
    return () => {
      words = current?.value ?? '';
    };
  }, []);
  return (
    <textarea
      ref={field}
      aria-label={label}
      tabIndex={-1}
      className="pointer-events-none absolute size-px resize-none opacity-0"
    />
  );
}

/** For that field, when it is there. */
export function takeWordsAhead(): string {
  const taken = words;
  words = '';
  return taken;
}
