import { setupNoteComponentHandlers } from './components/component-operations.ts';
import { setupFolderHandlers } from './library/folder-operations.ts';
import { setupLectureNoteHandlers } from './library/note-operations.ts';
import { setupSidebarHandlers } from './library/sidebar-operations.ts';
import { setupSlideMemoHandlers } from './slides/slide-memo-operations.ts';
import { setupNoteTrashHandlers } from './trash/trash-operations.ts';

/** All that windows may ask about notes and what they hold. */
export function setupNoteOperations(): void {
  setupSidebarHandlers();
  setupFolderHandlers();
  setupLectureNoteHandlers();
  setupNoteComponentHandlers();
  setupSlideMemoHandlers();
  setupNoteTrashHandlers();
}
