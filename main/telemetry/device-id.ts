import { createHash } from 'node:crypto';
import { getDevProfileName } from '#main/foundation/process/user-data.ts';
import { readMachineId } from '#platform/machine/machine-id.ts';

export const FALLBACK_DEVICE_ID = 'fallback-device-id';

let deviceId: string | null = null;

/** Names this device to the services behind Orvo. Throws for a development profile with an impossible name. */
export function getDeviceId(): string {
  deviceId ??= findDeviceId();
  return deviceId;
}

/** For reports, which are sent all the same when the device can't be named. */
export function deviceIdOrUnknown(): string {
  try {
    return getDeviceId();
  } catch {
    return 'unknown-device';
  }
}

function findDeviceId(): string {
  const profile = getDevProfileName();
  if (profile !== null) {
    const digest = createHash('sha256').update(`orvo-development-profile:${profile}`).digest('hex');
    return `dev-${digest.slice(0, 32)}`;
  }
  try {
    const id = readMachineId();
    if (id === '') throw new Error('The system has no machine id');
    return id;
  } catch (error) {
    console.warn('Failed to get machine ID, using fallback:', error);
    return FALLBACK_DEVICE_ID;
  }
}
