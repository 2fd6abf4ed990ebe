import './styles.css';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { keepKeyboardPlace } from './kit/keep-place.ts';
import { App } from './shell/app.tsx';
import { AppErrorBoundary } from './shell/app-error-boundary.tsx';
import { clearUuidMigrationRendererCachesOnce } from './shell/stale-caches.ts';

// Every module has loaded; see pre-paint.js.
Object.assign(Error, { stackTraceLimit: 10 });

function renderApp(): void {
  clearUuidMigrationRendererCachesOnce();
  const root = createRoot(document.getElementById('root') as HTMLElement);
  // At once, and so within this module: the browser keeps the compiled code of all that ran by its end, and the next
  // start draws without compiling.
  flushSync(() =>
    root.render(
      <AppErrorBoundary>
        <App />
      </AppErrorBoundary>,
    ),
  );
}

renderApp();
keepKeyboardPlace();
