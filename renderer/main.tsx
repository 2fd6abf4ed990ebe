import './styles.css';
import { createRoot } from 'react-dom/client';
import { App } from './shell/app.tsx';
import { AppErrorBoundary } from './shell/app-error-boundary.tsx';
import { clearUuidMigrationRendererCachesOnce } from './shell/stale-caches.ts';

// Every module has loaded; see pre-paint.js.
Object.assign(Error, { stackTraceLimit: 10 });

function renderApp(): void {
  clearUuidMigrationRendererCachesOnce();
  createRoot(document.getElementById('root') as HTMLElement).render(
    <AppErrorBoundary>
      <App />
    </AppErrorBoundary>,
  );
}

renderApp();
