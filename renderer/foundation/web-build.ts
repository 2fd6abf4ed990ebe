import { bootstrap } from '#bridge/client/window.ts';
import type { NavigationLocation } from './navigation/location.ts';

/** The start record of the page when it is served on the web, where only workspaces and team spaces show. */
export interface WebBootstrap {
  platform: 'web';
  workspaceId?: string;
  accountId?: string;
  /** The language of the pages around it, as their paths name it. */
  locale?: string;
  /** The desktop program for the visitor's system. */
  download?: WebDownload;
  theme?: 'light' | 'dark';
}

export interface WebDownload {
  platform: 'macos' | 'windows';
  url: string;
  macIntelUrl?: string;
}

export function webBootstrap(): WebBootstrap | null {
  return bootstrap.platform === 'web' ? (globalThis.__orvoBootstrap as WebBootstrap) : null;
}

/** The workspace that the page was opened for. */
export function webStartLocation(): NavigationLocation | null {
  const { workspaceId, accountId } = webBootstrap() ?? {};
  return workspaceId ? { section: 'workspace', workspaceId, ...(accountId && { accountId }) } : null;
}

export const webDownloadPage = ({ locale = 'en' }: Pick<WebBootstrap, 'locale'>) => `/${locale}/download`;

export const DOWNLOAD_EVENT = 'orvo-web:download';

/** Offers the desktop program where the web can't do what was asked. */
export function requestAppDownload(): void {
  window.dispatchEvent(new Event(DOWNLOAD_EVENT));
}

export function onAppDownloadRequest(listener: () => void): () => void {
  window.addEventListener(DOWNLOAD_EVENT, listener);
  return () => window.removeEventListener(DOWNLOAD_EVENT, listener);
}

/** An action that only the desktop program can do. */
export function appOnly<A extends unknown[]>(action: (...args: A) => unknown): (...args: A) => void {
  return (...args) => {
    if (webBootstrap()) requestAppDownload();
    else void action(...args);
  };
}

export function startAppDownload(
  { platform, url }: Pick<WebDownload, 'platform' | 'url'>,
  locale: string,
): void {
  window.open(url, '_blank', 'noopener,noreferrer');
  const notice = { platform, downloadUrl: url, location: 'web_workspace', locale };
  // Only counted: the download goes on without it.
  fetch('/api/download', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(notice),
    keepalive: true,
  }).catch(() => {});
}
