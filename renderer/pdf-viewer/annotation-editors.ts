import { AnnotationEditorParamsType } from 'pdfjs-dist';
import type { AnnotationEditorUIManager } from 'pdfjs-dist/types/src/display/editor/tools.js';
import type { EventBus } from 'pdfjs-dist/web/pdf_viewer.mjs';
import {
  HIGHLIGHT_COLOR_KEY,
  readStoredColor,
  readStoredTextFontSize,
  TEXT_COLOR_KEY,
  TEXT_SIZE_KEY,
} from './remembered.ts';
import { clampTextFontSize } from './text-size.ts';

const { FREETEXT_SIZE, FREETEXT_COLOR, HIGHLIGHT_COLOR } = AnnotationEditorParamsType;

interface EditorEvents {
  annotationeditoruimanager: { uiManager: AnnotationEditorUIManager };
  editingstateschanged: { source: AnnotationEditorUIManager; details: { hasSelectedEditor?: boolean } };
  annotationeditorparamschanged: {
    source: AnnotationEditorUIManager;
    details: [type: number, value: unknown][];
  };
  switchannotationeditorparams: { type: number; value: unknown };
}

/** An editor's class, which holds what its next ones begin with. */
interface EditorKind {
  updateDefaultParams(type: number, value: unknown): void;
}

/** A text box of the toolkit's. It takes over its text when the caret leaves it, and does more then, by these steps. */
interface WrittenBox {
  isInEditMode(): boolean;
  commit(): void;
  disableEditMode?: () => boolean;
  /** To its place among the others; the caret doesn't outlive it. */
  moveInDOM?: () => void;
}

/** The annotations that are being edited: new ones begin with the size and colours that the user last chose. */
export class AnnotationEditors {
  readonly #bus: EventBus;
  readonly #showTextSize: (size: number) => void;
  #preferredTextSize = readStoredTextFontSize();
  #manager: AnnotationEditorUIManager | null = null;

  constructor(
    bus: EventBus,
    signal: AbortSignal,
    { onChange, showTextSize }: { onChange: () => void; showTextSize: (size: number) => void },
  ) {
    this.#bus = bus;
    this.#showTextSize = showTextSize;
    const on = <Name extends keyof EditorEvents>(name: Name, listener: (event: EditorEvents[Name]) => void) =>
      bus.on(name, listener, { signal });
    on('annotationeditoruimanager', ({ uiManager }) => {
      this.#manager = uiManager;
      keepErasedTextsDeleted(uiManager);
    });
    on('editingstateschanged', ({ source, details }) => {
      onChange();
      this.#manager = source;
      if (details.hasSelectedEditor === false) showTextSize(this.#preferredTextSize);
    });
    on('annotationeditorparamschanged', ({ source, details }) => {
      onChange();
      this.#manager = source;
      this.#followParameters(new Map(details));
    });
    on('switchannotationeditorparams', ({ type, value }) => {
      onChange();
      if (type !== HIGHLIGHT_COLOR || typeof value !== 'string') return;
      localStorage.setItem(HIGHLIGHT_COLOR_KEY, value);
      this.#makeDefault(type, value);
    });
  }

  setTextSize(size: number): void {
    this.#preferredTextSize = clampTextFontSize(size);
    localStorage.setItem(TEXT_SIZE_KEY, String(this.#preferredTextSize));
    this.#switch(FREETEXT_SIZE, this.#preferredTextSize);
    this.#makeDefault(FREETEXT_SIZE, this.#preferredTextSize);
    this.#showTextSize(this.#preferredTextSize);
  }

  rememberTextColor(color: string): void {
    localStorage.setItem(TEXT_COLOR_KEY, color);
    this.#makeDefault(FREETEXT_COLOR, color);
  }

  moveSelected(dx: number, dy: number): void {
    this.#manager?.firstSelectedEditor?.translate(dx, dy);
  }

  /** A drawing is an annotation only once its strokes are told to have ended; until then no save has it. */
  finishStrokes(pageCount: number): void {
    // Told to have been broken off, it isn't selected: the pen goes on writing beside it.
    for (let page = 0; page < pageCount; page++) this.#manager?.getLayer(page)?.endDrawingSession(true);
  }

  /**
   * The next save has what is written so far in texts that are still being written, and the caret stays there. It may be
   * away just now: the toolkit takes it out for a moment when it makes or moves a box.
   */
  takeWrittenText(): void {
    for (const { id } of document.querySelectorAll('.freeTextEditor')) {
      const box = this.#manager?.getEditor(id) as WrittenBox | undefined;
      if (!box?.isInEditMode()) continue;
      box.disableEditMode = () => false;
      box.moveInDOM = () => {};
      try {
        box.commit();
      } finally {
        // Its class has the real ones.
        delete box.disableEditMode;
        delete box.moveInDOM;
      }
    }
  }

  /** Before the document goes: a text that is still being written counts as well. */
  finish(pageCount: number): void {
    this.finishStrokes(pageCount);
    this.takeWrittenText();
    this.#manager?.commitOrRemove();
  }

  #followParameters(parameters: ReadonlyMap<number, unknown>): void {
    const hasSelection = this.#manager?.hasSelection ?? false;
    const highlightColor = parameters.get(HIGHLIGHT_COLOR);
    const storedHighlight = readStoredColor(HIGHLIGHT_COLOR_KEY);
    if (typeof highlightColor === 'string' && !hasSelection && storedHighlight) {
      if (storedHighlight.toLowerCase() !== highlightColor.toLowerCase()) {
        this.#switch(HIGHLIGHT_COLOR, storedHighlight);
      }
    }
    const textSize = parameters.get(FREETEXT_SIZE);
    if (typeof textSize !== 'number') return;
    if (hasSelection) {
      this.#showTextSize(textSize);
      return;
    }
    if (textSize !== this.#preferredTextSize) this.#switch(FREETEXT_SIZE, this.#preferredTextSize);
    this.#showTextSize(this.#preferredTextSize);
    const storedColor = readStoredColor(TEXT_COLOR_KEY);
    if (storedColor && storedColor !== parameters.get(FREETEXT_COLOR))
      this.#switch(FREETEXT_COLOR, storedColor);
  }

  /** Changes what is selected, else what comes next. */
  #switch(type: number, value: unknown): void {
    this.#bus.dispatch('switchannotationeditorparams', { source: this, type, value });
  }

  #makeDefault(type: number, value: unknown): void {
    const selected = this.#manager?.firstSelectedEditor;
    (selected?.constructor as unknown as EditorKind | undefined)?.updateDefaultParams(type, value);
  }
}

/**
 * A saved text that the user erases whole is deleted with its box. But the toolkit saves nothing of what is empty, not
 * even that it was deleted: the text would come back.
 */
function keepErasedTextsDeleted(manager: AnnotationEditorUIManager): void {
  const markDeleted = manager.addDeletedAnnotationElement.bind(manager);
  manager.addDeletedAnnotationElement = (editor) => {
    markDeleted(editor);
    const isEmpty = editor.isEmpty.bind(editor);
    editor.isEmpty = () => !editor.deleted && isEmpty();
  };
}
