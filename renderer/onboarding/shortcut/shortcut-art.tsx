/*
 * Turns a stored shortcut into key names and draws them as keycaps. The names come from
 * formatShortcut without its double-tap form, so ShortcutArt has to add the second tap itself. The
 * same names serve the sentences, where a Mac's symbols are replaced by words.
 */
import type { ReactNode } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import { formatShortcut, tappedModifier } from '#shared/shortcut.ts';

/** What is printed on a Mac's keys beside their symbols. */
const MAC_KEY_WORDS: Readonly<Record<string, string>> = {
  '⌃': 'control',
  '⌥': 'option',
  '⇧': 'shift',
  '⌘': 'command',
};

export const macKeyWord = (key: string, isMac: boolean): string | undefined =>
  isMac ? MAC_KEY_WORDS[key] : undefined;

/** The keys of a shortcut, each once, as they are named in a sentence. */
export const keysOf = (shortcut: string, isMac: boolean): string[] =>
  formatShortcut(shortcut, isMac, { doubleTap: false }).split(' + ');

/**
 * On a Mac "⌥" becomes "option"; a key without a word, or any key elsewhere, stays as it is.
 */
export const keyInWords = (key: string, isMac: boolean): string => macKeyWord(key, isMac) ?? key;

/** A shortcut as the keys to press. */
export function ShortcutArt({
  shortcut,
  isMac,
  small = false,
}: {
  shortcut: string;
  isMac: boolean;
  small?: boolean;
}) {
  const keys = keysOf(shortcut, isMac);
  // keysOf lists a double-tapped key once, so the repetition is drawn separately: a second keycap
  // on a Mac, "×2" elsewhere.
  const isTapped = tappedModifier(shortcut) !== null;
  return (
    <div className="flex items-center justify-center gap-1.5">
      {keys.map((key) => (
        <ShortcutKeycap key={key} small={small} wide={key.length > 1}>
          {key}
        </ShortcutKeycap>
      ))}
      {isTapped && isMac && <ShortcutKeycap small={small}>{keys[0]}</ShortcutKeycap>}
      {isTapped && !isMac && <b className={small ? 'text-sm' : 'text-xl'}>×2</b>}
    </div>
  );
}

function ShortcutKeycap({
  small,
  wide = false,
  children,
}: {
  small: boolean;
  /**
   * Has an effect only at full size, where a name longer than one character gets a broader cap.
   */
  wide?: boolean;
  children: ReactNode;
}) {
  return (
    <kbd
      className={cn(
        'grid place-items-center rounded-lg border border-input border-b-3 bg-card font-medium font-sans',
        small ? 'h-7 min-w-7 rounded-md px-1.5 text-xs' : 'h-12 px-3',
        !small && (wide ? 'min-w-18 text-lg' : 'min-w-12 text-xl'),
      )}
    >
      {children}
    </kbd>
  );
}
