import { useEffect, useRef } from 'react';
import { BANNERS_HEIGHT } from '#renderer/kit/toast.tsx';
import { TITLE_BAR_HEIGHT } from '#renderer/kit/tooltip.tsx';
import { MicDisconnectedBanner } from './mic-disconnected-banner.tsx';
import { RecordingErrorBanner } from './recording-error-banner.tsx';
import { TranscriptionPausedBanner } from './transcription-paused-banner.tsx';

/** What is wrong with the recording, at the top of the window; toasts come below it. */
export function RecordingBanners() {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const element = list.current;
    if (!element) return;
    const { style } = document.documentElement;
    const observer = new ResizeObserver(() => {
      const height = element.offsetHeight;
      // Only where it is needed: the browser works out the styles of the whole window again.
      if (height > 0) style.setProperty(BANNERS_HEIGHT, `${height + 8}px`);
      else style.removeProperty(BANNERS_HEIGHT);
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      style.removeProperty(BANNERS_HEIGHT);
    };
  }, []);
  return (
    <div
      ref={list}
      className="pointer-events-none fixed left-1/2 z-40 grid w-[min(440px,calc(100%-32px))] -translate-x-1/2 gap-2"
      style={{ top: TITLE_BAR_HEIGHT + 8 }}
    >
      <RecordingErrorBanner />
      <MicDisconnectedBanner />
      <TranscriptionPausedBanner />
    </div>
  );
}
