import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { Room } from '#main/foundation/room.ts';

export const sharing: Room = {
  name: 'sharing',
  operations() {
    // Slack can't be connected yet.
    createDomainHandlers('slack', {
      listChannels: () => ({ success: false, channels: [], error: 'unavailable' }),
    });
  },
};
