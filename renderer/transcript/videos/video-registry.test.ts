/*
 * Checks the registry with mock players: which video is active, who gets paused, and how places on
 * the note's timeline turn into video times. Each test builds its own registry, so no state passes
 * between them.
 */
import { expect, test, vi } from 'vitest';
import { VideoRegistry } from './video-registry.ts';

function setUp() {
  const registry = new VideoRegistry();
  const pauseSound = vi.fn();
  registry.registerCompetingMediaPause(pauseSound);
  const add = (componentId: string, timelineOffsetMs: number, seekAndPlay = vi.fn(async () => {})) => {
    // As a real player does, it tells at once that it was paused.
    const pause = vi.fn(() => registry.reportVideoState(componentId, 500, false));
    const unregister = registry.registerVideo({
      componentId,
      durationMs: 10_000,
      timelineOffsetMs,
      pause,
      seekAndPlay,
    });
    return { pause, seekAndPlay, unregister };
  };
  return { registry, pauseSound, add };
}

test('one video plays at a time, and silences the recording once', () => {
  const { registry, pauseSound, add } = setUp();
  const [a, b] = [add('a', 0), add('b', 60_000)];
  registry.reportVideoState('a', 1000, true, true);
  // The video is already active and playing, so this report must not pause the recording again.
  registry.reportVideoState('a', 1200, true);
  expect(pauseSound).toHaveBeenCalledTimes(1);
  // 90,000 is past the end of the video and is cut to its 10,000; with the offset of 60,000 the
  // snapshot stands at 70,000.
  registry.reportVideoState('b', 90_000, true);
  expect(a.pause).toHaveBeenCalledTimes(1);
  expect(pauseSound).toHaveBeenCalledTimes(2);
  expect(registry.getActive()).toEqual({
    componentId: 'b',
    currentTimeMs: 70_000,
    durationMs: 10_000,
    isPlaying: true,
  });
  registry.reportVideoState('a', 1500, false);
  registry.reportVideoState('unknown', 0, true);
  expect(registry.getActive()?.componentId).toBe('b');
  b.unregister();
  expect(b.pause).toHaveBeenCalledTimes(1);
  expect(registry.getActive()).toBeUndefined();
});

test('a moment of the recording is shown by the video in use, else by the first that has it', async () => {
  const { registry, pauseSound, add } = setUp();
  const refused = vi.fn(() => Promise.reject(new Error('not now')));
  const [a, b] = [add('a', 0), add('b', 5000, refused)];
  expect(registry.seekVideoToTimeline(20_000)).toBe(false);
  expect(pauseSound).not.toHaveBeenCalled();
  // Both videos cover 10,000, the end of the first included. None is active yet, so the one
  // registered first is taken.
  expect(registry.seekVideoToTimeline(10_000)).toBe(true);
  expect(a.seekAndPlay).toHaveBeenCalledWith(10_000);
  registry.reportVideoState('b', 0, false, true);
  // Again both cover the moment, but `b` is now active and wins; 6000 less its offset of 5000
  // gives 1000.
  expect(registry.seekVideoToTimeline(6000)).toBe(true);
  expect(b.seekAndPlay).toHaveBeenCalledWith(1000);
  // The refused start is handled after the seek has returned true, hence the wait; the video stays
  // active but no longer counts as playing.
  await vi.waitFor(() => expect(registry.getActive()).toMatchObject({ componentId: 'b', isPlaying: false }));
});
