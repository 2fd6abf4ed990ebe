import { QueryClientProvider } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import {
  initializeLanguage,
  isFirstLanguageReady,
  startLanguageSync,
} from '#renderer/foundation/language/language.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import { ThemeProvider } from '#renderer/foundation/settings/theme-provider.tsx';
import { firstNotes, hasFirstNotes } from '#renderer/notes/sidebar-read.ts';
import { MainWindow } from './main-window.tsx';
import { useSignalRendererReady } from './ready-signal.ts';

/** What the main window shows, once its language is known. */
export function App() {
  const [isLanguageReady, setIsLanguageReady] = useState(isFirstLanguageReady);
  useEffect(() => {
    void initializeLanguage().then(() => {
      startLanguageSync();
      setIsLanguageReady(true);
    });
  }, []);

  if (!isLanguageReady) return <div className="h-full bg-background" />;
  return (
    <QueryClientProvider client={reads}>
      <ThemeProvider>
        <MainWindow />
      </ThemeProvider>
      <ReadySignal />
    </QueryClientProvider>
  );
}

/** Whoever opens the window sees the notes, not how they come. Apart from the screen, which isn't drawn again for it. */
function ReadySignal() {
  const [hasNotes, setHasNotes] = useState(hasFirstNotes);
  useEffect(() => void firstNotes.then(() => setHasNotes(true)), []);
  useSignalRendererReady(hasNotes);
  return null;
}
