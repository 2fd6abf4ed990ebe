import { safeSend } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { getNotificationService } from './notification-service.ts';

interface Needs extends Pick<App, 'desktop' | 'mainWindow'> {
  readonly recordingChip: { isMainWindowInFront(): boolean };
}

export function setupNotificationHandlers({ desktop, mainWindow, recordingChip }: Needs): void {
  const service = getNotificationService();
  createDomainHandlers('notifications', {
    fetch: (_caller, ...query) => service.fetchNotifications(...query),
    async fetchDetail(_caller, id, language) {
      const detail = await service.fetchNotificationDetail(id, language);
      // Addresses in it may be relative to where it came from.
      return detail && { ...detail, baseUrl: serviceSetting('announcementsUrl') };
    },
    async show({ sender }, { id, title, body }) {
      if (recordingChip.isMainWindowInFront()) return;
      const onClick = async () => {
        await mainWindow.showOrCreate();
        safeSend(sender, 'notifications:chosen', { id });
      };
      await desktop.notifications.show({ title, body, onClick: () => void onClick() });
    },
  });
}
