/*
 * Runs text extraction for the toolbar and holds the state of its dialog. A run asks the core for
 * the text, then ends in the dialog, a notice or an error toast. Runs are numbered, and one that
 * has been overtaken no longer touches the screen.
 */
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import type { SlideTextRecognition } from '#bridge/contract/note-components.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { dismissToast, showErrorToast, showToast } from '#renderer/kit/toast.tsx';
import { useCopied } from '#renderer/kit/use-copied.ts';
import { recognitionLanguageName } from '#shared/texts/language-name.ts';
import { slideTextNotice } from '#shared/texts/slide-texts.ts';
import type { SlidesPlace } from '../annotated-pdfs.ts';

/**
 * A fixed id, so that whichever run is the latest can dismiss the toast, even one that an earlier
 * run showed.
 */
const EXTRACTING_TOAST_ID = 'slide-extract-text';
/** What is done sooner needs no notice. */
const EXTRACTING_TOAST_DELAY_MS = 400;
/** Long enough to read where a language is installed. */
const EXTRACT_NOTICE_TOAST_MS = 10_000;

/** Reads the text of the PDF on screen, and of its pages that are only pictures. */
export function useExtractText(place: SlidesPlace | undefined) {
  const { t, i18n } = useTranslation('slideViewer');
  const lookup = useTextLookup('slideViewer');
  // The number of the newest run. A ref, because running functions must see the present value and
  // a change needs no render.
  const latestRun = useRef(0);
  const [isExtracting, setExtracting] = useState(false);
  const [isOpen, onOpenChange] = useState(false);
  const [extractedText, setText] = useState('');
  const [isCopied, tellCopied] = useCopied();

  const languageName = (code: string | undefined) => recognitionLanguageName(code, i18n.language);
  const noticeOf = (answer: SlideTextRecognition) =>
    slideTextNotice({ ...answer, platform: bootstrap.platform }, languageName, lookup);

  const extract = async () => {
    if (!place) return;
    // Starting again makes the earlier run outdated; its request goes on, but its answer is
    // ignored.
    const run = ++latestRun.current;
    const isCurrent = () => run === latestRun.current;
    setExtracting(true);
    // The toast has no end of its own, so the finally block must both clear this timer and dismiss
    // the toast.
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
      // A notice can come with text, and is then shown beside the dialog. Without text it takes
      // the place of the general "no text" message.
      const notice = noticeOf(answer);
      const duration = { duration: EXTRACT_NOTICE_TOAST_MS };
      if (answer.success && answer.text) {
        setText(answer.text);
        onOpenChange(true);
        if (notice) showToast(notice, duration);
      } else if (notice) showErrorToast(notice, duration);
      else if (answer.success || answer.errorCode === 'slides_without_text')
        showErrorToast(t('noTextDiscovered'));
      else throw new Error(answer.error);
    } catch (error) {
      console.error('Failed to extract the text of the slides:', error);
      if (isCurrent()) showErrorToast(t('extractTextError'));
    } finally {
      clearTimeout(timer);
      // An outdated run must leave the spinner and the toast to the newer one.
      if (isCurrent()) {
        dismissToast(EXTRACTING_TOAST_ID);
        setExtracting(false);
      }
    }
  };

  const onCopy = async () => {
    try {
      // The browser can refuse the clipboard, so copying is only marked as done after the write
      // has succeeded.
      await navigator.clipboard.writeText(extractedText);
      tellCopied();
    } catch (error) {
      console.error('Failed to copy the text of the slides:', error);
      showErrorToast(t('copyFailed'));
    }
  };

  return {
    isExtracting,
    // Returns nothing, so it can serve directly as a menu handler; errors are dealt with inside.
    extract: () => void extract(),
    dialog: { isOpen, onOpenChange, extractedText, onCopy: () => void onCopy(), isCopied },
  };
}
