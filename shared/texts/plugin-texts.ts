import type { TextLookup } from './text-lookup.ts';

/** Why a plugin wasn't submitted. A sign-in that has run out also closes the dialog. */
export function submissionError(message: string, t: TextLookup): { text: string; signInNeeded: boolean } {
  if (/not authenticated|session expired|invalid or expired/i.test(message)) {
    return { text: t('plugins.submitLoginRequired'), signInNeeded: true };
  }
  const reason = message.replace(/^Error:\s*/, '').trim();
  return { text: reason || t('plugins.submitFailed'), signInNeeded: false };
}

export interface McpEntryLine {
  /** How a server on the internet is reached; a server without it runs here and shows its version. */
  transport?: 'sse' | 'http' | undefined;
  version: string;
  author?: string | undefined;
  downloads: number;
  state: 'add' | 'setup' | 'installed';
  connected: boolean;
}

/** The line under an MCP server's name in the marketplace. */
export function mcpEntryLine(entry: McpEntryLine, t: TextLookup, locale: string): string {
  const transportKey = entry.transport === 'sse' ? 'plugins.mcpSse' : 'plugins.mcpHttp';
  const parts = [entry.transport ? t(transportKey) : `v${entry.version}`, entry.author];
  if (entry.state === 'add') parts.push(downloadsText(entry.downloads, t, locale));
  if (entry.state === 'setup') parts.push(t('plugins.mcpSetupNotFinished'));
  if (entry.state === 'installed' && entry.connected) parts.push(t('plugins.mcpStatus.connected'));
  return parts.filter(Boolean).join(' · ');
}

export function downloadsText(count: number, t: TextLookup, locale: string): string {
  return `${count.toLocaleString(locale)} ${t('plugins.downloads')}`;
}

/** Told after an MCP server was installed. Some chat models can't use one, and the user would wonder why. */
export function mcpInstalledText(
  { name, remote, modelUsesMcp }: { name: string; remote: boolean; modelUsesMcp: boolean },
  t: TextLookup,
): string {
  if (!modelUsesMcp) return t('plugins.mcpConnectedModelUnsupported', { name });
  return t(remote ? 'plugins.mcpSetupConnected' : 'plugins.mcpMarketplaceInstallSuccess', { name });
}

/** What the dialog that connects a server on the internet says, for a sign-in or for a key. */
export function mcpSetupTexts(
  { name, signsIn, instructions }: { name: string; signsIn: boolean; instructions?: string | undefined },
  t: TextLookup,
): { title: string; description: string; failure: string; action: string } {
  return {
    title: t('plugins.mcpSetupTitle', { name }),
    description:
      instructions || t(signsIn ? 'plugins.mcpSetupOAuthIntro' : 'plugins.mcpSetupApiKeyIntro', { name }),
    failure: t(signsIn ? 'plugins.mcpSetupOAuthFailed' : 'plugins.mcpSetupKeyFailed'),
    action: t(signsIn ? 'plugins.mcpSetupReopen' : 'plugins.mcpConnectServer'),
  };
}
