import { yTextToSlateElement } from '@slate-yjs/core';
import { createPlateEditor, Plate, type PlateEditor, useEditorSelector } from 'platejs/react';
import {
  type Ref,
  startTransition,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { XmlText } from 'yjs';
import { registerPendingEdit } from '#renderer/documents/pending-saves.ts';
import { TextBoundary } from '#renderer/kit/text-boundary.tsx';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import { extractPlainTextFromRichText } from '#shared/rich-text/plain-text.ts';
import { SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import {
  createEmptyRichTextValue,
  isEmptyRichTextValue,
  isLineOfText,
  isRichTextElement,
  type RichTextNode,
  type RichTextValue,
} from '#shared/rich-text/value.ts';
import { createCollabBinding, createCollabPlugins, type NoteCollabConfig } from './collab-binding.ts';
import { acquireCollabDocLifecycle, releaseCollabDocLifecycle } from './collab-lifecycle.ts';
import { endComposition, keepComposed } from './composition.ts';
import { BLOCKS_PER_CHUNK, FIRST_BLOCKS, VIEWS_DRAWN_AT_ONCE } from './constants.ts';
import { GfmEditorKit } from './editable-kit.tsx';
import { EditorErrorBoundary } from './editor-error-boundary.tsx';
import { MarkdownJoiner } from './markdown-joiner.ts';
import { NoteEditorInner } from './note-editor-inner.tsx';
import { notifyNoteEditorsChanged } from './note-editor-registry.ts';
import { onceDrawn } from './once-drawn.ts';
import { finishPaste } from './paste/pasted-pieces.ts';
import { NoteSearchPlugin } from './search/note-search-plugin.ts';
import { RichTextView } from './static/rich-text-view.tsx';
import { emptyEditor, MarkdownStream } from './streamed-markdown.ts';
import { keepHistory, takeHistory } from './undo/kept-history.ts';

export interface NoteEditorHandle {
  insertStreamingMarkdownChunk(chunk: string): void;
  /** Inserts what was still held back and gives the whole document. */
  finishStreamingMarkdown(): RichTextValue;
  resetStreamingMarkdown(): void;
}

export interface NoteEditorProps {
  ref?: Ref<NoteEditorHandle>;
  /** Names the editor in the registry and as a shared document. */
  editorId?: string;
  /** The content when the editor is made; a new value alone changes nothing. Of a shared one, what shows until then. */
  value?: RichTextValue;
  /** A new key makes the editor anew from `value`; without one the editor's id serves. */
  resetKey?: string;
  collab?: NoteCollabConfig | null;
  enableMarkdownStreaming?: boolean;
  defaultReadOnly?: boolean;
  forceReadOnly?: boolean;
  placeholder?: string;
  /** What it is called for those who hear it; a note when absent. */
  label?: string;
  /** Called after every change, moves of the caret among them. */
  onChange?: (value: RichTextValue) => void;
  /** Hears whether anything is written, first when the text is there. */
  onEmptyChange?: (isEmpty: boolean) => void;
  onBlur?: () => void;
  onEditorReady?: (editor: PlateEditor | null) => void;
  /** Whoever is writing when another text with the same place comes instead of this one goes on there. */
  place?: string;
  className?: string;
  contentClassName?: string;
}

/** The editor of one text, or its letters alone when no editor can show it. Those are never saved. */
export function NoteEditor(props: NoteEditorProps) {
  const { editorId, resetKey = editorId, value, collab, className } = props;
  const letters = () => extractPlainTextFromRichText((collab && readSharedText(collab)) || value);
  return (
    <TextBoundary letters={letters} version={collab?.doc ?? resetKey} isEditor className={className}>
      <EarlyEditor {...props} />
    </TextBoundary>
  );
}

function readSharedText({ doc }: NoteCollabConfig): unknown {
  const root = doc.get(SHARED_ROOT, XmlText);
  return root.length > 0 && yTextToSlateElement(root).children;
}

/** A long text shows its beginning at once: an editor takes longer to make than the text to read in. */
function EarlyEditor(props: NoteEditorProps) {
  const { value, collab, enableMarkdownStreaming, className = '', contentClassName = '' } = props;
  // What is written into from elsewhere has to be there from the first moment.
  const isOnlyRead = !collab && !enableMarkdownStreaming;
  const [isShownAlone, setIsShownAlone] = useState(isOnlyRead && (value?.length ?? 0) > FIRST_BLOCKS);
  useEffect(() => {
    if (isShownAlone) return onceDrawn(() => setIsShownAlone(false));
  }, [isShownAlone]);
  if (!isShownAlone || !value) return <WritableEditor {...props} />;
  return <Beginning className={className} contentClassName={contentClassName} value={value} />;
}

function Beginning({
  value,
  className = '',
  contentClassName = '',
}: Pick<NoteEditorProps, 'className' | 'contentClassName'> & { value: RichTextValue }) {
  return (
    <div className={`relative ${className}`}>
      <RichTextView
        className={`whitespace-pre-wrap wrap-break-word ${contentClassName}`}
        value={value.slice(0, FIRST_BLOCKS)}
      />
    </div>
  );
}

function WritableEditor({
  ref,
  editorId = 'note-editor',
  value,
  resetKey = editorId,
  collab = null,
  enableMarkdownStreaming = false,
  onChange,
  onEmptyChange,
  onEditorReady,
  ...view
}: NoteEditorProps) {
  const editor = useNoteEditor(editorId, resetKey, value, collab);
  useFinishedEdits(editor, onChange);
  useKeptHistory(editor, editorId, collab !== null);
  const isStreaming = useRef(false);
  const shared = useCollaboration(editor, editorId, collab);
  useEditorReady(editor, onEditorReady);
  useMarkdownStreaming(ref, editor, enableMarkdownStreaming, isStreaming);

  const reportChange = () => {
    if (editor.operations.some((operation) => operation.type !== 'set_selection')) notifyNoteEditorsChanged();
    if (!isStreaming.current) onChange?.(normalizeRichTextValue(editor.children));
  };

  if (collab && !shared.isThere) {
    const text = shared.text ?? value;
    return text ? <Beginning {...view} value={text} /> : null;
  }
  return (
    <EditorErrorBoundary>
      <Plate editor={editor} onChange={reportChange}>
        {onEmptyChange && <EmptyWatch onChange={onEmptyChange} />}
        <NoteEditorInner {...view} editor={editor} editorId={editorId} />
      </Plate>
    </EditorErrorBoundary>
  );
}

function EmptyWatch({ onChange }: { onChange: (isEmpty: boolean) => void }) {
  const isEmpty = useEditorSelector((editor) => isEmptyRichTextValue(editor.children as RichTextValue), []);
  useEffect(() => onChange(isEmpty), [isEmpty, onChange]);
  return null;
}

/** The editor lives as long as its key and its shared document. */
function useNoteEditor(
  id: string,
  resetKey: string,
  value: RichTextValue | undefined,
  collab: NoteCollabConfig | null,
): PlateEditor {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new value must not replace what is being written
  return useMemo(() => {
    const text = normalizeRichTextValue((!collab && value) || createEmptyRichTextValue());
    const kept = collab ? undefined : takeHistory(id, text);
    const created = createPlateEditor({
      id,
      plugins: [...(collab ? createCollabPlugins(collab) : []), ...GfmEditorKit, NoteSearchPlugin],
      value: kept?.text ?? text,
      // Tables find their cells by them, also one that another program has put between blocks that have theirs.
      nodeId: { initialValueIds: 'always' },
      chunking: { chunkSize: BLOCKS_PER_CHUNK },
    }) as unknown as PlateEditor;
    if (kept) created.history = kept.history;
    return created;
  }, [resetKey, collab?.doc]);
}

function useKeptHistory(editor: PlateEditor, editorId: string, isShared: boolean): void {
  useEffect(() => {
    if (!isShared) return () => keepHistory(editorId, editor);
  }, [editor, editorId, isShared]);
}

/**
 * The rest of a long paste belongs to the text, and so does the syllable that an input method is composing: also when the
 * note is left or the program quits so soon.
 */
function useFinishedEdits(editor: PlateEditor, onChange: NoteEditorProps['onChange']): void {
  const latest = useRef(onChange);
  useLayoutEffect(() => {
    const report = () => latest.current?.(normalizeRichTextValue(editor.children));
    const stop = registerPendingEdit(() => {
      const hasPasted = finishPaste(editor);
      return endComposition(editor) || hasPasted;
    });
    return () => {
      stop();
      const hasPasted = finishPaste(editor);
      if (keepComposed(editor) || hasPasted) report();
    };
  }, [editor]);
  // Behind the other: a text that takes this one's place hears nothing of its last change.
  useLayoutEffect(() => {
    latest.current = onChange;
  });
}

interface SharedText {
  editor: PlateEditor;
  /** Before its editor is drawn, a long text shows its beginning here too. */
  isThere: boolean;
  text: RichTextValue;
  /** Drawing takes seconds, so it is done piece by piece: the window goes on meanwhile. */
  isSlow?: boolean;
  /** The document can't be shown. */
  error?: unknown;
}

/** Pictures, cells, formulas and the like take a multiple of a line's time. */
const countViews = (nodes: readonly RichTextNode[]): number =>
  nodes.reduce(
    (sum, node) =>
      isRichTextElement(node) ? sum + (isLineOfText(node) ? 0 : 1) + countViews(node.children) : sum,
    0,
  );

function useCollaboration(
  editor: PlateEditor,
  editorId: string,
  collab: NoteCollabConfig | null,
): Partial<SharedText> {
  const [shared, setShared] = useState<SharedText>();
  useEffect(() => {
    if (!collab) return;
    let stop = () => {};
    const lifecycle = acquireCollabDocLifecycle(editor, () => createCollabBinding(editor, collab), editorId);
    let isLeft = false;
    void lifecycle.initialization.then(
      () => {
        if (isLeft) return;
        const text = editor.children as RichTextValue;
        const isLong = text.length > FIRST_BLOCKS;
        setShared({ editor, isThere: !isLong, text });
        if (!isLong) return;
        const isSlow = countViews(text) > VIEWS_DRAWN_AT_ONCE;
        const show = () => setShared({ editor, isThere: true, text, isSlow });
        stop = onceDrawn(isSlow ? () => startTransition(show) : show);
      },
      (error: unknown) => {
        if (!isLeft) setShared({ editor, isThere: false, text: [], error });
      },
    );
    return () => {
      isLeft = true;
      stop();
      releaseCollabDocLifecycle(editor, lifecycle);
    };
  }, [editor, editorId, collab]);
  useEffect(() => {
    // Others have written while it was drawn.
    if (shared?.isSlow && shared.text !== shared.editor.children) shared.editor.api.onChange();
  }, [shared]);
  if (shared?.editor !== editor) return {};
  if (shared.error) throw shared.error;
  return shared;
}

function useEditorReady(editor: PlateEditor, onEditorReady: NoteEditorProps['onEditorReady']): void {
  const latest = useRef(onEditorReady);
  latest.current = onEditorReady;
  useEffect(() => {
    latest.current?.(editor);
    return () => latest.current?.(null);
  }, [editor]);
}

function useMarkdownStreaming(
  ref: Ref<NoteEditorHandle> | undefined,
  editor: PlateEditor,
  isEnabled: boolean,
  isStreaming: { current: boolean },
): void {
  const joiner = useRef(new MarkdownJoiner());
  const stream = useRef<MarkdownStream>(null);
  useImperativeHandle(ref, () => {
    /** The editor reports a change a moment later, so the report is held back until that has passed. */
    const quietly = (change: () => void) => {
      isStreaming.current = true;
      try {
        change();
      } finally {
        queueMicrotask(() => {
          isStreaming.current = false;
        });
      }
    };
    const insert = (markdown: string) => {
      if (markdown === '' || !isEnabled) return;
      stream.current ??= new MarkdownStream(editor);
      const target = stream.current;
      quietly(() => target.insert(markdown));
    };
    return {
      insertStreamingMarkdownChunk: (chunk) => insert(joiner.current.processText(chunk)),
      finishStreamingMarkdown: () => {
        insert(joiner.current.flush());
        quietly(() => stream.current?.finish());
        stream.current = null;
        return normalizeRichTextValue(editor.children);
      },
      resetStreamingMarkdown: () => {
        joiner.current = new MarkdownJoiner();
        stream.current = null;
        quietly(() => emptyEditor(editor));
      },
    };
  }, [editor, isEnabled, isStreaming]);
}
