import { FileMetadataRepository } from './file-metadata-repository.ts';
import { FoldersRepository } from './folders-repository.ts';
import { LectureNotesRepository } from './lecture-notes-repository.ts';
import { NoteComponentsRepository } from './note-components-repository.ts';
import { TeamspacesRepository } from './teamspaces-repository.ts';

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
