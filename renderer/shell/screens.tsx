import { lazy, type ReactNode, Suspense, useEffect } from 'react';
import { type NavigationLocation, ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { GameScreen, hasGame } from '#renderer/home/game-web-view.tsx';
import { HomeScreen } from '#renderer/home/home-screen.tsx';
import '#renderer/note-page/first-words.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';

/** The editor is most of the program's code: the window shows without it, and it follows at once. */
const loadNoteLayout = () => import('#renderer/note-page/note-layout.tsx');
const NoteLayout = lazy(async () => ({ default: (await loadNoteLayout()).NoteLayout }));

const GlobalChatView = lazy(async () => ({
  default: (await import('#renderer/chat/global-chat-view.tsx')).GlobalChatView,
}));
const PluginsView = lazy(async () => ({
  default: (await import('#renderer/extensions/plugins-view.tsx')).PluginsView,
}));
const SharedNotesView = lazy(async () => ({
  default: (await import('#renderer/sharing/shared-notes-view.tsx')).SharedNotesView,
}));
const StudyView = lazy(async () => ({ default: (await import('#renderer/study/study-view.tsx')).StudyView }));

const TeamspaceView = lazy(async () => ({
  default: (await import('#renderer/home/teams/teamspace-view.tsx')).TeamspaceView,
}));
const WorkspaceView = lazy(async () => ({
  default: (await import('#renderer/home/teams/workspace-view.tsx')).WorkspaceView,
}));

const WikiView = lazy(async () => ({ default: (await import('#renderer/wiki/wiki-view.tsx')).WikiView }));

type Section = NavigationLocation['section'];
type PlaceIn<Name extends Section> = NavigationLocation & { section: Name };
type Screens = {
  [Name in Section]?: (place: PlaceIn<Name>, frame: { sidebarCollapsed: boolean }) => ReactNode;
};

/**
 * What the main window shows, by the section of the current place. A room joins with a line for its section, and takes
 * its screen by `lazy`: the first frame needs none of them. A place without a screen here shows the notes.
 */
const SCREENS: Screens = {
  home: ({ folderPathIds }) => <HomeScreen section="home" folderPathIds={folderPathIds} />,
  personal: ({ folderPathIds }) => <HomeScreen section="personal" folderPathIds={folderPathIds} />,
  workspace: () => <WorkspaceView />,
  teamspace: ({ spaceId, folderPathIds }) => (
    <TeamspaceView spaceId={spaceId} folderPathIds={folderPathIds} />
  ),
  note: ({ noteId }, frame) => <NoteLayout noteId={noteId} {...frame} />,
  ...(availableFeatures.chat && {
    chat: ({ workspaceId, sourceScope }: PlaceIn<'chat'>) => (
      <GlobalChatView workspaceId={workspaceId} sourceScope={sourceScope} />
    ),
  }),
  plugins: ({ destination }) => <PluginsView destination={destination} />,
  ...(availableFeatures.study && { study: ({ view }: PlaceIn<'study'>) => <StudyView view={view} /> }),
  ...(availableFeatures.sharing && { sharedNotes: () => <SharedNotesView /> }),
  ...(availableFeatures.wiki && { wiki: () => <WikiView /> }),
  ...(hasGame && { game: () => <GameScreen /> }),
};

function drawScreen<Name extends Section>(place: PlaceIn<Name>, frame: { sidebarCollapsed: boolean }) {
  const draw = SCREENS[place.section as Name];
  return draw ? draw(place, frame) : SCREENS.home?.(ROOT_HOME, frame);
}

/** The screen of the current place. */
export function SectionScreen({ sidebarCollapsed }: { sidebarCollapsed: boolean }) {
  const { currentLocation } = useNavigation();
  const { isLoading } = useSidebar();
  useEffect(() => {
    // First the notes: both at once would only delay them.
    if (isLoading) return;
    const waiting = requestIdleCallback(() => void loadNoteLayout());
    return () => cancelIdleCallback(waiting);
  }, [isLoading]);
  return <Suspense fallback={null}>{drawScreen(currentLocation, { sidebarCollapsed })}</Suspense>;
}
