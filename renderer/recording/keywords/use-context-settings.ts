/*
 * Joins what is stored about a note's keywords with what is being typed, and offers the actions
 * that change them. Typed, extracted and preset text all go into one `KeywordDraft`, whose unsaved
 * text covers the stored answer until it is saved. Restoring works on the stored keywords instead,
 * so it flushes the draft first. The draft is also the mark of the current note: work that ends
 * after the draft was replaced drops its result.
 */
import { useQuery } from '@tanstack/react-query';
import { useCallback, useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { usePendingSave } from '#renderer/documents/pending-saves.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead, keepAnswer, reads } from '#renderer/foundation/reads/reads.ts';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { hasCode } from '#shared/coded-error.ts';
import { addEarlierKeywords, type FolderKeywords } from '#shared/notes/keywords.ts';
import { KeywordDraft } from './keyword-draft.ts';

/** Another note's keywords, to take over. */
export interface KeywordPreset {
  noteId: string;
  title: string;
  context: string;
}

const KEYWORDS_TABLE = 'note_transcription_context';

const keywordsRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: ['keywords', noteId],
    tables: [KEYWORDS_TABLE],
    read: ({ context }) => context.getContext(noteId),
  });

/**
 * Unlike the other reads this one takes null too, so presets are also offered while there is no
 * note. Comparing ids as strings in falling order puts the newest note first.
 */
const presetsRead = (accountId: AccountId, noteId: string | null) =>
  accountRead(accountId, {
    key: ['keyword-presets', noteId],
    tables: [KEYWORDS_TABLE],
    // Ids grow with time.
    read: async ({ context }) =>
      (await context.getAllContexts(noteId)).toSorted((one, other) => (one.noteId < other.noteId ? 1 : -1)),
  });

const inheritedRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: ['inherited-keywords', noteId],
    tables: ['folders', 'lecture_notes'],
    read: ({ context }) => context.getInheritedKeywords(noteId),
  });

const hasSlidesRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: ['has-slides', noteId],
    tables: ['note_components'],
    noteId,
    // A failed answer and an empty path both count as having no slides, not as an error of the
    // read.
    async read({ noteComponents }) {
      const answer = await noteComponents.getSlidesPath(noteId);
      return answer.success && Boolean(answer.filePath);
    },
  });

/**
 * Shared constants, so that the result keeps the same array from render to render while there is
 * no answer.
 */
const NO_PRESETS: KeywordPreset[] = [];
const NO_FOLDERS: FolderKeywords[] = [];

