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

/** What a registry lets others do, by functions that need no `this`. */
type Registry = Omit<VideoRegistry, 'clear'>;

export interface VideoPlayback extends Registry {
  activeVideo: TimelineSnapshot | undefined;
}

const nothing = () => {};
const WITHOUT_VIDEOS: Registry = {
  getActive: () => undefined,
  subscribe: () => nothing,
  registerVideo: () => nothing,
  registerCompetingMediaPause: () => nothing,
  reportVideoState: nothing,
  seekVideoToTimeline: () => false,
  deactivateVideo: nothing,
};

const Context = createContext(WITHOUT_VIDEOS);

/** The videos of the note in view, and which of them plays. */
export function useVideoPlayback(): VideoPlayback {
  const registry = useContext(Context);
  const activeVideo = useSyncExternalStore(registry.subscribe, registry.getActive);
  return useMemo(() => ({ ...registry, activeVideo }), [registry, activeVideo]);
}

/** `scopeKey` is the note's id: with another one nothing of the last note plays on. */
export function VideoPlaybackProvider({ scopeKey, children }: { scopeKey: string; children: ReactNode }) {
  const [registry] = useState(() => new VideoRegistry());
  // biome-ignore lint/correctness/useExhaustiveDependencies: ends with each note
  useLayoutEffect(() => () => registry.clear(), [registry, scopeKey]);
  return <Context.Provider value={registry}>{children}</Context.Provider>;
}
