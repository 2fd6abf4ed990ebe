import { Highlighter, MousePointer2, PenLine, Type } from 'lucide-react';

/** The toolkit's numbers for its editing modes: written out, what only needs them doesn't load it. */
export const CURSOR = 0;
export const FREE_TEXT = 3;
export const HIGHLIGHT = 9;
export const INK = 15;

export type AnnotationTool = typeof CURSOR | typeof FREE_TEXT | typeof HIGHLIGHT | typeof INK;

export const PDF_ANNOTATION_TOOLS = [
  { tool: CURSOR, icon: MousePointer2, labelKey: 'cursorMode', shortcut: 'V' },
  { tool: HIGHLIGHT, icon: Highlighter, labelKey: 'highlightMode', shortcut: 'H' },
  { tool: FREE_TEXT, icon: Type, labelKey: 'textMode', shortcut: 'T' },
  { tool: INK, icon: PenLine, labelKey: 'inkMode', shortcut: 'P' },
] as const;

export const PDF_COMMENT_SHORTCUT = 'C';

/** Choosing the tool that is in use puts it away. */
export function getNextPdfAnnotationMode(current: AnnotationTool, requested: AnnotationTool): AnnotationTool {
  return requested === current ? CURSOR : requested;
}

/** `pressed` is a key's character, or the code of its place on the keyboard. */
function isKey(pressed: string, key: string): boolean {
  const name = pressed.toUpperCase();
  return name === key || name === `KEY${key}`;
}

export function getPdfAnnotationModeForShortcut(pressed: string): AnnotationTool | undefined {
  return PDF_ANNOTATION_TOOLS.find(({ shortcut }) => isKey(pressed, shortcut))?.tool;
}

export const matchesPdfCommentShortcut = (pressed: string) => isKey(pressed, PDF_COMMENT_SHORTCUT);
