import { isEditableTarget } from '#renderer/foundation/keyboard/editable-target.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { isInOverlay } from '#renderer/kit/return-focus.ts';

/** The pointer gives the focus to whatever it passes in a menu that still fades. */
const HOLD_FOCUS_MS = 1000;

/**
 * A new note takes a moment to be made and to open. What is typed meanwhile goes into a field that nobody sees, in place
 * of the button that was pressed or the note that is still open.
 */
export interface FirstWords {
  /** The title that the note is made with. */
  readonly title: string;
  /** The first line is the new note's title, the rest the beginning of its text. */
  read(): string;
  /** An input method would end the syllable that is being written if the field lost the focus now. */
  isComposing(): boolean;
  /** False when the user has gone on to write elsewhere. */
  end(): boolean;
  /** There will be no note: the keyboard is where it was. */
  drop(): void;
}

export function catchFirstWords(title: string, label: string): FirstWords {
  const { activeElement: pressed } = document;
  const field = document.createElement('textarea');
  field.value = title;
  field.ariaLabel = label;
  field.spellcheck = false;
  field.tabIndex = -1;
  // About where the title will be: an input method shows its choices there.
  field.className = 'pointer-events-none fixed top-14 left-1/2 size-px resize-none opacity-0';
  let isComposing = false;
  field.addEventListener('compositionstart', () => (isComposing = true));
  field.addEventListener('compositionend', () => (isComposing = false));
  document.body.append(field);

  const isLeft = () => {
    const { activeElement } = document;
    return (
      activeElement !== field && isEditableTarget(activeElement) && !isInOverlay(activeElement as Element)
    );
  };
  const holdUntil = performance.now() + HOLD_FOCUS_MS;
  let frame = 0;
  const holdFocus = () => {
    if (document.activeElement !== field && !isLeft()) takeFocus(field);
    if (performance.now() < holdUntil) frame = requestAnimationFrame(holdFocus);
  };
  takeFocus(field);
  frame = requestAnimationFrame(holdFocus);
  const end = () => {
    const hasLeft = isLeft();
    cancelAnimationFrame(frame);
    field.remove();
    return !hasLeft;
  };
  return {
    title,
    read: () => field.value,
    isComposing: () => isComposing,
    end,
    drop() {
      if (end() && pressed instanceof HTMLElement) pressed.focus({ preventScroll: true });
    },
  };
}

const hush = (event: Event) => event.stopPropagation();

/** The menu or dialog in which the note was asked for would take the focus back until it has closed, if it heard of it. */
function takeFocus(field: HTMLElement): void {
  const isHeld = document.activeElement !== null && isInOverlay(document.activeElement);
  const events = isHeld ? ['focusout', 'focusin'] : [];
  for (const event of events) window.addEventListener(event, hush, { capture: true });
  field.focus({ preventScroll: true });
  for (const event of events) window.removeEventListener(event, hush, { capture: true });
}

export interface NewNote {
  id: string;
  accountId: AccountId;
  words: FirstWords;
}

/** Not opened yet: the next one may be made before the page of the first has come. */
let newNotes: readonly NewNote[] = [];

/** The note was made just now: whoever opens it first puts the words and the caret into its title. */
export function expectTitleOf(note: NewNote): void {
  newNotes = [...newNotes, note];
}

/** Answers only once for each note. */
export function takeNewNote(id: string): NewNote | undefined {
  const note = newNotes.find((one) => one.id === id);
  newNotes = newNotes.filter((one) => one !== note);
  return note;
}

export function takeNewNotes(): readonly NewNote[] {
  const notes = newNotes;
  newNotes = [];
  return notes;
}
