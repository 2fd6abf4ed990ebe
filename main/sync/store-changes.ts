import { safeBroadcast } from '#bridge/server/events.ts';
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

/** Tells every window what was written in the device's database. */
export function relayLocalStoreWrites(onNoteComponentsChanged: () => void = () => {}): void {
  onLocalStoreWrite((written) => {
    const tables = written.filter((table) => DESKTOP_SYNC_WATCHED_TABLE_NAMES.includes(table));
    if (tables.length === 0) return;
    safeBroadcast('desktopSync:storeChanged', { accountId: null, tables });
    if (tables.includes('note_components')) onNoteComponentsChanged();
  });
}
