/*
 * Fetches the text of a PDF and runs the dialog that shows and copies it. Each run takes a number,
 * and just the latest one may change the dialog, the toasts and the extracting mark, so a late
 * answer to an older run is dropped. Found text opens the dialog; otherwise a toast says why there
 * is none.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SlideTextRecognition } from '#bridge/contract/note-components.ts';
import { recognitionLanguageName } from '#shared/texts/language-name.ts';
import { dismissToast, showErrorToast, showToast } from '../kit/toast.tsx';
import type { SlidesPlace } from '../pdf-viewer/annotated-pdfs.ts';
import { getAccountDataApi } from '../shell/account-data.ts';

const EXTRACTING_TOAST_ID = 'slide-extract-text';
/** What is done sooner needs no notice. */
const EXTRACTING_TOAST_DELAY_MS = 400;
/** Long enough to read where a language is installed. */
const EXTRACT_NOTICE_TOAST_MS = 10_000;
const COPIED_MS = 2000;

/** Reads the text of the PDF on screen, and of its pages that are only pictures. */
export function useExtractText(place: SlidesPlace | undefined) {
  const { t, i18n } = useTranslation('slideViewer');
  const latestRun = useRef(0);
  const [isExtracting, setExtracting] = useState(false);
  const [isOpen, onOpenChange] = useState(false);
  const [extractedText, setText] = useState('');
  const [isCopied, setCopied] = useState(false);
  // Copying again while the mark is shown doesn't prolong it: the state stays true, so the effect
  // and its timer aren't started anew.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [isCopied]);

  const noticeOf = (answer: SlideTextRecognition) => {
    // When both reasons apply, the missing language is the one that is told.
    if (answer.languageUnavailable) {
      const language = recognitionLanguageName(answer.unavailableLanguage, i18n.language);
      return t('extractTextLanguageUnavailable', { language });
    }
    return answer.skippedWhileRecording ? t('extractTextSkippedWhileRecording') : undefined;
  };

  const extract = async () => {
    if (!place) return;
    // With runs 1 and 2 under way the ref holds 2, so the first finds 1 !== 2 and leaves the
    // screen to the second.
    const run = ++latestRun.current;
    const isCurrent = () => run === latestRun.current;
    setExtracting(true);
    // An answer after 300 ms clears this timer before the toast appears; one after 600 ms has to
    // dismiss it, as its duration is endless.
    const timer = setTimeout(() => {
      if (!isCurrent()) return;
      showToast(t('extractingText'), { id: EXTRACTING_TOAST_ID, duration: Number.POSITIVE_INFINITY });
    }, EXTRACTING_TOAST_DELAY_MS);
    try {
      const { noteComponents } = getAccountDataApi(place.accountId);
      const answer = await noteComponents.getSlidesText(place.noteId, place.componentId, {
        recognizeImagePages: true,
      });
      if (!isCurrent()) return;
      const notice = noticeOf(answer);
      const duration = { duration: EXTRACT_NOTICE_TOAST_MS };
      // A success with empty text counts as nothing found. The notice then goes before the
      // answer's own error, and the general message comes last.
      if (answer.success && answer.text) {
        setText(answer.text);
        onOpenChange(true);
        if (notice) showToast(notice, duration);
      } else if (notice) showErrorToast(notice, duration);
      else showErrorToast((!answer.success && answer.error) || t('noTextDiscovered'));
    } catch (error) {
      console.error('Failed to extract the text of the slides:', error);
      if (isCurrent()) showErrorToast(t('extractTextError'));
    } finally {
      // The timer belongs to this run and is cleared even when outdated; the toast and the mark
      // belong to the latest.
      clearTimeout(timer);
      if (isCurrent()) {
        dismissToast(EXTRACTING_TOAST_ID);
        setExtracting(false);
      }
    }
  };

  const onCopy = async () => {
    try {
      await navigator.clipboard.writeText(extractedText);
      setCopied(true);
    } catch (error) {
      console.error('Failed to copy the text of the slides:', error);
      showErrorToast(t('copyFailed'));
    }
  };

  return {
    isExtracting,
    extract: () => void extract(),
    dialog: { isOpen, onOpenChange, extractedText, onCopy: () => void onCopy(), isCopied },
  };
}
