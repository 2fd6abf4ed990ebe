import { bootstrap } from '#bridge/client/window.ts';

/** The start record of the page when it is served on the web, where only workspaces and team spaces show. */
export interface WebBootstrap {
  platform: 'web';
  workspaceId?: string;
}

export function webBootstrap(): WebBootstrap | null {
  return bootstrap.platform === 'web' ? (bootstrap as WebBootstrap) : null;
}

export const APP_DOWNLOAD_EVENT = 'orvo-web:download';

/** Offers the desktop program where the web can't do what was asked. */
export function requestAppDownload(): void {
  window.dispatchEvent(new Event(APP_DOWNLOAD_EVENT));
}

/** An action that only the desktop program can do. */
export function appOnly<A extends unknown[]>(action: (...args: A) => unknown): (...args: A) => void {
  return (...args) => {
    if (webBootstrap()) requestAppDownload();
    else void action(...args);
  };
}
