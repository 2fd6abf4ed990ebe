import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { cutText } from '#shared/texts/cut-text.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { MAX_SPEAKER_NAME_LENGTH } from '#shared/transcript/speaker-settings.ts';
import {
  calculateSpeakerOffset,
  parseSpeakerIndex,
  speakerIdFromIndex,
} from '#shared/transcript/speakers.ts';
import {
  appendEntries,
  getExistingEntries,
  getSpeakerNames,
  setSpeakerDisplayName,
} from './transcript-store.ts';

/** "SPEAKER_00", "speaker 2", "3". All else is what somebody is called. */
const SPEAKER_ID = /^(?:speaker[\s_-]*)?\d+$/i;

/**
 * Adds a line of somebody who may be called by name: entries know speakers by their numbers alone, so each name gets one of
 * its own, and is stored with it.
 */
export function appendSpokenLine(
  noteId: string,
  speaker: string | undefined,
  toEntry: (speakerId: string | undefined) => TranscriptEntry,
): Promise<void> {
  const name = cutText(speaker?.trim() ?? '', MAX_SPEAKER_NAME_LENGTH, '');
  return getDataStore().writeTransaction(async () => {
    if (name === '' || SPEAKER_ID.test(name)) {
      await appendEntries(noteId, [toEntry(name || undefined)]);
      return;
    }
    const names = Object.entries((await getSpeakerNames(noteId)) ?? {});
    const known = names.find(([, shown]) => shown === name)?.[0];
    const taken = names.map(([id]) => parseSpeakerIndex(id) + 1);
    const id =
      known ??
      speakerIdFromIndex(Math.max(calculateSpeakerOffset(await getExistingEntries(noteId)), ...taken));
    await appendEntries(noteId, [toEntry(id)]);
    if (!known) await setSpeakerDisplayName(noteId, id, name);
  });
}
