import { setupNoteComponentHandlers } from './component-operations.ts';
import { setupFolderHandlers } from './folder-operations.ts';
import { setupLectureNoteHandlers } from './note-operations.ts';
import { setupSidebarHandlers } from './sidebar-operations.ts';
import { setupSlideMemoHandlers } from './slide-memo-operations.ts';
import { setupNoteTrashHandlers } from './trash-operations.ts';

/** All that windows may ask about notes and what they hold. */
export function setupNoteOperations(): void {
  setupSidebarHandlers();
  setupFolderHandlers();
  setupLectureNoteHandlers();
  setupNoteComponentHandlers();
  setupSlideMemoHandlers();
  setupNoteTrashHandlers();
}
