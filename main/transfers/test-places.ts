/*
 * Builds two places for notes under one folder, the device's and Ann's, each with its own SQLite
 * database and storage root, so that a move can run between them on real files and tables.
 * openPlaces makes both and the journal of their moves, addLecture fills the source, and REQUEST
 * asks for the folder that addLecture makes. So addLecture has to run before REQUEST is prepared,
 * and close comes last.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import {
  databasePathsIn,
  ensureApplicationDataDirectories,
  STORED_FILE_KINDS,
} from '#main/database/paths.ts';
import { createLatestSchema } from '#main/database/schema/schema.ts';
import { SqliteDataStore } from '#main/database/store/sqlite-data-store.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { recordOverwrittenNoteContent } from '#main/notes/components/content-history.ts';
import { NoteComponentsRepository } from '#main/notes/components/note-components-repository.ts';
import { FileMetadataRepository } from '#main/notes/files/file-metadata-repository.ts';
import { writeImageOriginal } from '#main/notes/files/image-originals.ts';
import { contextStore } from '#main/notes/keywords/context-store.ts';
import { registerEditorImageReference } from '#main/notes/media/editor-image-references.ts';
import { createEditorMediaUrl } from '#main/notes/media/editor-media-path.ts';
import { TransferJournal } from './journal/journal.ts';
import type { MoveNeeds, Side } from './move.ts';

/** For tests: the device's own notes and those of Ann, in one folder, without the program around them. */

const ANN = 'ann';

export interface TestPlaces extends MoveNeeds {
  readonly databases: { device: DatabaseSync; ann: DatabaseSync };
  close(): void;
}

/**
 * Pads the number to twelve digits: id(2) ends in 000000000002. Rows keep the same ids in each
 * run, so a test can name them without a query.
 */
export const id = (number: number) => `0190b5a0-0000-7000-8000-${String(number).padStart(12, '0')}`;
export const ROOT = id(1);

/**
 * What change holds replaces the defaults, journal and sides included, but not databases or close,
 * which are set after it. close shuts the journal opened here, even if change brought another one.
 */
export function openPlaces(folder: string, change: Partial<MoveNeeds> = {}): TestPlaces {
  locateUserData(() => folder);
  const paths = databasePathsIn(folder);
  ensureApplicationDataDirectories(paths);
  const annsRoot = path.join(paths.storageDir, 'stores', ANN);
  for (const kind of STORED_FILE_KINDS) mkdirSync(path.join(annsRoot, kind), { recursive: true });
  const open = (file: string) => {
    const database = new DatabaseSync(file);
    // SQLite keeps this setting per connection and not in the file, so it is set as each database
    // is opened.
    database.exec('PRAGMA foreign_keys = ON');
    createLatestSchema(database);
    return database;
  };
  const databases = { device: open(paths.dbPath), ann: open(path.join(paths.dbDir, 'ann.db')) };
  const side = (accountId: string | null, database: DatabaseSync, storageRoot: string): Side => ({
    accountId,
    dataStore: new SqliteDataStore(() => database, accountId),
    storageRoot,
  });
  const journal = new TransferJournal(path.join(paths.dbDir, 'account-transfers.db'), 'device');
  return {
    journal,
    source: side(null, databases.device, paths.storageDir),
    target: side(ANN, databases.ann, annsRoot),
    // No cloud is waited for, so a move can end in one run. A test of that wait passes its own
    // needsCloud and confirm in change.
    needsCloud: async () => false,
    confirm: async () => false,
    ...change,
    databases,
    close() {
      journal.close();
      databases.device.close();
      databases.ann.close();
    },
  };
}

export const REQUEST = {
  requestId: 'request',
  sourceAccountId: null,
  targetAccountId: ANN,
  sourceKind: 'folder',
  sourceId: ROOT,
  targetSpaceId: null,
} as const;

