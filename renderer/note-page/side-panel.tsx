import { type LucideIcon, MessageCircle } from 'lucide-react';
import { type ComponentType, useCallback, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { TabSwitcher } from '#renderer/kit/tab-switcher.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { type DockedSpace, UNDOCKED } from '#renderer/transcript/panel/panel-geometry.ts';
import type { TabViewProps } from './desk/desk-tabs.tsx';
import { NoteChat } from './note-chat.tsx';

interface SidePanel {
  key: 'chat';
  label: 'chatTab';
  Icon: LucideIcon;
  isOffered: boolean;
  View: ComponentType<TabViewProps>;
}

/**
 * What can stand at the right of a note without slides, each with a button over the text. A room joins with a line. The
 * transcript is there, too, while it is docked at that side. The panels around slides have a table of their own:
 * desk/desk-tabs.tsx.
 */
const SIDE_PANELS: readonly SidePanel[] = [
  {
    key: 'chat',
    label: 'chatTab',
    Icon: MessageCircle,
    isOffered: availableFeatures.chat,
    View: NoteChat,
  },
];
const OFFERED = SIDE_PANELS.filter(({ isOffered }) => isOffered);

type SideTab = 'transcript' | SidePanel['key'];

const labelOf = (tab: SideTab) => `${tab}Tab` as const;

export interface SidePanelState {
  /** Null while the panel is closed. */
  tab: SideTab | null;
  tabs: readonly SideTab[];
  /** In the note that is on screen. */
  isJustOpened: boolean;
  open(tab: SideTab): void;
  close(): void;
  /** Hears where the transcript stands: whoever docks it at this side wants to see it. */
  followTranscript(space: DockedSpace): void;
}

/** The panel stays open from one note to the next. */
export function useSidePanel(noteId: string, isTranscriptDockedThere: boolean): SidePanelState {
  const [openedIn, setOpenedIn] = useState<string>();
  // Another note comes with the panel open: its chat mustn't take the caret, not even once.
  if (openedIn !== undefined && openedIn !== noteId) setOpenedIn(undefined);
  const [chosen, setChosen] = useState<SideTab | null>(null);
  const tabs: SideTab[] = [
    ...(isTranscriptDockedThere ? (['transcript'] as const) : []),
    ...OFFERED.map(({ key }) => key),
  ];
  const tab = chosen && (tabs.includes(chosen) ? chosen : (tabs[0] ?? null));
  const space = useRef(UNDOCKED);
  const followTranscript = useCallback((next: DockedSpace) => {
    const isMoved = space.current !== UNDOCKED && space.current.dock !== 'right' && next.dock === 'right';
    if (isMoved) setChosen((now) => now && 'transcript');
    space.current = next;
  }, []);
  const open = (next: SideTab) => {
    setOpenedIn(noteId);
    setChosen(next);
  };
  return {
    tab,
    tabs,
    isJustOpened: openedIn === noteId,
    open,
    close: () => setChosen(null),
    followTranscript,
  };
}

/** One for each panel, in the row of the note's controls. */
export function SidePanelButtons({ tab, open, close }: SidePanelState) {
  const { t } = useTranslation('transcript');
  return OFFERED.map(({ key, label, Icon }) => (
    <ToolButton
      key={key}
      label={t(label)}
      aria-pressed={tab === key}
      className={cn('size-8', tab === key && 'bg-accent text-accent-foreground')}
      onClick={() => (tab === key ? close() : open(key))}
    >
      <Icon aria-hidden />
    </ToolButton>
  ));
}

/** `transcriptRef` is given the place for the transcript. */
export function SidePanelView({
  noteId,
  state: { tab, tabs, isJustOpened, open },
  transcriptRef,
}: {
  noteId: string;
  state: SidePanelState;
  transcriptRef: (place: HTMLElement | null) => void;
}) {
  const { t } = useTranslation('transcript');
  const panel = OFFERED.find(({ key }) => key === tab);
  return (
    <aside className="panel-from-right flex size-full flex-col border-l bg-background">
      {tabs.length > 1 && (
        <div className="flex h-12 shrink-0 items-center border-b px-3">
          <TabSwitcher
            tabs={tabs.map((key) => ({ key, label: t(labelOf(key)) }))}
            activeTab={tab ?? ''}
            onTabChange={(key) => open(key as SideTab)}
          />
        </div>
      )}
      {tabs.includes('transcript') && (
        // It stays, so that what is played or searched for goes on.
        <div ref={transcriptRef} hidden={tab !== 'transcript'} className="min-h-0 flex-1" />
      )}
      {panel && (
        <div className="min-h-0 flex-1">
          <panel.View noteId={noteId} isJustOpened={isJustOpened} />
        </div>
      )}
    </aside>
  );
}
