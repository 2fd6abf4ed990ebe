import { getDesktop, getDesktopProcess } from '#main/foundation/process/running.ts';
import { slackAppLink } from '#main/sharing/slack-link.ts';

const ALLOWED_SCHEMES = new Set(['http:', 'https:', 'mailto:']);
/** Where the system opens its own settings by an address, Orvo leads users to them for permissions. */
const SETTINGS_SCHEMES: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'x-apple.systempreferences:',
  win32: 'ms-settings:',
};

type SlackTeam = () => Promise<string | null>;

let findSlackTeam: SlackTeam = async () => null;

/** Links to Slack messages open in the program once somebody can tell the team of the user's connection. */
export function setSlackTeamLookup(lookup: SlackTeam): void {
  findSlackTeam = lookup;
}

/** Opens a link in the user's browser or mail program, and a link to a Slack message in Slack. */
export async function openExternal(url: string): Promise<void> {
  const address = new URL(url);
  const { protocol } = address;
  // Other schemes start programs: notes and web pages must not decide which.
  const isAllowed =
    ALLOWED_SCHEMES.has(protocol) || protocol === SETTINGS_SCHEMES[getDesktopProcess().platform];
  if (!isAllowed) throw new Error(`Orvo doesn't open ${protocol} links`);
  if (await openInSlack(url)) return;
  const href = protocol === 'mailto:' ? plainMailLink(address) : address.href;
  if (!(await getDesktop().system.openAddress(href))) throw new Error('No program opened the link');
}

/** Some mail programs attach the files that a link names, or send to people whom the user doesn't see. */
export function plainMailLink({ pathname, search }: URL): string {
  const kept = search
    .slice(1)
    .split('&')
    .filter((field) => /^(subject|body)=/i.test(field));
  return `mailto:${pathname}${kept.length > 0 ? `?${kept.join('&')}` : ''}`;
}

async function openInSlack(url: string): Promise<boolean> {
  // Any team will do to see whether this is a link to a message at all.
  if (slackAppLink(url, 'any') === null) return false;
  const { system } = getDesktop();
  if (!(await system.hasHandler('slack'))) return false;
  const link = slackAppLink(url, await findSlackTeam().catch(() => null));
  return link !== null && system.openAddress(link).catch(() => false);
}
