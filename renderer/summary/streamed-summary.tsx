/*
 * Draws a growing summary in a read-only editor by passing on, at most once a frame, the text
 * added since the last time. The full text stays in the shared summary runs; the effect only
 * remembers how much of it the editor has got.
 */
import { useEffect, useRef } from 'react';
import { NoteEditor, type NoteEditorHandle } from '#renderer/editor/note-editor.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { summaryRuns } from './running-summaries.ts';

/** A summary while it is being written, from its first word on. */
export function StreamedSummary({ noteId, placeholder }: { noteId: string; placeholder: string }) {
  const accountId = useAccountId();
  const editor = useRef<NoteEditorHandle>(null);

  useEffect(() => {
    editor.current?.resetStreamingMarkdown();
    let shownLength = 0;
    let frame = 0;
    const showMore = () => {
      frame = 0;
      const text = summaryRuns.textOf(accountId, noteId);
      editor.current?.insertStreamingMarkdownChunk(text.slice(shownLength));
      shownLength = text.length;
    };
    showMore();
    // Models write faster than the screen is drawn.
    const stop = summaryRuns.subscribe(() => {
      // `||=` keeps a single frame pending however many changes come. With 5 characters shown, two
      // chunks that take the text to 12 are inserted as one slice from 5 on.
      frame ||= requestAnimationFrame(showMore);
    });
    return () => {
      stop();
      cancelAnimationFrame(frame);
    };
  }, [accountId, noteId]);

  return (
    <NoteEditor
      ref={editor}
      editorId={`summary-stream-${noteId}`}
      enableMarkdownStreaming
      forceReadOnly
      placeholder={placeholder}
    />
  );
}
