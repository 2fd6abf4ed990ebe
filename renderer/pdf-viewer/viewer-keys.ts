import { useEffect, useRef } from 'react';
import { latinKey } from '#renderer/foundation/keyboard/latin-key.ts';
import { isInOverlay } from '#renderer/kit/return-focus.ts';
import {
  FREE_TEXT,
  getNextPdfAnnotationMode,
  getPdfAnnotationModeForShortcut,
  matchesPdfCommentShortcut,
} from './annotation-tools.ts';
import { getTextFontSizeShortcutStep, stepTextFontSize } from './text-size.ts';
import type { PdfViewerActions, PdfViewerState } from './viewer-state.ts';

const TEXT_FIELDS =
  'input, textarea, select, [contenteditable]:not([contenteditable="false"]), [role="textbox"]';

export const isTextEditingTarget = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(TEXT_FIELDS) !== null;

/** Whether a key was pressed for the page with the slides: menus and dialogs have letters and arrows of their own. */
export const isKeyOfPage = ({ defaultPrevented, target }: KeyboardEvent): boolean =>
  !defaultPrevented &&
  !(target instanceof Element && (isInOverlay(target) || target.closest('[role="listbox"]')));

/** The text box of the editing layer that holds an element. */
export const getPdfFreeTextEditor = (target: EventTarget | null): Element | null =>
  target instanceof Element ? target.closest('.annotationEditorLayer .freeTextEditor') : null;

export interface ViewerKeysOptions {
  isEnabled: boolean;
  state: PdfViewerState;
  actions: PdfViewerActions;
  /** Absent where nobody can comment. */
  toggleCommentMode?: (() => void) | undefined;
  clearCommentMode: () => void;
}

/** The keys of the viewer, which work wherever the focus is but in a text. */
export function useViewerKeys(options: ViewerKeysOptions): void {
  const latest = useRef(options);
  latest.current = options;
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (!isKeyOfPage(event) || !latest.current.isEnabled) return;
      if (handleKey(event, latest.current)) event.preventDefault();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, []);
}

/** True when the key was one of the viewer's. */
function handleKey(event: KeyboardEvent, options: ViewerKeysOptions): boolean {
  const { state, actions, toggleCommentMode, clearCommentMode } = options;
  const { target, code, key } = event;
  const isInText = isTextEditingTarget(target);
  const step = getTextFontSizeShortcutStep(event);
  if (step && state.annotationEditorMode === FREE_TEXT && (!isInText || getPdfFreeTextEditor(target))) {
    actions.setTextFontSize(stepTextFontSize(state.textFontSize, step));
    return true;
  }
  if (event.altKey || event.ctrlKey || event.metaKey || isInText) return false;
  if (toggleCommentMode && (matchesPdfCommentShortcut(code) || matchesPdfCommentShortcut(key))) {
    toggleCommentMode();
    return true;
  }
  const tool = getPdfAnnotationModeForShortcut(code) ?? getPdfAnnotationModeForShortcut(key);
  if (tool !== undefined) {
    clearCommentMode();
    actions.setAnnotationEditorMode(getNextPdfAnnotationMode(state.annotationEditorMode, tool));
    return true;
  }
  if (event.shiftKey) return false;
  if (key === 'ArrowLeft' && state.currentPage > 1) {
    actions.previousPage();
    return true;
  }
  if (key === 'ArrowRight' && state.currentPage < state.numPages) {
    actions.nextPage();
    return true;
  }
  return false;
}

/** What the toolkit's editors take for themselves wherever it is pressed, while a tool is in use. */
export function isKeySwallowedByPdfEditor(
  event: Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey'>,
): boolean {
  if (event.key === 'Backspace' || event.key === 'Delete') return true;
  return (event.ctrlKey || event.metaKey) && ['a', 'z', 'y'].includes(latinKey(event));
}

/** Keeps what the user does in other texts and lists of the window from deleting, pasting or undoing annotations. */
export function useOthersLeftAlone(isToolInUse: boolean, isInPages: (node: Node) => boolean): void {
  const latest = useRef(isInPages);
  latest.current = isInPages;
  useEffect(() => {
    if (!isToolInUse) return;
    const isElsewhere = ({ target }: Event) => {
      // Without a focus of its own a key is meant for the annotation that is selected.
      if (!(target instanceof Element) || target === document.body || latest.current(target)) return false;
      return isTextEditingTarget(target) || !target.closest('.orvo-pdf-viewer');
    };
    // The toolkit listens further out, at the document and the window; texts have had the event by now.
    const press = (event: KeyboardEvent) => {
      if (isKeySwallowedByPdfEditor(event) && isElsewhere(event)) event.stopPropagation();
    };
    const transfer = (event: Event) => {
      if (isElsewhere(event)) event.stopPropagation();
    };
    const listening = new AbortController();
    const { signal } = listening;
    document.body.addEventListener('keydown', press, { signal });
    for (const name of ['copy', 'cut', 'paste']) document.body.addEventListener(name, transfer, { signal });
    return () => listening.abort();
  }, [isToolInUse]);
}
