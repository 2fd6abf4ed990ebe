import { useEffect, useRef, useState } from 'react';
import type { StudyQuiz, StudyQuizSources, StudyResult } from '#shared/study/study-records.ts';
import type { StudyApi } from '../generation/generation-store.ts';
import { changedStudyNoteIds } from './changed-notes.ts';

/** The notes of a quiz that have changed since it was made. */
export function useChangedNotes(
  { source_note_ids, source_hashes }: StudyQuiz,
  api: StudyApi,
): ReadonlySet<string> {
  const [changed, setChanged] = useState<ReadonlySet<string>>(new Set());
  const sources = JSON.stringify([source_note_ids, source_hashes]);
  useEffect(() => {
    let isCurrent = true;
    const [noteIds, hashes] = JSON.parse(sources);
    api
      .getLocalFingerprints(noteIds)
      .then((local) => isCurrent && setChanged(new Set(changedStudyNoteIds(hashes, local))))
      .catch((error) => console.error('[study] local fingerprints failed:', error));
    return () => {
      isCurrent = false;
    };
  }, [sources, api]);
  return changed;
}

export type LoadSources = () => Promise<StudyResult<StudyQuizSources>>;

/** Asks the service once, however many sources are looked at. */
export function useSourceLoader({ id, writing }: StudyQuiz, api: StudyApi): LoadSources {
  const loading = useRef<ReturnType<LoadSources>>(undefined);
  return () => {
    if (loading.current) return loading.current;
    const request = api.getSources(id);
    loading.current = request;
    const forget = () => {
      if (loading.current === request) loading.current = undefined;
    };
    // While it is written, sound and pages are still on their way.
    request.then((result) => (result.ok && !writing) || forget(), forget);
    return request;
  };
}
