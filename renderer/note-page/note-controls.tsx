import { type ComponentType, Suspense } from 'react';
import { NoteAutomationRunsButton } from '#renderer/automations/note-panel/note-automation-runs-button.tsx';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { useIsPersonalNote } from '#renderer/notes/note-provider.tsx';
import { ShareDestinationButton } from '#renderer/sharing/destinations/share-destination-button.tsx';
import { ShareNoteButton } from '#renderer/sharing/share-note-button.tsx';
import { AddPdfButton } from '#renderer/slides/add-pdf-button.tsx';

export interface NoteControlProps {
  noteId: string;
  /** In the toolbar over slides a control is an icon without a word, or a small button. */
  hasSlides: boolean;
}

interface NoteControl {
  key: string;
  /** Always, when absent. What needs a service asks `availableFeatures`, too. */
  isOffered?: (note: { hasSlides: boolean; isPersonal: boolean }) => boolean;
  View: ComponentType<NoteControlProps>;
}

/**
 * What can be done with a note as a whole, in the order in which it stands at the page's upper right: in a row over the
 * text, or in the toolbar over the slides. A room joins with a line; what it opens comes by `lazy`.
 */
const NOTE_CONTROLS: readonly NoteControl[] = [
  {
    key: 'addPdf',
    isOffered: ({ hasSlides }) => !hasSlides,
    View: ({ noteId }) => <AddPdfButton noteId={noteId} />,
  },
  {
    key: 'share',
    isOffered: () => availableFeatures.sharing,
    View: ({ noteId }) => <ShareNoteButton noteId={noteId} />,
  },
  {
    key: 'destinations',
    isOffered: () => availableFeatures.sharing,
    View: ({ noteId }) => <ShareDestinationButton noteId={noteId} />,
  },
  {
    key: 'automations',
    isOffered: () => availableFeatures.automations,
    View: ({ noteId }) => <NoteAutomationRunsButton noteId={noteId} />,
  },
];

export function NoteControls({ noteId, hasSlides }: NoteControlProps) {
  const isPersonal = useIsPersonalNote(noteId);
  return NOTE_CONTROLS.map(
    ({ key, isOffered, View }) =>
      (isOffered?.({ hasSlides, isPersonal }) ?? true) && (
        <Suspense key={key} fallback={null}>
          <View noteId={noteId} hasSlides={hasSlides} />
        </Suspense>
      ),
  );
}
