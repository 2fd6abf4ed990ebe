import { api } from '#bridge/client/window.ts';

/** The core shows the window once its page has something to show: two frames after the first content. */
export function signalReadyOnceDrawn(): void {
  requestAnimationFrame(() => {
    requestAnimationFrame(() => {
      api.app.ready();
    });
  });
}
