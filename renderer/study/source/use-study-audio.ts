/*
 * Plays one source through an audio element that lives as long as its url. Callers speak in
 * milliseconds of the whole recording, and the hook turns these into seconds of the sound it
 * holds. isPlaying follows the element's own events, so it is also right when the sound runs out
 * by itself.
 */
import { useEffect, useRef, useState } from 'react';
import type { AudioSource } from './load-source.ts';

/** Plays the sound of a source from any moment of the note's recording that it holds. */
export function useStudyAudio(source: AudioSource | undefined) {
  const [isPlaying, setIsPlaying] = useState(false);
  const player = useRef<HTMLAudioElement>(undefined);
  const url = source?.url;
  useEffect(() => {
    if (!url) return;
    const audio = new Audio(url);
    player.current = audio;
    const leaving = new AbortController();
    const { signal } = leaving;
    audio.addEventListener('play', () => setIsPlaying(true), { signal });
    for (const end of ['pause', 'ended']) audio.addEventListener(end, () => setIsPlaying(false), { signal });
    return () => {
      // With the listeners gone the pause below reports nothing, which is why isPlaying is set to
      // false by hand. Taking away src and calling load makes the element let go of its media.
      leaving.abort();
      audio.pause();
      audio.removeAttribute('src');
      audio.load();
      player.current = undefined;
      setIsPlaying(false);
    };
  }, [url]);

  return {
    isPlaying,
    // The end is exclusive: a clip from 60,000 to 90,000 ms can play 60,000 but not 90,000.
    canPlay: (timeMs: number) => source !== undefined && source.fromMs <= timeMs && timeMs < source.toMs,
    playFrom(timeMs: number): void {
      const audio = player.current;
      if (!audio || !source) return;
      // The clip's own time begins at 0: with fromMs at 60,000, the moment 75,000 lies at 15
      // seconds. Anything earlier than the clip is held at 0.
      audio.currentTime = Math.max(0, timeMs - source.fromMs) / 1000;
      audio.play().catch((error) => console.error('[study] audio playback failed:', error));
    },
    pause: () => player.current?.pause(),
  };
}
