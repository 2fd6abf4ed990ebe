import { safeBroadcast } from '#bridge/server/events.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';

/** Whose automations these are; null outside of any account's work, whoever is on screen. */
export const ownerId = (): string | null => getAccountOperationContext()?.accountId ?? null;

export const isOwn = ({ accountId }: { readonly accountId: string | null }): boolean =>
  accountId === ownerId();

export const tellOfChange = (): void => safeBroadcast('automations:changed', { accountId: ownerId() });
