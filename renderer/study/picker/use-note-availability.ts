import { useEffect, useEffectEvent, useState } from 'react';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import type { StudyNoteAvailability } from '#shared/study/study-records.ts';

export type NoteAvailability = Readonly<Record<string, StudyNoteAvailability>>;

/** By note, what a quiz can be made from; undefined until it is known. Asked again when notes come, go or change. */
export function useNoteAvailability(
  noteIds: readonly string[],
  busyNoteIds: ReadonlySet<string>,
  onRead: (availability: NoteAvailability) => void,
): NoteAvailability | undefined {
  const api = useAccountDataApi().study;
  const [availability, setAvailability] = useState<NoteAvailability>();
  const tell = useEffectEvent(onRead);
  const notes = noteIds.join();
  const busyNotes = [...busyNoteIds].join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same notes under other names need no new answer
  useEffect(() => {
    let isLatest = true;
    api
      .getNoteAvailability()
      .then((answer) => {
        if (!isLatest) return;
        setAvailability(answer);
        tell(answer);
      })
      .catch((error) => console.error('[study] The sources of notes are not known:', error));
    return () => {
      isLatest = false;
    };
  }, [api, notes, busyNotes]);
  return availability;
}
