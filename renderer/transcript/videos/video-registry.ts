import type { Stop } from '#shared/emitter.ts';

/** A player that has loaded its video. */
export interface VideoRegistration {
  componentId: string;
  durationMs: number;
  /** Where the video begins on the note's audio timeline. */
  timelineOffsetMs: number;
  pause(): void;
  /** Rejects when the player may not start. */
  seekAndPlay(videoTimeMs: number): Promise<void>;
}

/** The video that plays or was used last, at its place on the note's timeline. */
export interface TimelineSnapshot {
  componentId: string;
  currentTimeMs: number;
  durationMs: number;
  isPlaying: boolean;
}

/** A note's videos, of which at most one is active; whatever else plays makes way for it. */
export class VideoRegistry {
  readonly #listeners = new Set<() => void>();
  readonly #videos = new Map<string, VideoRegistration>();
  #pauseCompeting: (() => void) | undefined;
  #active: TimelineSnapshot | undefined;

  readonly getActive = (): TimelineSnapshot | undefined => this.#active;

  readonly subscribe = (listener: () => void): Stop => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  #publish(active: TimelineSnapshot | undefined): void {
    this.#active = active;
    for (const listener of this.#listeners) listener();
  }

  readonly registerVideo = (video: VideoRegistration): Stop => {
    this.#videos.set(video.componentId, video);
    return () => {
      if (this.#videos.get(video.componentId) !== video) return;
      const isActive = this.#active?.componentId === video.componentId;
      if (isActive) this.deactivateVideo();
      this.#videos.delete(video.componentId);
    };
  };

  readonly registerCompetingMediaPause = (pause: () => void): Stop => {
    this.#pauseCompeting = pause;
    return () => {
      if (this.#pauseCompeting === pause) this.#pauseCompeting = undefined;
    };
  };

  /** What a player tells of itself. `activate`: the user has just used it, even if it doesn't play. */
  readonly reportVideoState = (
    componentId: string,
    videoTimeMs: number,
    isPlaying: boolean,
    activate = false,
  ): void => {
    const video = this.#videos.get(componentId);
    const before = this.#active;
    const isActive = before?.componentId === componentId;
    if (!video || !(isPlaying || activate || isActive)) return;
    this.#active = snapshotOf(video, videoTimeMs, isPlaying);
    if (activate || (isPlaying && !(isActive && before.isPlaying))) this.#pauseCompeting?.();
    if (before && !isActive) this.#videos.get(before.componentId)?.pause();
    this.#publish(snapshotOf(video, videoTimeMs, isPlaying));
  };

  /** False when no video shows that moment. */
  readonly seekVideoToTimeline = (ms: number): boolean => {
    const covers = (video: VideoRegistration | undefined) =>
      video !== undefined && video.timelineOffsetMs <= ms && ms <= video.timelineOffsetMs + video.durationMs;
    const before = this.#active && this.#videos.get(this.#active.componentId);
    const target = covers(before) ? before : [...this.#videos.values()].find(covers);
    if (!target) return false;
    this.#pauseCompeting?.();
    const videoTimeMs = ms - target.timelineOffsetMs;
    this.#active = snapshotOf(target, videoTimeMs, true);
    if (before && before !== target) before.pause();
    this.#publish(snapshotOf(target, videoTimeMs, true));
    target.seekAndPlay(videoTimeMs).catch(() => {
      if (this.#active?.componentId === target.componentId)
        this.#publish({ ...this.#active, isPlaying: false });
    });
    return true;
  };

  readonly deactivateVideo = (): void => {
    const active = this.#active && this.#videos.get(this.#active.componentId);
    if (!this.#active) return;
    // First forgotten: what its player then tells of itself must not bring it back.
    this.#publish(undefined);
    active?.pause();
  };

  clear(): void {
    this.deactivateVideo();
    this.#videos.clear();
  }
}

function snapshotOf(
  { componentId, durationMs, timelineOffsetMs }: VideoRegistration,
  videoTimeMs: number,
  isPlaying: boolean,
): TimelineSnapshot {
  const currentTimeMs = timelineOffsetMs + Math.min(Math.max(0, videoTimeMs), durationMs);
  return { componentId, currentTimeMs, durationMs, isPlaying };
}
