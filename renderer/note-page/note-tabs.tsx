import { type ComponentType, lazy, useCallback, useState } from 'react';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { useIsPersonalNote } from '#renderer/notes/note-provider.tsx';
import { useIsSummarizing } from '#renderer/summary/running-summaries.ts';
import { SummaryView } from '#renderer/summary/summary-view.tsx';
import { useVoiceNoteStatus } from '#renderer/summary/use-voice-note-status.ts';

const StudyNoteTab = lazy(async () => ({
  default: (await import('#renderer/study/study-note-tab.tsx')).StudyNoteTab,
}));

export interface CompanionTabProps {
  noteId: string;
  /** For controls over the end of the text. */
  controlsPlace: HTMLElement | null;
  /** For a menu beside the tabs. */
  menuPlace: HTMLElement | null;
}

interface CompanionTab {
  key: 'summary' | 'study';
  label: 'summaryTab' | 'studyTab';
  /** `hasSummary`: also one that is being written. */
  isOffered: (note: { hasSummary: boolean; isPersonal: boolean; isOpen: boolean }) => boolean;
  /** Its text is searched as the note's own is. */
  isText?: true;
  View: ComponentType<CompanionTabProps>;
}

/**
 * What a note's page has beside the note's own text, in this order. A room joins with a line. Its view is there only while
 * it is looked at; a large one comes by `lazy`. The panels around slides have a table of their own: desk/desk-tabs.tsx.
 */
export const COMPANION_TABS: readonly CompanionTab[] = [
  {
    key: 'summary',
    label: 'summaryTab',
    // Deleted while it is looked at, it stays until the user leaves it.
    isOffered: ({ hasSummary, isOpen }) => hasSummary || isOpen,
    isText: true,
    View: (props) => <SummaryView {...props} showAutosaveIndicator={false} />,
  },
  {
    key: 'study',
    label: 'studyTab',
    // Quizzes are the user's own, and so are the notes that they are made of.
    isOffered: ({ isPersonal }) => availableFeatures.study && isPersonal,
    View: StudyNoteTab,
  },
];

export type NoteTab = 'note' | CompanionTab['key'];

/** A note opens with its summary, if it has one. No tab is active until that is known. */
export function useNoteTabs(noteId: string) {
  const { hasSummary: isSummarized, isSummaryCurrent } = useVoiceNoteStatus(noteId);
  const hasSummary = useIsSummarizing(noteId) || isSummarized;
  const isPersonal = useIsPersonalNote(noteId);
  const [chosen, setChosen] = useState<{ noteId: string; tab: NoteTab }>();
  if (chosen?.noteId !== noteId && isSummaryCurrent && hasSummary !== undefined) {
    setChosen({ noteId, tab: hasSummary ? 'summary' : 'note' });
  }
  const chosenTab = chosen?.noteId === noteId ? chosen.tab : undefined;
  const companions = COMPANION_TABS.filter(({ key, isOffered }) =>
    isOffered({ hasSummary: hasSummary ?? false, isPersonal, isOpen: key === chosenTab }),
  );
  const companion = companions.find(({ key }) => key === chosenTab);
  const activeTab: NoteTab | undefined = chosenTab && (companion?.key ?? 'note');
  return {
    companions,
    activeTab,
    /** The find keys do nothing over a tab without a text. */
    hasText: companion?.isText ?? !companion,
    setActiveTab: useCallback((tab: NoteTab) => setChosen({ noteId, tab }), [noteId]),
  };
}
