/*
 * Offers the found services for connecting, as one large card for a single result or as a list for
 * several. Each render joins the results with the marketplace list and the installed servers into
 * rows, and these decide the status, the button and the sign-in notice. A press is remembered and
 * handed to the install flow. When the flow's server list later shows that service as installed,
 * the caller is told its name. The dialogs of the flow are rendered beside the card, so they must
 * stay in both layouts.
 */
import { useQuery } from '@tanstack/react-query';
import { Plug } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { MarketplaceIcon } from '#renderer/extensions/marketplace/marketplace-icon.tsx';
import { type McpInstallFlow, useMcpInstallFlow } from '#renderer/extensions/mcp/use-mcp-install-flow.tsx';
import { mcpMarketplaceCardState } from '#renderer/extensions/mcp/use-mcp-servers.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import type { McpSearchResult } from '#shared/mcp/marketplace-search.ts';
import {
  type McpMarketplaceEntry,
  type McpServerView,
  matchInstalledMcpServer,
} from '#shared/mcp/servers.ts';
import { connectionStatusKey } from '#shared/texts/chat-texts.ts';
import { mcpEntryDescription } from '#shared/texts/plugin-texts.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import { ActionCard, ActionCardStatus, type CardStatus } from './action-card.tsx';

/** More than these are shown only when they are asked for. */
const FIRST_ROWS = 4;

/**
 * One search result joined with what is known of it now. `entry` is undefined while the
 * marketplace list loads or when the list lacks the id, and `server` is undefined when no
 * installed server matches.
 */
interface Row {
  result: McpSearchResult;
  description: string;
  entry: McpMarketplaceEntry | undefined;
  server: McpServerView | undefined;
  state: 'add' | 'setup' | 'installed';
  isSigningIn: boolean;
}

/** Services that the user can connect. `onConnected` hears of each that was connected from here. */
export function McpChatInstallCard({
  results,
  onConnected,
}: {
  results: readonly McpSearchResult[];
  onConnected: (name: string) => void;
}) {
  const { t } = useTranslation(['chat', 'layout']);
  const lookup = useTextLookup('chat');
  const layoutTexts = useTextLookup('layout');
  const flow = useMcpInstallFlow();
  // Ids whose button was pressed in this card. They keep services that were connected before, or
  // from another place, from being reported.
  const [pressedIds, setPressedIds] = useState<ReadonlySet<string>>(new Set());
  const [showsAll, setShowsAll] = useState(false);
  const { data, isError, refetch } = useQuery({
    queryKey: ['MCP marketplace'],
    queryFn: async () => (await api.mcp.marketplace.list()).servers,
    staleTime: 60_000,
  });

  const rows = results.map((result): Row => {
    const entry = data?.find(({ id }) => id === result.id);
    const installed = flow.installedServers;
    // The match by entry goes first. The plain comparison of ids still finds a server while the
    // marketplace list is loading or has no such entry.
    const server =
      (entry && matchInstalledMcpServer(entry, installed)) ?? installed.find(({ id }) => id === result.id);
    const state = mcpMarketplaceCardState(server);
    return {
      result,
      description: mcpEntryDescription(layoutTexts, result.id, result.description),
      entry,
      server,
      state,
      isSigningIn: flow.signingInId === result.id && state !== 'installed',
    };
  });
  // Must stay above the early returns below, since hooks have to run in the same order on every
  // render.
  useConnectedHere(rows, pressedIds, onConnected);

  if (isError) {
    return (
      <p className="flex items-center gap-2 text-muted-foreground text-sm">
        {t('layout:plugins.mcpMarketplaceLoadError')}
        <Button size="sm" variant="ghost" onClick={() => void refetch()}>
          {t('layout:plugins.retry')}
        </Button>
      </p>
    );
  }
  const connect = (row: Row) => {
    const { result, entry, server, state } = row;
    // Noted before the flow starts, so that a connection made through it counts as made here. A
    // new set is needed because React skips the render when it gets the same object again.
    setPressedIds(new Set(pressedIds).add(result.id));
    // The order matters. Without an entry there is nothing to install, so signing in with the
    // installed server is the only way, and OAuth services take the same path. Of the others, a
    // server that still needs setup is finished, and the rest are installed from their entry.
    if (!entry || entry.remote?.auth?.mode === 'oauth') void flow.signIn(entry, server);
    else if (state === 'setup' && server) flow.finishSetup(entry, server);
    else void flow.install(entry);
  };
  const [first] = rows;
  // Without results the card draws nothing at all.
  if (!first) return null;
  if (rows.length === 1) {
    return (
      <>
        <ActionCard
          icon={<MarketplaceIcon icon={first.entry?.icon} className="size-5 rounded-sm" />}
          service={first.result.name}
          status={rowStatus(first, lookup)}
          detail={first.description}
          actions={
            <ConnectButton
              row={first}
              flow={flow}
              onConnect={connect}
              label={t('actionConnect', { name: first.result.name })}
            />
          }
        >
          <SignInWait row={first} flow={flow} />
        </ActionCard>
        {flow.dialogs}
      </>
    );
  }
  // With six results four rows are drawn and the button below counts the other two. After a press
  // all six are drawn and the button goes away.
  const shown = showsAll ? rows : rows.slice(0, FIRST_ROWS);
  return (
    <>
      <ActionCard
        icon={<Plug aria-hidden className="size-4 text-muted-foreground" />}
        service={t('actionChooseService')}
      >
        <ul className="flex flex-col gap-3">
          {shown.map((row) => {
            const status = rowStatus(row, lookup);
            return (
              <li key={row.result.id} className="flex flex-col gap-2">
                <div className="flex flex-wrap items-center gap-x-2.5 gap-y-1.5">
                  <MarketplaceIcon icon={row.entry?.icon} className="size-7" />
                  <div className="min-w-24 flex-1">
                    <p className="truncate font-medium">{row.result.name}</p>
                    <p className="truncate text-muted-foreground text-xs">{row.description}</p>
                  </div>
                  {hasButton(row) ? (
                    <ConnectButton
                      row={row}
                      flow={flow}
                      onConnect={connect}
                      label={t('actionConnectShort')}
                      isShort
                    />
                  ) : (
                    status && <ActionCardStatus {...status} />
                  )}
                </div>
                <SignInWait row={row} flow={flow} />
              </li>
            );
          })}
        </ul>
        {shown.length < rows.length && (
          <Button size="sm" variant="ghost" className="self-start" onClick={() => setShowsAll(true)}>
            {t('actionShowMore', { count: rows.length - shown.length })}
          </Button>
        )}
      </ActionCard>
      {flow.dialogs}
    </>
  );
}

