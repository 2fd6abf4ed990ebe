/*
 * Lets the user type in a transcript row and hands the whole row's segments to the caller for
 * saving. Typed texts are collected in a ref by time range, so typing causes no render and new
 * segments can arrive without disturbing it. Leaving a field saves, and so does unmounting. A
 * press outside the row, Enter or Escape tells the parent that the edit is done.
 */
import { Fragment, type KeyboardEvent, useCallback, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { usePendingSave } from '#renderer/documents/pending-saves.ts';
import { isComposing } from '#renderer/kit/composing.ts';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';

export type SaveSegments = (segments: TranscriptSegment[]) => Promise<void>;

/**
 * The same key serves React, the map of typed texts and the field's id, so a field keeps its text
 * when segments are added around it.
 */
const keyOf = ({ start, end }: TranscriptSegment) => `${start}|${end}`;

/**
 * The segments of a row, typed in place. Each is saved when it is left. A running recording may add segments to the
 * row meanwhile; what is being typed stays.
 */
export function EditableSegments({
  segments,
  onSave,
  onDone,
}: {
  segments: readonly TranscriptSegment[];
  onSave: SaveSegments;
  onDone: () => void;
}) {
  const row = useRef<HTMLDivElement>(null);
  const typed = useRef(new Map<string, string>());
  const isSaved = useRef(true);
  const saving = useRef<Promise<unknown>>(Promise.resolve());
  // Renewed with each render, so that the callbacks below can stay the same and still use the
  // current segments and handlers.
  const latest = useRef({ segments, onSave, onDone });
  latest.current = { segments, onSave, onDone };

  const type = useCallback((id: string, text: string) => {
    // Runs of whitespace, hard spaces included, become one space. A field that holds just the hard
    // space of an empty segment thus gives an empty text.
    typed.current.set(id, text.replace(/[\s\u00a0]+/g, ' ').trim());
    isSaved.current = false;
  }, []);
  const save = useCallback(() => {
    // With nothing new typed, the last save's promise is returned, so a caller can still wait for
    // it.
    if (isSaved.current) return saving.current;
    // Set before the save begins, so that anything typed while it runs counts as unsaved again.
    isSaved.current = true;
    // Lays the typed texts over the segments as they are now, so those added meanwhile go along
    // with their own text. `??` lets an emptied text through, where `||` would bring the old one
    // back.
    const texts = latest.current.segments.map((segment) => ({
      ...segment,
      text: typed.current.get(keyOf(segment)) ?? segment.text,
    }));
    saving.current = latest.current.onSave(texts);
    return saving.current;
  }, []);
  usePendingSave(save);

  useEffect(() => {
    const first = row.current?.querySelector<HTMLElement>('[data-segment]');
    first?.focus();
    if (first) document.getSelection()?.selectAllChildren(first);
    document.getSelection()?.collapseToEnd();

    const endOutside = ({ target }: PointerEvent) => {
      // Measured against the enclosing row, not just the text, so a press elsewhere in that row
      // doesn't end the edit.
      const own = row.current?.closest('[data-transcript-row]');
      if (target instanceof Node && !own?.contains(target)) latest.current.onDone();
    };
    const endByKey = (event: globalThis.KeyboardEvent) => {
      if (isComposing(event)) return;
      if (event.key === 'Escape' || event.key === 'Enter') latest.current.onDone();
    };
    // Not for the press that began the edit.
    const timer = setTimeout(() => addEventListener('pointerdown', endOutside, true));
    addEventListener('keydown', endByKey);
    return () => {
      // The edit may end before the timer has run; the listener would then be added after its
      // removal and stay.
      clearTimeout(timer);
      removeEventListener('pointerdown', endOutside, true);
      removeEventListener('keydown', endByKey);
      // A text field that is taken away isn't left first.
      void save();
    };
  }, [save]);

  return (
    <div ref={row}>
      {segments.map((segment) => (
        <Fragment key={keyOf(segment)}>
          <EditableText id={keyOf(segment)} text={segment.text} onType={type} onLeave={save} />{' '}
        </Fragment>
      ))}
    </div>
  );
}

function EditableText({
  id,
  text,
  onType,
  onLeave,
}: {
  id: string;
  text: string;
  onType: (id: string, text: string) => void;
  onLeave: () => unknown;
}) {
  const { t } = useTranslation('transcript');
  const field = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const element = field.current;
    // Drawn by hand: React would put its own text over what is being typed.
    if (element && element !== document.activeElement) element.textContent = text.trim() || '\u00a0';
  }, [text]);
  const onKeyDown = (event: KeyboardEvent<HTMLSpanElement>) => {
    // Enter that confirms an input method's composition must not end the typing. Otherwise the
    // line break is held back and the blur saves the field.
    if (event.key !== 'Enter' || isComposing(event.nativeEvent)) return;
    event.preventDefault();
    event.currentTarget.blur();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a text field can't flow within a paragraph
    <span
      ref={field}
      role="textbox"
      aria-label={t('editTranscript')}
      tabIndex={0}
      contentEditable="plaintext-only"
      suppressContentEditableWarning
      data-segment={id}
      className="select-text rounded-xs bg-primary/8 box-decoration-clone px-0.5 outline-none focus:bg-primary/15"
      onInput={(event) => onType(id, event.currentTarget.textContent ?? '')}
      onBlur={onLeave}
      onKeyDown={onKeyDown}
    />
  );
}
