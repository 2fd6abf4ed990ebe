import { useEffect, useState } from 'react';
import { initializeLanguage, startLanguageSync } from './language.ts';
import { MainWindow } from './main-window.tsx';
import { useSignalRendererReady } from './ready-signal.ts';
import { ThemeProvider } from './theme-provider.tsx';

/** What every window shows, once its language is known. */
export function App() {
  const [isLanguageReady, setIsLanguageReady] = useState(false);
  useEffect(() => {
    void initializeLanguage().then(() => {
      startLanguageSync();
      setIsLanguageReady(true);
    });
  }, []);
  useSignalRendererReady(isLanguageReady);

  if (!isLanguageReady) return <div className="h-full bg-background" />;
  return (
    <ThemeProvider>
      <MainWindow />
    </ThemeProvider>
  );
}
