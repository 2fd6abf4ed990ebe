/** This window's own connection to the core. */
import type { Service } from '#shared/services.ts';
import { type Api, createApi } from './api.ts';
import { connect } from './connection.ts';

export interface Bootstrap {
  theme: 'light' | 'dark';
  platform: string;
  /** Of the processor, as Node names it. */
  arch: string;
  /** The maker's name for the processor, where anything depends on it: on macOS. */
  processor: string;
  /** As it is set when the window opens; a reloaded page may find it changed since. */
  language: string | undefined;
  /** Whether the user has gone through the first steps by the time that the window opens. */
  isOnboardingComplete: boolean;
  /** The address of the maker's website; empty where none is set. */
  website: string;
  /** Nothing in the window leads to what has no service behind it. */
  services: ReadonlySet<Service>;
}

declare global {
  /** Put into the page by the core before any script runs. */
  var __orvoBootstrap: Partial<Bootstrap> | undefined;
  var __orvoPage: string | undefined;
  var __orvoSocket: WebSocket | undefined;
  interface Window {
    api: Api;
  }
}

function readBootstrap(given: Partial<Record<keyof Bootstrap, unknown>> = {}): Bootstrap {
  return {
    theme: given.theme === 'dark' ? 'dark' : 'light',
    platform: typeof given.platform === 'string' ? given.platform : 'linux',
    arch: typeof given.arch === 'string' ? given.arch : 'x64',
    processor: typeof given.processor === 'string' ? given.processor : '',
    language: typeof given.language === 'string' ? given.language : undefined,
    isOnboardingComplete: given.isOnboardingComplete === true,
    website: typeof given.website === 'string' ? given.website : '',
    services: new Set(Array.isArray(given.services) ? given.services : []),
  };
}

export const bootstrap = readBootstrap(globalThis.__orvoBootstrap);

export const api = createApi(
  connect(() => new WebSocket('/bridge', globalThis.__orvoPage ?? 'none'), globalThis.__orvoSocket),
);
window.api = api;
