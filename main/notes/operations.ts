/*
 * Registers the handlers of all note operations in one call. The caller hands over a single
 * `needs` object, which is passed on whole; the sidebar, trash and transcript groups take nothing
 * from it.
 */
import { type NoteComponentNeeds, setupNoteComponentHandlers } from './components/component-operations.ts';
import { setupFolderHandlers } from './library/folder-operations.ts';
import { type LectureNoteNeeds, setupLectureNoteHandlers } from './library/note-operations.ts';
import { setupSidebarHandlers } from './library/sidebar-operations.ts';
import { type EditorMediaNeeds, setupEditorMediaHandlers } from './media/editor-media-operations.ts';
import { setupSlideMemoHandlers } from './slides/slide-memo-operations.ts';
import { setupTranscriptHandlers } from './transcripts/transcript-operations.ts';
import { setupNoteTrashHandlers } from './trash/trash-operations.ts';

/** What notes need from the rooms above them. */
export interface NoteNeeds extends LectureNoteNeeds, NoteComponentNeeds, EditorMediaNeeds {}

/** All that windows may ask about notes and what they hold. */
export function setupNoteOperations(needs: NoteNeeds): void {
  setupSidebarHandlers();
  // Folders and slide memos add no interface to `NoteNeeds`, so what they require must already be
  // covered by the three it extends, or this no longer compiles.
  setupFolderHandlers(needs);
  setupLectureNoteHandlers(needs);
  setupNoteComponentHandlers(needs);
  setupSlideMemoHandlers(needs);
  setupEditorMediaHandlers(needs);
  setupNoteTrashHandlers();
  setupTranscriptHandlers();
}