/** Neither in the marketplace nor installed: there is nothing to connect. */
const isKnown = ({ entry, server }: Row) => entry !== undefined || server !== undefined;
/**
 * In the list, a row without a button shows its status instead, so a service that is being signed
 * in to or is already installed still says where it stands.
 */
const hasButton = (row: Row) => isKnown(row) && row.state !== 'installed' && !row.isSigningIn;

/**
 * Gives no status for a service that is not known. Otherwise installed comes before signing in,
 * and whatever is left, be it new or in need of setup, asks for attention.
 */
function rowStatus(row: Row, t: TextLookup): CardStatus | undefined {
  if (!isKnown(row)) return undefined;
  const { state, isSigningIn } = row;
  const isInstalled = state === 'installed';
  const tone = isInstalled ? 'done' : isSigningIn ? 'waiting' : 'attention';
  return { label: t(connectionStatusKey({ isInstalled, isSigningIn, needsSetup: state === 'setup' })), tone };
}

/** Tells of each service once, when it was connected after a press in this card. */
function useConnectedHere(
  rows: readonly Row[],
  pressedIds: ReadonlySet<string>,
  onConnected: (name: string) => void,
): void {
  // A ref, because noting that a service was told of must not cause another render. It lasts as
  // long as the card is mounted.
  const told = useRef(new Set<string>());
  // Reads the rows and the callback of the latest render without making them dependencies, so that
  // the effect does not run again whenever the caller passes a new function.
  const tell = useEffectEvent((id: string) => {
    const row = rows.find(({ result }) => result.id === id);
    if (!row || told.current.has(id)) return;
    told.current.add(id);
    onConnected(row.result.name);
  });
  // Joined into one string because the rows are built anew on each render. An array would differ
  // every time and start the effect again, while "a\nb" equals "a\nb".
  const connected = rows
    .filter(({ state, result }) => state === 'installed' && pressedIds.has(result.id))
    .map(({ result }) => result.id)
    .join('\n');
  useEffect(() => {
    // Splitting an empty string gives one empty entry, which the filter removes when nothing is
    // connected yet.
    for (const id of connected.split('\n').filter(Boolean)) tell(id);
  }, [connected]);
}

function ConnectButton({
  row,
  flow,
  label,
  isShort = false,
  onConnect,
}: {
  row: Row;
  flow: McpInstallFlow;
  label: string;
  isShort?: boolean;
  onConnect: (row: Row) => void;
}) {
  // The single card renders this without asking first, so the check has to be here as well as in
  // the list.
  if (!hasButton(row)) return null;
  const isInstalling = flow.installingId === row.result.id;
  return (
    <Button
      size="sm"
      variant={isShort ? 'outline' : 'default'}
      disabled={isInstalling}
      onClick={() => onConnect(row)}
    >
      {isInstalling && <Spinner />}
      {label}
    </Button>
  );
}

/**
 * Shown under a row while its sign-in is under way, in place of the connect button. Reopening
 * calls the same `signIn` as the first press, with the same entry and server.
 */
function SignInWait({ row, flow }: { row: Row; flow: McpInstallFlow }) {
  const { t } = useTranslation('chat');
  if (!row.isSigningIn || !isKnown(row)) return null;
  return (
    <div className="flex flex-wrap items-center gap-2 text-muted-foreground">
      <Spinner className="size-4" />
      <span className="flex-1">{t('actionSignInWaiting')}</span>
      <Button size="sm" variant="outline" onClick={() => void flow.signIn(row.entry, row.server)}>
        {t('actionSignInReopen')}
      </Button>
      <Button size="sm" variant="ghost" onClick={flow.cancelSignIn}>
        {t('actionCancel')}
      </Button>
    </div>
  );
}
