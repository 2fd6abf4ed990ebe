import { createDomainHandlers } from '#bridge/server/registry.ts';
import { getNotificationService } from './notification-service.ts';

export function setupNotificationHandlers(): void {
  const service = getNotificationService();
  createDomainHandlers('notifications', {
    fetch: (_caller, ...query) => service.fetchNotifications(...query),
    fetchDetail: (_caller, id, language) => service.fetchNotificationDetail(id, language),
  });
}
