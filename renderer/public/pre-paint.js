// The core puts its record into every document. On a busy machine the browser's first one may be there before that, and
// would never find the core: the next one has it.
if (!globalThis.__orvoBootstrap) location.reload();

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

// Libraries make errors in advance while they load, and for the stack of each the browser would read the whole program
// once more. main.tsx puts the usual length back.
Error.stackTraceLimit = 0;
