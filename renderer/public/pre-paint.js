// Runs before anything is drawn, so that the first frame has its colours right.
try {
  const start = globalThis.__orvoBootstrap ?? {};
  let stored;
  try {
    stored = localStorage.getItem('theme');
  } catch {}
  const isTheme = (value) => value === 'dark' || value === 'light';
  const system = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light';
  const theme = isTheme(stored) ? stored : isTheme(start.theme) ? start.theme : system;
  const marks = document.documentElement.classList;
  if (theme === 'dark') marks.add('dark');
  if (start.platform === 'win32') marks.add('windows');
  if (start.platform === 'darwin') marks.add('macos');
} catch {}
