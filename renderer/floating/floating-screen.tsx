import { useEffect, useState } from 'react';
import { initializeLanguage, startLanguageSync } from '#renderer/foundation/language/language.ts';
import { ThemeProvider } from '#renderer/foundation/settings/theme-provider.tsx';
import { TooltipProvider } from '#renderer/kit/tooltip.tsx';
import { MeetingAlertWindow } from './meeting-alert/meeting-alert-window.tsx';
import { RecordingChip } from './recording-chip/recording-chip.tsx';
import { RecordingTranscriptPreview } from './transcript-preview/transcript-preview.tsx';

/** What the window is for, by the view in its address. */
const SCREENS = {
  'recording-chip': RecordingChip,
  'recording-preview': RecordingTranscriptPreview,
  'meeting-alert': MeetingAlertWindow,
} as const;

export function FloatingScreen() {
  const [view] = useState(() => new URLSearchParams(location.search).get('view') as keyof typeof SCREENS);
  const [isLanguageReady, setIsLanguageReady] = useState(false);
  useEffect(() => {
    void initializeLanguage().then(() => {
      startLanguageSync();
      setIsLanguageReady(true);
    });
  }, []);
  const Screen = SCREENS[view];
  if (!isLanguageReady || !Screen) return null;
  return (
    <ThemeProvider>
      {/* A pointer that leaves the window at once isn't seen to leave what it has opened there. */}
      <TooltipProvider delayDuration={500} disableHoverableContent>
        <Screen />
      </TooltipProvider>
    </ThemeProvider>
  );
}
