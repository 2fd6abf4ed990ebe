import { createHash } from 'node:crypto';
import { rm } from 'node:fs/promises';
import path from 'node:path';
import type { Isolation } from '../desktop.ts';
import { type Browser, NOWHERE, type PreferenceTree } from './browser.ts';
import type { Cdp, CdpSession } from './cdp.ts';

/** A profile of its own for each partition of untrusted pages. */
export interface Partitions {
  /** The profile's name, once the browser may open it. */
  profileOf(isolation: Isolation): string;
  remove(partition: string): Promise<void>;
}

const ALLOW = 1;
const BLOCK = 2;
const BLOCK_ALL_DOWNLOADS = 3;

/** What a page may ask for, by the browser's names. */
const permissionNames = {
  microphone: 'media_stream_mic',
  camera: 'media_stream_camera',
  'clipboard-read': 'clipboard',
  'clipboard-write': 'clipboard',
  notifications: 'notifications',
} as const;

const refusedAlways = [
  'automatic_downloads',
  'bluetooth_guard',
  'bluetooth_scanning',
  'file_system_read_guard',
  'file_system_write_guard',
  'geolocation',
  'hid_guard',
  'idle_detection',
  'local_fonts',
  'local_network',
  'local_network_access',
  'loopback_network',
  'midi_sysex',
  'payment_handler',
  'sensors',
  'serial_guard',
  'usb_guard',
  'window_placement',
];

const profileName = (partition: string) =>
  `Isolated ${createHash('sha256').update(partition).digest('hex').slice(0, 16)}`;

export function createPartitions(browser: Browser): Partitions {
  const opened = new Map<string, string>();

  return {
    profileOf(isolation) {
      const { partition, ...rules } = isolation;
      const profile = profileName(partition);
      const wanted = JSON.stringify(rules);
      const before = opened.get(partition);
      // The browser reads a profile's rules when it opens it, and keeps it open.
      if (before !== undefined && before !== wanted) {
        throw new Error(`The partition "${partition}" is already open with other rules`);
      }
      if (before === undefined) browser.prepareProfile(profile, rulesOf(isolation));
      opened.set(partition, wanted);
      return profile;
    },
    // The browser may still have it open; what it writes there from now on is nowhere.
    remove: (partition) =>
      rm(path.join(browser.dataFolder, profileName(partition)), {
        recursive: true,
        force: true,
        maxRetries: 3,
      }),
  };
}

/**
 * The rules stand in the profile, not in a filter on its pages: they hold for every frame, worker, socket and peer
 * connection, from the first moment on.
 */
function rulesOf({ allowedOrigins, permissions = [] }: Isolation): PreferenceTree {
  const refused = [...refusedAlways, ...Object.values(permissionNames)];
  const exceptions: PreferenceTree = {};
  for (const permission of permissions) {
    const origins = allowedOrigins.map((origin) => [`${originWithPort(origin)},*`, { setting: ALLOW }]);
    exceptions[permissionNames[permission]] = Object.fromEntries(origins) as PreferenceTree;
  }
  return {
    proxy: allowedOrigins.includes('*') ? { mode: 'direct' } : onlyTo(allowedOrigins),
    webrtc: {
      ip_handling_policy: 'disable_non_proxied_udp',
      multiple_routes_enabled: false,
      nonproxied_udp_enabled: false,
    },
    download_restrictions: BLOCK_ALL_DOWNLOADS,
    profile: {
      default_content_setting_values: Object.fromEntries(refused.map((name) => [name, BLOCK])),
      content_settings: { exceptions },
    },
  };
}

/** Everything goes through a proxy that isn't there, but for the allowed addresses. */
function onlyTo(origins: readonly string[]): PreferenceTree {
  // Without a scheme: a page may also open sockets to its own address.
  const rules = origins.map((origin) => originWithPort(origin).replace(/^.*\/\//, ''));
  // The first rule takes away that the own machine is always reached directly.
  return { mode: 'fixed_servers', server: NOWHERE, bypass_list: ['<-loopback>', ...rules].join(';') };
}

const thisMachine = /^(localhost|.*\.localhost|127\.[\d.]+|0\.0\.0\.0|\[::1?\]|\[::ffff:.*\])\.?$/;

/** No rule of a profile says "all but this machine", so what asks for it is stopped on its way, frames included. */
export function keepFromThisMachine(cdp: Cdp, session: CdpSession): void {
  session.on('Fetch.requestPaused', ({ requestId, request }) => {
    const isHere = thisMachine.test(URL.parse(request.url)?.hostname ?? '');
    if (isHere) session.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
    else session.tell('Fetch.continueRequest', { requestId });
  });
  const hosts = ['localhost', '*.localhost', '127.', '0.0.0.0', '[::'];
  session.tell('Fetch.enable', { patterns: hosts.map((host) => ({ urlPattern: `http*://${host}*` })) });
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const child = cdp.session(sessionId);
    // What workers ask for passes through the frame that they belong to.
    if (targetInfo.type === 'iframe') keepFromThisMachine(cdp, child);
    child.tell('Runtime.runIfWaitingForDebugger');
  });
  session.tell('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
}

function originWithPort(origin: string): string {
  if (origin === '*') return origin;
  const { protocol, hostname, port } = new URL(origin);
  return `${protocol}//${hostname}:${port || (protocol === 'https:' ? 443 : 80)}`;
}
