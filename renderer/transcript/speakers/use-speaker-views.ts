/*
 * Builds the view objects that rows use to show speakers, from the note's names and colours and
 * its recognition state. viewOf first decides whether a row is the speaker's first, then takes the
 * view from a cache or makes it. The cache lives as long as the data that views are made of; new
 * rows only lead to a new search for first rows.
 */
import { useMemo } from 'react';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { notifyTranscriptChanged } from '#renderer/foundation/reads/change-notices.ts';
import type { TranscriptWithAudio } from '../playback/use-transcript-with-audio.ts';
import type { TranscriptRow } from '../view/rows.ts';
import { speakerOfRow } from '../view/transcript-row.tsx';
import { getSpeakerTint } from './speaker-color.ts';
import type { SpeakerView } from './speaker-name.tsx';
import { useSpeakerRecognition } from './use-speaker-recognition.ts';

/** How a note's speakers are shown: one object for all rows of a speaker, so that new lines draw no old one again. */
export function useSpeakerViews(
  noteId: string | null,
  { speakerNames, speakerColors }: Pick<TranscriptWithAudio, 'speakerNames' | 'speakerColors'>,
  rows: readonly TranscriptRow[],
) {
  const { speakerProfiles } = useAccountDataApi();
  const recognition = useSpeakerRecognition(noteId);

  const create = useMemo(() => {
    const views = new Map<string, SpeakerView>();
    // Made once per cache, so its views share one function.
    const rename: SpeakerView['rename'] = async (speakerId, name) => {
      if (noteId === null) return;
      await speakerProfiles.renameSpeakerForNote(noteId, speakerId, name);
      notifyTranscriptChanged(noteId);
    };
    return (id: string, isFirst: boolean): SpeakerView => {
      // At most two views per speaker: with the first row at 3, row 3 gets the true one, and rows
      // 7 and 9 share the false one.
      const key = `${id} ${isFirst}`;
      const known = views.get(key);
      if (known) return known;
      const view: SpeakerView = {
        id,
        noteId,
        customName: speakerNames?.[id],
        tint: getSpeakerTint(id, speakerColors),
        suggestion: recognition.suggestions.find(({ speakerId }) => speakerId === id),
        isAutoRecognized: recognition.autoAssigned.includes(id),
        isFirst,
        rename,
        recognition,
      };
      views.set(key, view);
      return view;
    };
  }, [noteId, speakerNames, speakerColors, recognition, speakerProfiles]);

  /** Only speakers of whom something is known need a first row. */
  const firstRows = useMemo(() => {
    const known = new Set([
      ...recognition.suggestions.map(({ speakerId }) => speakerId),
      ...recognition.autoAssigned,
    ]);
    // A speaker without a row gets -1, which equals no row index.
    return new Map([...known].map((id) => [id, rows.findIndex((row) => speakerOfRow(row) === id)]));
  }, [recognition, rows]);
  // An id that isn't in the map gives undefined, so none of its rows counts as first.
  return { viewOf: (id: string, rowIndex: number) => create(id, firstRows.get(id) === rowIndex) };
}
