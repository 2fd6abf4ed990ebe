import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { type TimelineSnapshot, VideoRegistry } from './video-registry.ts';

export interface VideoPlayback
  extends Pick<
    VideoRegistry,
    | 'registerVideo'
    | 'registerCompetingMediaPause'
    | 'reportVideoState'
    | 'seekVideoToTimeline'
    | 'deactivateVideo'
  > {
  activeVideo: TimelineSnapshot | undefined;
}

const nothing = () => {};
const none = () => undefined;
const WITHOUT_VIDEOS = {
  registerVideo: () => nothing,
  registerCompetingMediaPause: () => nothing,
  reportVideoState: nothing,
  seekVideoToTimeline: () => false,
  deactivateVideo: nothing,
};

const Context = createContext<VideoRegistry | undefined>(undefined);

/** The videos of the note in view, and which of them plays. */
export function useVideoPlayback(): VideoPlayback {
  const registry = useContext(Context);
  const activeVideo = useSyncExternalStore(
    registry?.subscribe ?? subscribeToNothing,
    registry?.getActive ?? none,
  );
  return useMemo(() => {
    const {
      registerVideo,
      registerCompetingMediaPause,
      reportVideoState,
      seekVideoToTimeline,
      deactivateVideo,
    } = registry ?? WITHOUT_VIDEOS;
    return {
      activeVideo,
      registerVideo,
      registerCompetingMediaPause,
      reportVideoState,
      seekVideoToTimeline,
      deactivateVideo,
    };
  }, [registry, activeVideo]);
}

const subscribeToNothing = () => nothing;

/** `scopeKey` is the note's id: with another one nothing of the last note plays on. */
export function VideoPlaybackProvider({ scopeKey, children }: { scopeKey: string; children: ReactNode }) {
  const [registry] = useState(() => new VideoRegistry());
  // biome-ignore lint/correctness/useExhaustiveDependencies: ends with each note
  useLayoutEffect(() => () => registry.clear(), [registry, scopeKey]);
  return <Context.Provider value={registry}>{children}</Context.Provider>;
}
