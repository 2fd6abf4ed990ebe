import { NoteComponentsRepository } from './components/note-components-repository.ts';
import { FileMetadataRepository } from './files/file-metadata-repository.ts';
import { FoldersRepository } from './library/folders-repository.ts';
import { LectureNotesRepository } from './library/lecture-notes-repository.ts';
import { TeamspacesRepository } from './spaces/teamspaces-repository.ts';

/** The way of the whole core to notes. Every call acts on the store of the account that is running. */
export class DatabaseService {
  static #instance: DatabaseService | null = null;

  readonly folders = new FoldersRepository();
  readonly lectureNotes = new LectureNotesRepository();
  readonly noteComponents = new NoteComponentsRepository();
  readonly fileMetadata = new FileMetadataRepository();
  readonly teamspaces = new TeamspacesRepository();

  static getInstance(): DatabaseService {
    DatabaseService.#instance ??= new DatabaseService();
    return DatabaseService.#instance;
  }
}