/** A note's keywords, as they are edited; without a note they live in the view alone. */
export function useContextSettings(noteId: string | null) {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const accountId = useAccountId();
  const client = useAccountDataApi();
  const [busy, setBusy] = useState<'extracting' | 'restoring' | null>(null);

  // Hooks have to run on every render, so without a note the reads get a blank id and `enabled`
  // keeps them from being sent.
  const id = noteId ?? '';
  const enabled = noteId !== null;
  const keywords = useQuery({ ...keywordsRead(accountId, id), enabled });
  const presets = useQuery(presetsRead(accountId, noteId));
  const inherited = useQuery({ ...inheritedRead(accountId, id), enabled });
  const slides = useQuery({ ...hasSlidesRead(accountId, id), enabled });

  // Another note, account or client gets a draft of its own, so text typed for one note can't be
  // saved into the next. Without a note the draft only holds the text and starts no timer.
  const draft = useMemo(
    () =>
      new KeywordDraft(
        noteId === null
          ? null
          : {
              save: (text) => client.context.saveContext(noteId, text),
              // Runs before the draft lets go of its text, since from then on `context` falls back
              // on the data of this read.
              onSaved: (text) => keepAnswer(keywordsRead(accountId, noteId), text),
            },
      ),
    [client, accountId, noteId],
  );
  const unsaved = useSyncExternalStore(draft.subscribe, draft.getText);
  // An emptied field counts as unsaved text: with 'mitosis' stored and '' typed, `??` keeps '' on
  // show, where `||` would bring 'mitosis' back.
  const context = unsaved ?? keywords.data ?? '';
  usePendingSave(
    () => draft.flush(),
    () => {
      const text = noteId !== null && draft.getText();
      return text ? [{ title: t('keywordsSettings'), markdown: text }] : [];
    },
  );

  /** The note whose answers still count. */
  const current = useRef<KeywordDraft | null>(draft);
  // The cleanup runs when the draft is replaced and on unmount, with the old draft still in hand.
  // It first makes running work stale, then frees `busy`, which stale work no longer does itself,
  // and saves at once instead of waiting for the timer.
  useEffect(() => {
    current.current = draft;
    return () => {
      current.current = null;
      setBusy(null);
      void draft.flush();
    };
  }, [draft]);
  // Compares the draft of the render that started the work with the one in use now. Work begun for
  // one note and ended after a switch to another gets false.
  const isCurrent = () => current.current === draft;

  const extract = async () => {
    // `busy` is shared with `restore`, so the two can't run at the same time.
    if (noteId === null || busy) return;
    setBusy('extracting');
    try {
      const slidesText = await client.context.extractPdfText(noteId);
      // Asked again after each wait, since the user may have moved to another note meanwhile.
      if (!isCurrent()) return;
      if (!slidesText.success) {
        const isWithout = slidesText.errorCode === 'slides_without_text';
        return showErrorToast(t(isWithout ? 'noSlidesFound' : 'extractionFailed'));
      }
      const extracted = await client.context.extractContext(slidesText.text);
      if (!isCurrent()) return;
      if (!extracted.trim()) return showErrorToast(t('extractionFailed'));
      // Takes the place of the whole text, stored or typed, and is then saved like typing, after
      // the draft's pause.
      draft.change(extracted);
      showSuccessToast(t('extractionSuccess'));
    } catch (error) {
      // A spent quota has a notice of its own.
      const isQuota = hasCode(error, 'RATE_LIMIT_EXCEEDED');
      if (isCurrent() && !isQuota) showErrorToast(t('extractionFailed'));
    } finally {
      // Stale work must leave this alone: by now the flag may belong to work on the next note.
      if (isCurrent()) setBusy(null);
    }
  };

  const restore = async () => {
    if (noteId === null || busy) return;
    setBusy('restoring');
    try {
      // They are added to what is stored.
      if (!(await draft.flush())) throw new Error('keyword_save_failed');
      if (!isCurrent()) return;
      const answer = await client.context.restorePrevious(noteId);
      if (!isCurrent()) return;
      if (answer.status === 'missing') showErrorToast(tCommon('legacyKeywordRecovery.missing'));
      // Other outcomes, 'missing' included, leave the keywords as they are.
      if (answer.status !== 'restored') return;
      // The flush above emptied the draft, so unless something was typed since, `context` shows
      // this answer.
      keepAnswer(keywordsRead(accountId, noteId), answer.context);
      showSuccessToast(tCommon('legacyKeywordRecovery.restored'));
    } catch (error) {
      console.error('[Recording] Could not bring earlier keywords back:', error);
      if (isCurrent()) showErrorToast(tCommon('legacyKeywordRecovery.failed'));
    } finally {
      if (isCurrent()) setBusy(null);
    }
  };

  /** Saves what was typed, and reads anew what couldn't be read. */
  const reload = useCallback(async () => {
    // The outcome isn't looked at: failed reads are tried again even when the save didn't succeed.
    await draft.flush();
    await reads.refetchQueries({
      // Counts on the note's id being third in the key, so `accountRead` has to put one item
      // before the two given above.
      predicate: ({ state, queryKey }) => state.status === 'error' && queryKey[2] === id,
    });
  }, [draft, id]);

  return {
    context,
    inheritedKeywords: inherited.data ?? NO_FOLDERS,
    presets: presets.data ?? NO_PRESETS,
    hasSlides: slides.data ?? false,
    /** Also when the stored keywords can't be read: the next letter would take their place. */
    isLoading: enabled && keywords.data === undefined,
    isExtracting: busy === 'extracting',
    isRestoring: busy === 'restoring',
    handleContextChange: (text: string) => draft.change(text),
    handleExtractFromSlides: extract,
    ...(noteId !== null && { restorePrevious: restore }),
    // Builds on the text on show, so unsaved typing is kept along with the preset.
    appendFromPreset: (text: string) => draft.change(addEarlierKeywords(context, text)),
    reload,
  };
}

export type ContextSettings = ReturnType<typeof useContextSettings>;
