import { createDomainHandlers } from '#bridge/server/registry.ts';

/** Nobody can sign in yet, and windows are told just that. */
export function setupAuthHandlers(): void {
  createDomainHandlers('auth', {
    getSession: () => ({ isAuthenticated: false, email: null, user: null }),
    refreshProfile: () => {},
    takeSessionExpiredNotice: () => null,
  });
}
