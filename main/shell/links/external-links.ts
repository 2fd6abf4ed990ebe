import type { App } from '#main/foundation/app.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { slackAppLink } from '#main/sharing/slack-link.ts';
import type { System } from '#platform/desktop/desktop.ts';

const ALLOWED_SCHEMES = new Set(['http:', 'https:', 'mailto:']);
/** Where the system opens its own settings by an address, Orvo leads users to them for permissions. */
const SETTINGS_SCHEMES: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'x-apple.systempreferences:',
  win32: 'ms-settings:',
};

interface Needs extends Pick<App, 'program' | 'desktop'> {
  /** The team of the user's connection to Slack: links to messages there open in its program. */
  readonly findSlackTeam: () => Promise<string | null>;
}

/** Opens links in the user's browser or mail program, and links to Slack messages in Slack. */
export function createLinkOpener({ program, desktop, findSlackTeam }: Needs): App['openExternal'] {
  return async (url) => {
    const address = new URL(url);
    const { protocol } = address;
    // Other schemes start programs: notes and web pages must not decide which.
    const isAllowed = ALLOWED_SCHEMES.has(protocol) || protocol === SETTINGS_SCHEMES[program.platform];
    if (!isAllowed) throw new Error(`Orvo doesn't open ${protocol} links`);
    if (await openInSlack(url, desktop.system, findSlackTeam)) return;
    const href = protocol === 'mailto:' ? plainMailLink(address) : address.href;
    if (!(await desktop.system.openAddress(href))) throw new Error('No program opened the link');
  };
}

export function createHttpsOpener(openExternal: App['openExternal']): App['openExternalHttps'] {
  return async (address) => {
    const { protocol, origin } = new URL(address);
    const isOfCloud = origin === URL.parse(serviceSetting('apiUrl'))?.origin;
    if (protocol !== 'https:' && !isOfCloud) throw new Error(`Orvo doesn't open ${protocol} pages of others`);
    await openExternal(address);
  };
}

/** Some mail programs attach the files that a link names, or send to people whom the user doesn't see. */
export function plainMailLink({ pathname, search }: URL): string {
  const kept = search
    .slice(1)
    .split('&')
    .filter((field) => /^(subject|body)=/i.test(field));
  return `mailto:${pathname}${kept.length > 0 ? `?${kept.join('&')}` : ''}`;
}

async function openInSlack(
  url: string,
  system: System,
  findSlackTeam: Needs['findSlackTeam'],
): Promise<boolean> {
  // Any team will do to see whether this is a link to a message at all.
  if (slackAppLink(url, 'any') === null) return false;
  if (!(await system.hasHandler('slack'))) return false;
  const link = slackAppLink(url, await findSlackTeam().catch(() => null));
  return link !== null && system.openAddress(link).catch(() => false);
}
