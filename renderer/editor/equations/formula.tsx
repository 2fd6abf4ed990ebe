import type { KatexOptions } from 'katex';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { isTypesettable, LARGEST_SIZE } from '#renderer/kit/typesettable.ts';

type Typesetter = typeof import('katex').default;

function typesettingOptions(): KatexOptions {
  return {
    displayMode: true,
    errorColor: '#cc0000',
    fleqn: false,
    leqno: false,
    // A fresh record each time: definitions in one formula would otherwise reach the next.
    macros: { '\\f': '#1f(#2)' },
    maxSize: LARGEST_SIZE,
    output: 'htmlAndMathml',
    strict: 'warn',
    throwOnError: false,
    trust: false,
  };
}

let typesetter: Typesetter | undefined;
let loading: Promise<Typesetter> | undefined;

/** Most notes hold no formula, so the typesetter comes with the first one. */
async function loadTypesetter(): Promise<Typesetter> {
  loading ??= Promise.all([import('katex'), import('katex/dist/katex.min.css')]).then(
    ([{ default: katex }]) => katex,
  );
  typesetter = await loading;
  return typesetter;
}

/** One that is too much for the typesetter stays as it is written. */
function typeset(katex: Typesetter, expression: string, target: HTMLElement): void {
  if (isTypesettable(expression)) {
    try {
      katex.render(expression, target, typesettingOptions());
      return;
    } catch (error) {
      console.warn('[NoteEditor] A formula could not be typeset:', error);
    }
  }
  target.textContent = expression;
}

interface FormulaProps {
  expression: string;
  /** In a line of text the space around display formulas is left out. */
  inline?: boolean;
}

/** The typeset formula; its source while the typesetter is loading. */
export function Formula({ expression, inline = false }: FormulaProps) {
  const target = useRef<HTMLSpanElement>(null);
  const [katex, setKatex] = useState(() => typesetter);
  useEffect(() => {
    if (katex) return;
    let isGone = false;
    loadTypesetter().then(
      (loaded) => !isGone && setKatex(() => loaded),
      (error) => console.error('[NoteEditor] The typesetter could not be loaded:', error),
    );
    return () => {
      isGone = true;
    };
  }, [katex]);
  useLayoutEffect(() => {
    if (target.current && katex) typeset(katex, expression, target.current);
  }, [expression, katex]);
  // The typesetter's own stylesheet counts for more than a plain class.
  const className = inline
    ? // What scrolls inside a flex box keeps its baseline, and with it the formula's place in the line.
      'inline-flex max-w-full [&_.katex-display]:m-0! [&_.katex-display]:min-w-0 [&_.katex-display]:overflow-x-auto [&_.katex-display]:overflow-y-hidden [&_.katex-display]:py-px'
    : 'flow-root overflow-x-auto overflow-y-hidden [&_.katex-display]:my-1!';
  // The typesetter owns what is inside: React must never put text of its own there again.
  return katex ? (
    <span className={className} key="typeset" ref={target} />
  ) : (
    <span className={className} key="source">
      {expression}
    </span>
  );
}
