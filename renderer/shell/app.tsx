import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';

export function App() {
  const [version, setVersion] = useState('');
  useEffect(() => {
    api.app.getVersion().then(setVersion);
  }, []);

  return (
    <main className="flex h-screen flex-col items-center justify-center gap-2 bg-white text-zinc-900 select-none dark:bg-zinc-900 dark:text-zinc-100">
      <h1 className="text-2xl font-semibold">Orvo</h1>
      <p className="text-zinc-500 dark:text-zinc-400">No notes yet</p>
      {/* Takes its place before the version is known, so that nothing moves. */}
      <p className="h-5 text-sm text-zinc-400 dark:text-zinc-500">{version && `Version ${version}`}</p>
    </main>
  );
}
