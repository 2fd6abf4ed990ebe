import { askingPage, tellEachPage } from '#bridge/server/events.ts';
import { revalidateRecordingPlayback } from '#main/database/recording-playback.ts';
import { onLocalStoreWrite } from '#main/database/store/store-changes.ts';
import { DESKTOP_SYNC_WATCHED_TABLE_NAMES } from '#main/foundation/records/watched-tables.ts';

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

/** Tells every window what was written in the notes of the device and of every account. */
export function relayLocalStoreWrites(
  onNoteComponentsChanged: (accountId: string | null) => void = () => {},
): void {
  onLocalStoreWrite(({ accountId, tables: written, noteIds }) => {
    const tables = written.filter((table) => DESKTOP_SYNC_WATCHED_TABLE_NAMES.includes(table));
    if (tables.length === 0) return;
    const change = { accountId, tables, ...(noteIds.length <= NAMED_NOTES && { noteIds: [...noteIds] }) };
    const asking = askingPage();
    tellEachPage('desktopSync:storeChanged', (page) =>
      page === asking ? { ...change, isOwn: true } : change,
    );
    if (tables.includes('note_components')) onNoteComponentsChanged(accountId);
    if (tables.some((table) => ACCESS_TABLE_NAMES.includes(table))) void revalidateRecordingPlayback();
  });
}
