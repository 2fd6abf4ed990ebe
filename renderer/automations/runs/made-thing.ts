/** What lies at an address that a run has made. */
export interface MadeThing {
  /** Undefined for an address of a service that isn't known; then `name` is shown as it is. */
  service?: 'github' | 'notion' | 'slack';
  /** The key of a text. */
  name: string;
  number?: string;
}

const HOSTS = {
  github: /(?:^|\.)github\.com$/,
  notion: /(?:^|\.)notion\.(?:so|com|site)$/,
  slack: /(?:^|\.)slack\.com$/,
};

export function madeThing(address: string): MadeThing {
  if (!URL.canParse(address)) return { name: address };
  const { hostname, pathname, hash } = new URL(address);
  if (HOSTS.notion.test(hostname)) return { service: 'notion', name: 'automationMadeNotion' };
  if (HOSTS.slack.test(hostname)) return { service: 'slack', name: 'automationMadeSlack' };
  if (!HOSTS.github.test(hostname)) return { name: hostname };

  const [, kind, number] = /\/(issues|pull)\/(\d+)(?=\/|$)/.exec(pathname) ?? [];
  if (!number) return { service: 'github', name: 'automationMadeGithub' };
  const name = hash.startsWith('#issuecomment')
    ? 'automationMadeGithubComment'
    : kind === 'pull'
      ? 'automationMadeGithubPull'
      : 'automationMadeGithubIssue';
  return { service: 'github', name, number };
}
