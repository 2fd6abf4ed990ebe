import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Service } from '#shared/services.ts';
import { userDataPath } from '../process/user-data.ts';
import { type NamespaceOptions, settingsStorage } from './store.ts';

/** Where the services behind Orvo are, and the keys that they know it by. An empty address: nothing is sent there. */
export interface ServiceSettings {
  /** The app API; its paths begin with "/api/". */
  apiUrl: string;
  /** The AI gateway, without a slash at the end: language models, and transcription below "/transcribe". */
  aiUrl: string;
  /** The cloud's own service for the catalogue of models, workspaces and sync; without a slash at the end. */
  llmApiUrl: string;
  /** Each account's files lie at a host below it. */
  fileStoreDomain: string;
  /** Writes down speech for users of a ChatGPT subscription. */
  chatGptTranscriptionUrl: string;
  /** Claude's API, for users with a subscription to it; without a slash at the end. */
  claudeApiUrl: string;
  /** What Orvo gets when it is registered there for signing in. Without an id nobody is sent there. */
  claudeAuthorizationUrl: string;
  claudeTokenUrl: string;
  claudeClientId: string;
  claudeScope: string;
  /** What GitHub knows Orvo by, for its MCP server; the cloud has the secret that belongs to it. */
  githubClientId: string;
  /** With their ports: the MCP servers through which automations reach Notion and GitHub. */
  notionMcpHost: string;
  githubMcpHost: string;
  /** The cloud behind sign-in and sync, which names itself in the tokens that it gives out. */
  cloudIdentityUrl: string;
  /** The list of announcements, and the socket that tells of new ones. */
  announcementsUrl: string;
  announcementsSocketUrl: string;
  /** Where users get the latest version by hand. */
  downloadPageUrl: string;
  /** Where users report what doesn't work. */
  feedbackUrl: string;
  /** Where the latest version is announced, and the public key (base64, DER) that its package is signed for. */
  updateFeedUrl: string;
  updateKey: string;
  /** The maker's website, where the small game is. */
  websiteUrl: string;
  /** The index of what is new in each version. */
  releaseNotesUrl: string;
  /** For those who make plugins: a template, the source of a plugin, the SDK, and its documentation for language models. */
  pluginTemplateUrl: string;
  pluginExampleUrl: string;
  pluginSdkUrl: string;
  pluginGuideUrl: string;
  /** Where speech and language models are downloaded from; a mirror of the hub will do. */
  modelHubUrl: string;
  /** The video site and the site with reels that notes are made from; without a slash at the end. */
  youtubeUrl: string;
  instagramUrl: string;
  /** The releases of yt-dlp, which fetches what is on the video site; without a slash at the end. */
  ytDlpReleasesUrl: string;
  posthogUrl: string;
  posthogKey: string;
  /** The address of the project, without the key. */
  sentryUrl: string;
  sentryKey: string;
  /** The collection address of the GA4 Measurement Protocol. */
  webAnalyticsUrl: string;
  webAnalyticsId: string;
  webAnalyticsSecret: string;
}

const DEFAULTS: ServiceSettings = {
  apiUrl: '',
  aiUrl: '',
  llmApiUrl: '',
  fileStoreDomain: 'r2.cloudflarestorage.com',
  chatGptTranscriptionUrl: '',
  claudeApiUrl: 'https://api.anthropic.com',
  claudeAuthorizationUrl: '',
  claudeTokenUrl: '',
  claudeClientId: '',
  claudeScope: '',
  githubClientId: '',
  notionMcpHost: 'mcp.notion.com',
  githubMcpHost: 'api.githubcopilot.com',
  cloudIdentityUrl: '',
  announcementsUrl: '',
  announcementsSocketUrl: '',
  downloadPageUrl: '',
  feedbackUrl: '',
  updateFeedUrl: '',
  updateKey: '',
  websiteUrl: '',
  releaseNotesUrl: '',
  pluginTemplateUrl: '',
  pluginExampleUrl: '',
  pluginSdkUrl: '',
  pluginGuideUrl: '',
  modelHubUrl: 'https://huggingface.co',
  youtubeUrl: 'https://www.youtube.com',
  instagramUrl: 'https://www.instagram.com',
  ytDlpReleasesUrl: 'https://github.com/yt-dlp/yt-dlp/releases',
  posthogUrl: '',
  posthogKey: 'phc_Qm7TrW2kLx9ZsVb4NfH8pYc1DgJ6eUa3RoKt5MwXi0E',
  sentryUrl: '',
  sentryKey: 'e8a6517d02c94b3e86f5a1d7c0b2e949',
  webAnalyticsUrl: '',
  webAnalyticsId: '',
  webAnalyticsSecret: '',
};

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    services: ServiceSettings;
  }
}

export const SERVICES_NAMESPACE: NamespaceOptions<'services'> = {
  name: 'services',
  isCoreOnly: true,
  isSecret: (key) => key === 'webAnalyticsSecret',
  defaults: { ...DEFAULTS },
};

/** Also answers before the settings are open, so that the logs of a failed start find their way. */
export function serviceSetting<Name extends keyof ServiceSettings>(name: Name): ServiceSettings[Name] {
  const { name: namespace } = SERVICES_NAMESPACE;
  if (settingsStorage.hasNamespace(namespace)) return settingsStorage.get(namespace, name);
  return readClosedSettings()[name] ?? DEFAULTS[name];
}

/** Without these there is no such service. */
const NEEDED: Record<Service, readonly (keyof ServiceSettings)[]> = {
  cloud: ['apiUrl', 'aiUrl'],
  integrations: ['apiUrl'],
  sync: ['cloudIdentityUrl', 'llmApiUrl'],
  claude: ['claudeAuthorizationUrl', 'claudeClientId'],
  announcements: ['announcementsUrl'],
  updates: ['updateFeedUrl', 'updateKey'],
  releaseNotes: ['releaseNotesUrl'],
  support: ['apiUrl'],
  feedback: ['feedbackUrl'],
};

export function availableServices(): Service[] {
  const services = Object.keys(NEEDED) as Service[];
  return services.filter((service) => NEEDED[service].every((name) => serviceSetting(name) !== ''));
}

export const hasCloud = (): boolean => availableServices().includes('cloud');

function readClosedSettings(): Partial<ServiceSettings> {
  try {
    const file = path.join(userDataPath(), `storage-${SERVICES_NAMESPACE.name}.json`);
    return JSON.parse(readFileSync(file, 'utf8')) ?? {};
  } catch {
    return {};
  }
}

/** The address of a path of the app API; null where no API is set. */
export function apiAddress(route: `/api/${string}`): string | null {
  const base = serviceSetting('apiUrl');
  return base === '' ? null : base.replace(/\/$/, '') + route;
}
