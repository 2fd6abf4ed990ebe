import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { Room } from '#main/foundation/room.ts';
import { keepEndingShares } from './ended-shares.ts';
import { setupShareHandlers } from './operations.ts';
import { forgetEndedShares, SHARING_SETTINGS } from './settings.ts';

export const sharing: Room = {
  name: 'sharing',
  settings: [SHARING_SETTINGS],
  operations(core) {
    setupShareHandlers(core);
    // Slack can't be connected yet.
    createDomainHandlers('slack', {
      listChannels: () => ({ success: false, channels: [], error: 'unavailable' }),
    });
  },
  services: [{ name: 'endedShares', moment: 'whenIdle', start: keepEndingShares }],
  removeAccountData: (accountId) => forgetEndedShares((share) => share.accountId === accountId),
};
