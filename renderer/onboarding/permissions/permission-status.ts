export type Permission = 'granted' | 'denied' | 'prompt';

const STATUSES: Readonly<Record<string, Permission>> = {
  authorized: 'granted',
  denied: 'denied',
  // The user can't change it, and a question of the system's would come to nothing.
  restricted: 'denied',
};

/** Any other word of the system's means that the user was not asked yet. */
export const mapPermissionStatus = (status: string): Permission => STATUSES[status] ?? 'prompt';
