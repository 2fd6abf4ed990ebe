/*
 * Loads the marketplace's MCP servers once when mounted, filters them by the query of the parent
 * and draws a card for each. A single install flow is shared by the cards: it knows the installed
 * servers, tells which entry is being installed and supplies the dialogs, which are drawn once
 * below the list. Each entry is matched with its installed server, and that match decides whether
 * the card offers to install, to finish the setup, or nothing more.
 */
import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { searchMcpMarketplaceEntries } from '#shared/mcp/marketplace-search.ts';
import {
  type McpMarketplaceEntry,
  type McpServerView,
  matchInstalledMcpServer,
} from '#shared/mcp/servers.ts';
import { mcpEntryDescription } from '#shared/texts/plugin-texts.ts';
import { type McpInstallFlow, useMcpInstallFlow } from '../mcp/use-mcp-install-flow.tsx';
import { mcpEntryName, mcpMarketplaceCardState } from '../mcp/use-mcp-servers.ts';
import { MarketplaceIcon } from './marketplace-icon.tsx';

/** MCP servers that the user can add. */
export function McpMarketplaceList({ query }: { query: string }) {
  const { t } = useTranslation('layout');
  const flow = useMcpInstallFlow();
  // The list and the two words share one state, so loading, failure and entries can't overlap.
  // Both words must be ruled out before the search, which needs the list.
  const [entries, setEntries] = useState<readonly McpMarketplaceEntry[] | 'loading' | 'failed'>('loading');
  useEffect(() => {
    // Cleared by the clean-up, so that an answer arriving after the list has gone no longer sets
    // state.
    let isHere = true;
    api.mcp.marketplace.list().then(
      ({ servers }) => isHere && setEntries(servers),
      (error) => {
        console.error('Failed to load MCP marketplace:', error);
        if (isHere) setEntries('failed');
      },
    );
    return () => {
      isHere = false;
    };
  }, []);

  if (entries === 'loading') return <Spinner className="my-10 size-5 justify-self-center" />;
  const told = (text: string) => <p className="py-10 text-center text-muted-foreground text-sm">{text}</p>;
  if (entries === 'failed') return told(t('plugins.mcpMarketplaceLoadError'));
  const shown = searchMcpMarketplaceEntries(entries, query);
  // Covers an empty marketplace as well as a query without a match.
  if (shown.length === 0) return told(t('plugins.mcpMarketplaceNoResults'));
  return (
    <>
      <p className="text-muted-foreground text-sm">{t('plugins.mcpOrvoModelsOnly')}</p>
      <ul className="grid gap-2 lg:grid-cols-2">
        {shown.map((entry) => (
          <McpCard
            key={entry.id}
            entry={entry}
            server={matchInstalledMcpServer(entry, flow.installedServers)}
            flow={flow}
          />
        ))}
      </ul>
      {flow.dialogs}
    </>
  );
}

function McpCard({
  entry,
  server,
  flow,
}: {
  entry: McpMarketplaceEntry;
  /**
   * The installed server that matches the entry, or undefined. It also steers the button: with a
   * server it finishes the setup, without one it installs.
   */
  server: McpServerView | undefined;
  flow: McpInstallFlow;
}) {
  const { t, i18n } = useTranslation('layout');
  const lookup = useTextLookup('layout');
  const state = mcpMarketplaceCardState(server);
  // The flow names one entry at a time, so only the card with that id shows the spinner and is
  // locked.
  const isInstalling = flow.installingId === entry.id;
  const { author, version, downloads, remote, serverType } = entry;
  const description = mcpEntryDescription(lookup, entry.id, entry.description);
  // Either sign is enough, so an entry whose serverType is remote counts even without remote
  // details.
  const isRemote = remote !== undefined || serverType === 'remote';
  // A remote server shows its transport: SSE if named so, otherwise HTTP, even when no details are
  // given. Other servers show their version, "1.2.0" as "v1.2.0". A missing version, author or
  // count is filtered out below, so no stray separator is left.
  const kind = isRemote
    ? t(remote?.transport === 'sse' ? 'plugins.mcpSse' : 'plugins.mcpHttp')
    : version && `v${version}`;
  // Shown only for entries not yet added. The comparison with undefined lets a count of 0 through,
  // and the number follows the language: 12345 reads 12,345 in English.
  const count =
    state === 'add' && downloads !== undefined
      ? `${downloads.toLocaleString(i18n.language)} ${t('plugins.downloads')}`
      : undefined;
  return (
    <li className="flex items-center gap-3 rounded-xl border bg-card p-3">
      <MarketplaceIcon icon={entry.icon} className="size-10" />
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium text-sm">{mcpEntryName(entry)}</p>
        {description && <p className="line-clamp-2 text-muted-foreground text-xs">{description}</p>}
        <p className="truncate text-muted-foreground text-xs tabular-nums">
          {[kind, author, count].filter(Boolean).join(' · ')}
          {state === 'setup' && <span className="text-warning"> · {t('plugins.mcpSetupNotFinished')}</span>}
          {state === 'installed' && server?.status === 'connected' && (
            <span className="text-success"> · {t('plugins.mcpStatus.connected')}</span>
          )}
        </p>
      </div>
      {state === 'installed' ? (
        <span className="flex shrink-0 items-center gap-1 text-muted-foreground text-xs">
          <Check className="size-4" aria-hidden />
          {t('plugins.installed')}
        </span>
      ) : (
        <Button
          variant="outline"
          size="sm"
          disabled={isInstalling}
          aria-label={`${t(state === 'setup' ? 'plugins.mcpFinishSetup' : 'plugins.install')}: ${mcpEntryName(entry)}`}
          onClick={() => (server ? flow.finishSetup(entry, server) : void flow.install(entry))}
        >
          {isInstalling && <Spinner />}
          {t(state === 'setup' ? 'plugins.mcpFinishSetup' : 'plugins.install')}
        </Button>
      )}
    </li>
  );
}