/** A folder with another one in it, in which a lecture has one of everything. */
export async function addLecture({ source }: Pick<TestPlaces, 'source'>): Promise<void> {
  const { dataStore: store, storageRoot } = source;
  // saveContext and recordOverwrittenNoteContent below are handed no store, so the account's
  // context has to be around them. Folders go in before the note, and the note before its parts,
  // so that a row finds its parent.
  await runWithAccountOperation({ ...source, auth: null }, async () => {
    await store.execute("INSERT INTO folders (id, name, path) VALUES (?, 'Physics', '/')", [ROOT]);
    await store.execute(
      "INSERT INTO folders (id, name, path, parent_id) VALUES (?, 'Week 1', '/Week 1', ?)",
      [id(2), ROOT],
    );
    await store.execute(
      "INSERT INTO lecture_notes (id, title, lecture_date, folder_id) VALUES (?, 'Forces', '2026-03-02', ?)",
      [id(3), id(2)],
    );
    const components = new NoteComponentsRepository(store);
    const files = new FileMetadataRepository(store);
    // The bytes hold the file's own name, so two files that were mixed up can be told apart.
    const addFile = async (component_type: string, name: string, mime: string) => {
      const file = path.join(storageRoot, name);
      writeFileSync(file, `Bytes of ${name}`);
      const facts = await files.registerFile(file, mime);
      return components.createNoteComponent({
        note_id: id(3),
        component_type,
        title: name,
        file_inode: String(facts?.inode),
      } as Parameters<typeof components.createNoteComponent>[0]);
    };
    await addFile('recording', 'recordings/forces.wav', 'audio/wav');
    const slides = await addFile('slides', 'slides/forces.pdf', 'application/pdf');
    await addFile('video', 'videos/forces.mp4', 'video/mp4');
    const picture = path.join(storageRoot, 'files', 'board.png');
    writeFileSync(picture, 'Small picture');
    const { fileRefId, fileUrl } = await registerEditorImageReference(
      { context: { ...source, auth: null }, noteId: id(3), spaceId: null },
      {
        path: picture,
        bytes: Buffer.from('Small picture'),
        mimeType: 'image/png',
        originalName: 'board.png',
      },
    );
    // The original's bytes differ from those of the picture in the note, so a test can tell which
    // of the two arrived.
    await writeImageOriginal(picture, fileRefId, { bytes: Buffer.from('Large picture'), extension: '.png' });
    const old = path.join(storageRoot, 'files', 'old (1).png');
    writeFileSync(old, 'Old picture');
    // The first picture is tied to a registered reference, the second only to a path and a url,
    // without a fileRefId.
    const text = [
      { type: 'img', url: fileUrl, fileRefId, children: [{ text: '' }] },
      { type: 'img', url: createEditorMediaUrl(old), localPath: old, children: [{ text: '' }] },
    ];
    // Without metadata the column gets NULL and not the text 'null', as && stops before
    // JSON.stringify.
    const add = (component_type: string, content_text: string, metadata: object | null = null) =>
      store.execute(
        'INSERT INTO note_components (id, note_id, component_type, title, content_text, metadata) VALUES (?, ?, ?, ?, ?, ?)',
        [crypto.randomUUID(), id(3), component_type, '', content_text, metadata && JSON.stringify(metadata)],
      );
    await add('meeting_notes', JSON.stringify(text));
    await add('slide_memo', 'On the exam', { slidesComponentId: slides?.id, slideIndex: 0 });
    // The chat names the lecture and a note 99 that is not made here, so one of its two ids leads
    // nowhere.
    await store.execute(
      "INSERT INTO chat_sessions (id, note_id, title, context_config) VALUES (?, ?, 'Chat', ?)",
      [id(4), id(3), JSON.stringify({ noteIds: [id(3), id(99)] })],
    );
    await store.execute(
      "INSERT INTO chat_messages (id, session_id, role, content, message_json) VALUES (?, ?, 'user', 'Why?', '{\"parts\":[]}')",
      [id(5), id(4)],
    );
    await contextStore.saveContext(id(3), 'Newton');
    // The overwritten text is itself the id of the inner folder: an id that stands in plain text.
    await recordOverwrittenNoteContent(
      { id: slides?.id ?? '', note_id: id(3), component_type: 'memo', content_text: id(2) },
      '',
    );
  });
}
