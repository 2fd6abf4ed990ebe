import type { Sender } from '#bridge/server/caller.ts';
import { connectPages } from '#bridge/server/events.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { connectToModels } from '#main/models/test-models.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { createTestLibrary, type TestLibrary } from '#main/notes/test-library.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import type { NoteComponentRow, NoteComponentType } from '#shared/notes/note-component.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { AI_SETTINGS, CUSTOM_PROMPTS, SLIDE_TEXT_ATTEMPTS } from './settings.ts';

/** For tests of texts that a model writes: notes, a window that hears all events, and the cloud, which acts as the model. */
export interface NoteAiTest {
  readonly cloud: Cloud;
  readonly library: TestLibrary;
  /** What windows were told, without repeating the account. */
  readonly events: { name: string; payload: Record<string, unknown> }[];
  /** The id of an empty note. What windows and models heard of earlier ones is forgotten. */
  newNote(): Promise<string>;
  /** Work in the notes of the device, as every operation of a window. */
  inNotes<T>(work: () => T): T;
  addComponent(noteId: string, type: NoteComponentType, text: string): Promise<NoteComponentRow>;
  componentOf(noteId: string, type: NoteComponentType): Promise<NoteComponentRow | undefined>;
  remove(): Promise<void>;
}

const SETTINGS = {
  language: 'en',
  transcription: { lectureLanguage: 'en' },
  autoSummarizeAfterRecording: false,
  autoSummaryOfferAsked: false,
  openAiCompatibleApiUrl: '',
  openAiCompatibleApiKey: '',
};

export async function createNoteAiTest(): Promise<NoteAiTest> {
  const cloud = await startCloud();
  const library = createTestLibrary();
  const folder = library.path('../user');
  settingsStorage.open(folder, createSecrets(folder));
  // The cast turns off type checking for this namespace, so the compiler does not report a wrong
  // key or value in the defaults.
  settingsStorage.registerNamespace({ name: 'settings', defaults: SETTINGS } as never);
  settingsStorage.registerNamespace(AI_SETTINGS);
  settingsStorage.registerNamespace(CUSTOM_PROMPTS);
  settingsStorage.registerNamespace(SLIDE_TEXT_ATTEMPTS);
  await connectToModels(cloud);

  const events: NoteAiTest['events'] = [];
  let noteCount = 0;
  const window = {
    isDestroyed: () => false,
    // The account id is taken out of the payload here, so a test can compare an event with toEqual
    // and name only the fields it cares about.
    send(name: string, { accountId: _, ...payload }: Record<string, unknown>) {
      events.push({ name, payload });
    },
  };
  // The list holds a single window, so an event sent to all windows is recorded once.
  connectPages({ all: () => [window as unknown as Sender], main: () => window as unknown as Sender });

  const context: AccountOperationContext = {
    accountId: null,
    dataStore: library.store,
    storageRoot: library.path(''),
    auth: null,
    // Background work starts at once and its promise is handed back, so a test can wait for it.
    runBackground: async (work) => work(),
  };
  const { noteComponents } = DatabaseService.getInstance();
  return {
    cloud,
    library,
    events,
    async newNote() {
      const noteId = `note-${++noteCount}`;
      await library.addNote(noteId);
      // Emptied in place, because the window and the test hold this same array. It happens after
      // the note is added, so events from adding it are dropped too.
      events.length = 0;
      cloud.models.calls.length = 0;
      return noteId;
    },
    inNotes: (work) => runWithAccountOperation(context, work),
    async addComponent(note_id, component_type, content_text) {
      // The title repeats the component type, as the tests only choose type and text.
      const component = { note_id, component_type, title: component_type, content_text };
      return (await noteComponents.createNoteComponent(component)) as NoteComponentRow;
    },
    componentOf: async (noteId, type) => (await noteComponents.getNoteComponentsByType(noteId, type))[0],
    async remove() {
      connectPages(null);
      library.remove();
      await cloud.stop();
    },
  };
}
