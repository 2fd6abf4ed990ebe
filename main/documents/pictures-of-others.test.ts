/*
 * Checks that markPicturesOfOthers marks a picture with an outside address both in a note's open
 * document and in its stored rows. One note gets two components with the same text: the
 * meeting_notes one is the note's body and is changed through its live document, the slide_memo
 * one is rewritten in the store. The work runs in the account 'ann', whose library is built before
 * and removed after.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { connectPages } from '#bridge/server/events.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { setupNoteOperations } from '#main/notes/operations.ts';
import { createTestLibrary, notesAlone, type TestLibrary } from '#main/notes/test-library.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import { openDocuments } from './open-documents.ts';
import { markPicturesOfOthers } from './pictures-of-others.ts';
import { closeAccountMeetingNotes, getMeetingNotesService } from './registry.ts';
import { serveTestWindows } from './test-window.ts';

let library: TestLibrary;
let context: AccountOperationContext;

beforeAll(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  library = createTestLibrary();
  context = { accountId: 'ann', dataStore: library.store, storageRoot: library.path('ann'), auth: null };
  serveTestWindows();
  setupNoteOperations({ ...notesAlone, openDocuments });
});
afterAll(async () => {
  // Documents close first, while the store that they save to is still there.
  await closeAccountMeetingNotes('ann');
  connectPages(null);
  vi.restoreAllMocks();
  library.remove();
});

test('pictures of a note that leaves a channel go on waiting for a click, also where the note is open', async () => {
  await library.addNote('note');
  const { noteComponents } = DatabaseService.getInstance();
  const address = 'https://example.com/?who';
  const text = [
    { type: 'p', children: [{ text: 'words' }] },
    { type: 'img', url: address, children: [{ text: '' }] },
  ];
  for (const component_type of ['meeting_notes', 'slide_memo'] as const) {
    const content_text = serializeStoredRichText(text);
    await noteComponents.createNoteComponent({ note_id: 'note', component_type, title: '', content_text });
  }
  // One entry for each block: the paragraph stays without a mark, the picture gets true.
  const marked = [undefined, true];
  await runWithAccountOperation(context, async () => {
    // Opened before the marking, so that the change has to arrive in a document that is already in
    // use.
    const session = await getMeetingNotesService().openForWriting('note');
    await markPicturesOfOthers(['note']);
    expect(session.collab.value.map(({ unreviewed }) => unreviewed)).toEqual(marked);
    // No flush comes before this, so the marks must be in the store once markPicturesOfOthers has
    // resolved.
    for (const { content_text } of await noteComponents.getNoteComponentsByNoteId('note')) {
      expect(parseStoredRichText(content_text).map(({ unreviewed }) => unreviewed)).toEqual(marked);
    }
  });
});
