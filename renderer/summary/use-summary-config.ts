/*
 * Brings together the model preference for summaries, the sources a note really has, and the
 * switches for which of them to use. The sources come from two reads, the note's components and
 * its transcript, while the switches are local state and don't depend on either.
 */
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';
import { useModelPreference } from '#renderer/models/use-model-preference.ts';
import { useTranscriptData } from '#renderer/transcript/use-transcript-data.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { ALL_SUMMARY_CONTEXTS } from '#shared/notes/summary-choices.ts';
import { extractPlainTextFromStoredRichText } from '#shared/rich-text/plain-text.ts';
import type { SummarySource } from '#shared/texts/summary-texts.ts';

/**
 * Stored rich text can be markup around nothing, so the plain text is what counts.
 */
const hasText = ({ content_text }: Pick<NoteComponent, 'content_text'>) =>
  extractPlainTextFromStoredRichText(content_text).trim() !== '';

/** What there is in the note for a summary to be made from, beside its transcript. */
const sourcesRead = (accountId: AccountId, noteId: string) =>
  accountRead(accountId, {
    key: ['summary-sources', noteId],
    tables: ['note_components'],
    noteId,
    async read({ noteComponents }): Promise<SummarySource[]> {
      const read = (type: Parameters<typeof noteComponents.getByType>[1]) =>
        noteComponents.getByType(noteId, type);
      const [memos, slides, notes] = await Promise.all([read('memo'), read('slides'), read('meeting_notes')]);
      const has = {
        memo: memos.some(hasText),
        slide: slides.some((one) => one.content_text || one.file_ref_id || one.file_inode),
        meeting_notes: notes.some(hasText),
      };
      // Filtering a fixed list keeps the order the same: a note with meeting notes and a memo
      // gives memo, then meeting_notes.
      return (['memo', 'slide', 'meeting_notes'] as const).filter((source) => has[source]);
    },
  });

/**
 * One shared array, so that the default is the same object in every render while nothing is
 * loaded.
 */
const NO_SOURCES: SummarySource[] = [];

/** The model that writes summaries, and what they are made from. */
export function useSummaryConfig(noteId: string) {
  const model = useModelPreference('summary');
  const { data: otherSources = NO_SOURCES } = useQuery(sourcesRead(useAccountId(), noteId));
  const { sections } = useTranscriptData(noteId);
  const [contexts, setContexts] = useState<Record<SummarySource, boolean>>(ALL_SUMMARY_CONTEXTS);
  return {
    ...model,
    availableSources: sections.length > 0 ? (['transcript', ...otherSources] as const) : otherSources,
    /** Sources that the note lacks are named too: they may come until the summary is made. */
    contexts,
    // Works on the latest switches, so two toggles in quick succession don't undo each other.
    toggleSource: (source: SummarySource) =>
      setContexts((chosen) => ({ ...chosen, [source]: !chosen[source] })),
  };
}
