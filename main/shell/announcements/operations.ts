/*
 * Answers the pages' requests about notifications. Lists and details come from the notification
 * service, while showing one goes through the desktop. A click brings up the main window and then
 * reports the id to the page that asked, whose sender is kept for this until the click.
 */
import { safeSend } from '#bridge/server/events.ts';
import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { App } from '#main/foundation/app.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { trayMenuLabels } from '#resources/texts/tray-menu.ts';
import { getNotificationService } from './notification-service.ts';

interface Needs extends Pick<App, 'program' | 'desktop' | 'mainWindow'> {
  readonly recordingChip: { isMainWindowInFront(): boolean };
}

export function setupNotificationHandlers({ program, desktop, mainWindow, recordingChip }: Needs): void {
  // A function is handed over, not a text, so each call reads the language of that moment.
  desktop.notifications.nameClick(() => trayMenuLabels(getSupportedUserLanguage(program)).openOrvo);
  const service = getNotificationService();
  createDomainHandlers('notifications', {
    fetch: (_caller, ...query) => service.fetchNotifications(...query),
    async fetchDetail(_caller, id, language) {
      // A detail that wasn't found is passed on as it is, without an address.
      const detail = await service.fetchNotificationDetail(id, language);
      // Addresses in it may be relative to where it came from.
      return detail && { ...detail, baseUrl: serviceSetting('announcementsUrl') };
    },
    async show({ sender }, { id, title, body }) {
      // Nothing is shown then, yet the call succeeds: the page can't tell from the answer whether
      // a notification appeared.
      if (recordingChip.isMainWindowInFront()) return;
      const onClick = async () => {
        // The window comes first; if it can't be shown, the id isn't sent.
        await mainWindow.showOrCreate();
        safeSend(sender, 'notifications:chosen', { id });
      };
      await desktop.notifications.show({ title, body, onClick: () => void onClick() });
    },
  });
}
