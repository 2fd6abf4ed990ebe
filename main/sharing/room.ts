/*
 * Assembles sharing into one `Room`: its settings, its opening step, its request handlers and two
 * services, each with the moment at which it starts.
 */
import type { Room } from '#main/foundation/room.ts';
import { keepEndingShares } from './ended-shares.ts';
import { offerSlackToChats, openIntegrations } from './integrations/integrations.ts';
import { setupIntegrationHandlers } from './integrations/operations.ts';
import { setupShareHandlers } from './operations.ts';
import { forgetEndedShares, SHARING_SETTINGS } from './settings.ts';

export const sharing: Room = {
  name: 'sharing',
  settings: [SHARING_SETTINGS],
  open: openIntegrations,
  operations(core) {
    setupShareHandlers(core);
    setupIntegrationHandlers(core);
  },
  services: [
    { name: 'endedShares', moment: 'whenIdle', start: keepEndingShares },
    { name: 'slackTools', moment: 'withWindow', start: offerSlackToChats },
  ],
  // Drops just the entries of the account being removed; pages still to be ended for other
  // accounts stay on the list.
  removeAccountData: (accountId) => forgetEndedShares((share) => share.accountId === accountId),
};
