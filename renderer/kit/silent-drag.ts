const nothing = () => undefined;

/** For what only the pointer drags: the drag and drop kit's hints about keys would be wrong there. */
export const SILENT_DRAG = {
  screenReaderInstructions: { draggable: '' },
  announcements: { onDragStart: nothing, onDragOver: nothing, onDragEnd: nothing, onDragCancel: nothing },
};
