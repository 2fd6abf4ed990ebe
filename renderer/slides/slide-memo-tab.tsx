import { useQuery } from '@tanstack/react-query';
import { useEffect, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { AutosaveIndicator } from '#renderer/documents/autosave-indicator.tsx';
import { useWrittenText } from '#renderer/documents/open-texts.tsx';
import { revisionsRead } from '#renderer/documents/revisions-read.ts';
import { useTakenOverText } from '#renderer/documents/taken-over-text.ts';
import { slideMemo } from '#renderer/documents/text-kinds.ts';
import { betweenSyllables } from '#renderer/editor/left-caret.ts';
import { NoteEditor } from '#renderer/editor/note-editor.tsx';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import type { LoadedSlides } from '#renderer/pdf-viewer/loaded-slides.ts';

/** Whoever scrolls through the pages needs no editor for each. */
const PAGE_SETTLE_MS = 250;
/** A memo that can't be read must not keep the one of another page on the screen. */
const READ_WITHIN_MS = 2000;

/** What the user writes about the page on screen. */
export function SlideMemoTab({
  noteId,
  slides,
  currentPage,
}: {
  noteId: string;
  slides: LoadedSlides | null;
  currentPage: number;
}) {
  const { t } = useTranslation('memo');
  if (!slides) {
    // Late: a PDF that is being read is there in a moment.
    return (
      <p className="late grid min-h-full place-content-center p-4 break-words-whole text-center text-muted-foreground text-sm">
        {t('slideMemoUnavailable')}
      </p>
    );
  }
  return (
    <div className="flex min-h-full flex-col px-5 pt-2.5 pb-1">
      <MemoOfPage
        key={slides.componentId}
        noteId={noteId}
        slidesComponentId={slides.componentId}
        currentPage={currentPage}
      />
    </div>
  );
}

interface SlideMemo {
  noteId: string;
  slidesComponentId: string;
  slideIndex: number;
}

function MemoOfPage({ currentPage, ...slides }: Omit<SlideMemo, 'slideIndex'> & { currentPage: number }) {
  const { t } = useTranslation('memo');
  const next = useSettled(currentPage);
  const [page, setPage] = useState(next);
  return (
    <>
      <p className="text-muted-foreground text-xs">{t('slideMemoHeader', { page })}</p>
      <SlideMemoEditor {...slides} key={page} slideIndex={page} />
      {next !== page && <NextMemo {...slides} key={`next-${next}`} slideIndex={next} onRead={setPage} />}
    </>
  );
}

/**
 * Reads the memo of a page before it takes the other one's place. Whoever is writing goes on in it, and an input method
 * gives up where there is no text for a moment.
 */
function NextMemo({
  noteId,
  slidesComponentId,
  slideIndex,
  onRead,
}: SlideMemo & { onRead: (page: number) => void }) {
  const kind = useMemo(() => slideMemo(slidesComponentId, slideIndex), [slidesComponentId, slideIndex]);
  const isRead = useWrittenText(kind, noteId).shown !== undefined;
  useEffect(() => {
    // All in one task, up to the focus of the new text.
    if (isRead) return betweenSyllables(() => flushSync(() => onRead(slideIndex)));
    const timer = setTimeout(() => onRead(slideIndex), READ_WITHIN_MS);
    return () => clearTimeout(timer);
  }, [isRead, slideIndex, onRead]);
  return null;
}

function useSettled(page: number): number {
  const [settled, setSettled] = useState(page);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(page), PAGE_SETTLE_MS);
    return () => clearTimeout(timer);
  }, [page]);
  return settled;
}

function SlideMemoEditor({ noteId, slidesComponentId, slideIndex }: SlideMemo) {
  const { t } = useTranslation('memo');
  const kind = useMemo(() => slideMemo(slidesComponentId, slideIndex), [slidesComponentId, slideIndex]);
  const { text, shown } = useWrittenText(kind, noteId);
  const takeOver = useTakenOverText(text);
  const { data: revisions } = useQuery(revisionsRead(useAccountId(), noteId));
  useEffect(() => {
    const saveWhenHidden = () => {
      if (document.visibilityState === 'hidden') void text.flush().catch(() => {});
    };
    document.addEventListener('visibilitychange', saveWhenHidden);
    return () => document.removeEventListener('visibilitychange', saveWhenHidden);
  }, [text]);
  if (!shown || !text.value) return null;
  const editorId = `slide-memo-${noteId}-${slidesComponentId}-${slideIndex}`;
  return (
    <>
      <NoteEditor
        className="mt-1.5 flex-1"
        editorId={editorId}
        place={`slide-memo-${noteId}`}
        resetKey={`${editorId}-${shown.version}`}
        value={text.value}
        placeholder={t('slideMemoPlaceholder')}
        label={t('slideMemoHeader', { page: slideIndex })}
        onChange={(value) => text.change(value)}
        onEditorReady={takeOver}
        onBlur={() => void text.flush().catch(() => {})}
      />
      <AutosaveIndicator
        lastSaved={revisions?.find(({ id }) => id === text.storedIn)?.updated_at}
        activeText={t('autoSaveActive')}
      />
    </>
  );
}
