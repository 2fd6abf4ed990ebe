import { askingPage, tellEachPage } from '#bridge/server/events.ts';
import { revalidateRecordingPlayback } from '#main/database/recording-playback.ts';
import { onLocalStoreWrite } from '#main/database/sqlite-data-store.ts';

/** The tables that windows show something of; a change of another one is nobody's business. */
export const DESKTOP_SYNC_WATCHED_TABLE_NAMES: readonly string[] = [
  'folders',
  'file_refs',
  'lecture_notes',
  'note_components',
  'chat_sessions',
  'chat_messages',
  'channels',
  'channel_members',
  'workspaces',
  'workspace_members',
  'speaker_profiles',
  'speaker_voiceprints',
  'note_transcription_context',
];

/** A write there may take a recording from those who play it. */
const ACCESS_TABLE_NAMES = [
  'note_components',
  'channels',
  'channel_members',
  'workspaces',
  'workspace_members',
];

/** Beyond it a window reads everything again sooner than it looks for each note. */
const NAMED_NOTES = 200;

/** Tells every window what was written in the device's database. */
export function relayLocalStoreWrites(onNoteComponentsChanged: () => void = () => {}): void {
  onLocalStoreWrite((written, noteIds) => {
    const tables = written.filter((table) => DESKTOP_SYNC_WATCHED_TABLE_NAMES.includes(table));
    if (tables.length === 0) return;
    const change = { accountId: null, tables, ...(noteIds.length <= NAMED_NOTES && { noteIds }) };
    const asking = askingPage();
    tellEachPage('desktopSync:storeChanged', (page) =>
      page === asking ? { ...change, isOwn: true } : change,
    );
    if (tables.includes('note_components')) onNoteComponentsChanged();
    if (tables.some((table) => ACCESS_TABLE_NAMES.includes(table))) void revalidateRecordingPlayback();
  });
}
