import { DESKTOP_SYNC_MIN_APP_VERSION } from './constants.ts';

/** Negative, zero or positive, part by part as numbers; a missing part is 0 and what follows the core doesn't count. */
export function compareSemver(one: string, other: string): number {
  const [left, right] = [parseSemverCore(one), parseSemverCore(other)];
  for (let place = 0; place < Math.max(left.length, right.length); place++) {
    const difference = (left[place] ?? 0) - (right[place] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

function parseSemverCore(version: string): number[] {
  const [core = ''] = version.trim().replace(/^v/, '').split(/[-+]/, 1);
  return core.split('.').map((part) => Number.parseInt(part, 10) || 0);
}

export function isSupportedDesktopSyncVersion(version: string): boolean {
  return compareSemver(version, DESKTOP_SYNC_MIN_APP_VERSION) >= 0;
}
