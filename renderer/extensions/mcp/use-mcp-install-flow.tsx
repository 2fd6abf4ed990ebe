/*
 * Installs marketplace servers and follows them up where the install alone isn't enough, with a
 * dialog or a sign-in in the browser. The hook's state names what is under way (an install, a
 * sign-in, an open dialog), and the server list of useMcpServers shows what has come of it. An
 * install reads that list anew before it picks its outcome, and a sign-in is over once the list
 * shows its server as ready. The caller gets the actions, that state, and the dialogs as one node.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { showErrorToast, showSuccessToast } from '#renderer/kit/toast.tsx';
import { isMcpServerToolReady, type McpMarketplaceEntry, type McpServerView } from '#shared/mcp/servers.ts';
import { supportsMcpTools } from '#shared/models/model-catalog.ts';
import { McpBundleConfigDialog } from './mcp-bundle-config-dialog.tsx';
import { McpRemoteSetupDialog } from './mcp-remote-setup-dialog.tsx';
import { mcpEntryName, mcpServerProblem, useMcpServers } from './use-mcp-servers.ts';

export interface McpInstallFlow {
  installedServers: readonly McpServerView[];
  installingId: string | null;
  /** Of an entry, or of a server that is in no marketplace. */
  signingInId: string | null;
  install(entry: McpMarketplaceEntry): Promise<void>;
  finishSetup(entry: McpMarketplaceEntry, server: McpServerView): void;
  signIn(entry?: McpMarketplaceEntry, server?: McpServerView): Promise<void>;
  /** Only the waiting ends; the browser's page stays. */
  cancelSignIn(): void;
  /** To be drawn beside what uses the flow. */
  dialogs: ReactNode;
}

/** Installs servers of the marketplace, and asks for what they need: values, keys, or a sign-in. */
export function useMcpInstallFlow(): McpInstallFlow {
  const { t } = useTranslation('layout');
  const { servers, reload } = useMcpServers();
  const [installingId, setInstallingId] = useState<string | null>(null);
  const [signingIn, setSigningIn] = useState<{ id: string; serverId: string } | null>(null);
  const [setupEntry, setSetupEntry] = useState<McpMarketplaceEntry | null>(null);
  const [configuredId, setConfiguredId] = useState<string | null>(null);

  // Readiness is read from the server list and not from the answer to signIn, so the wait lasts
  // until the list shows this very server as ready. With no sign-in under way the id is undefined
  // and matches no server.
  const isSignedIn = servers.some(
    (server) => server.id === signingIn?.serverId && isMcpServerToolReady(server),
  );
  useEffect(() => {
    if (isSignedIn) setSigningIn(null);
  }, [isSignedIn]);

  // An error with an empty message, such as new Error(undefined) for a server that names no
  // problem, falls back to the general text.
  const fail = (error: unknown) =>
    showErrorToast((error instanceof Error && error.message) || t('plugins.mcpBundleInstallFailed'));

  return {
    installedServers: servers,
    installingId,
    signingInId: signingIn?.id ?? null,
    async install(entry) {
      const mode = entry.remote?.auth?.mode ?? 'none';
      if (entry.remote && mode !== 'none') {
        // Such an entry isn't installed here: only its dialog opens, and installingId stays as it
        // was.
        setSetupEntry(entry);
        return;
      }
      setInstallingId(entry.id);
      try {
        const server = await api.mcp.marketplace.install(entry.id);
        await reload();
        // A bundle that comes back disabled gets the configuration dialog in place of a success
        // toast.
        if (!entry.remote && !server.enabled) setConfiguredId(server.id);
        // It was taken for one without a sign-in, and wants one all the same.
        else if (entry.remote && !isMcpServerToolReady(server)) fail(new Error(mcpServerProblem(server)));
        else showSuccessToast(t(await successKey(entry), { name: mcpEntryName(entry) }));
      } catch (error) {
        console.error('Failed to install MCP server:', error);
        fail(error);
      } finally {
        // Installs can overlap: if B was started while A still ran, the mark is B's, and the end
        // of A must leave it.
        setInstallingId((held) => (held === entry.id ? null : held));
      }
    },
    finishSetup(entry, server) {
      if (entry.remote) setSetupEntry(entry);
      else setConfiguredId(server.id);
    },
    async signIn(entry, server) {
      try {
        // An entry without a server is installed first, since signing in needs a server id.
        const serverId = server?.id ?? (entry && (await api.mcp.marketplace.install(entry.id)).id);
        if (!serverId) throw new Error('Nothing to sign in to');
        // The entry's id is what the caller sees as signingInId, while serverId is what the list
        // is searched for.
        setSigningIn({ id: entry?.id ?? serverId, serverId });
        await reload();
        const answer = await api.mcp.signIn(serverId);
        if (answer.status === 'error') throw new Error(mcpServerProblem(answer));
      } catch (error) {
        console.error('MCP OAuth sign-in failed:', error);
        setSigningIn(null);
        fail(error);
      }
    },
    cancelSignIn: () => setSigningIn(null),
    dialogs: (
      <>
        {setupEntry && (
          <McpRemoteSetupDialog
            entry={setupEntry}
            onClose={() => setSetupEntry(null)}
            onChanged={() => void reload()}
          />
        )}
        {configuredId && (
          <McpBundleConfigDialog
            serverId={configuredId}
            onClose={() => setConfiguredId(null)}
            onSaved={() => void reload()}
          />
        )}
      </>
    ),
  };
}

async function successKey(entry: McpMarketplaceEntry) {
  // Preferences that can't be read lead to the usual success text; without this catch, a finished
  // install would be reported as failed.
  const chat = await api.storage.get('modelPreferences', 'chat').catch(() => undefined);
  const modelId = (chat as { modelId?: unknown } | undefined)?.modelId;
  if (typeof modelId === 'string' && !supportsMcpTools(modelId))
    return 'plugins.mcpConnectedModelUnsupported';
  return entry.remote ? 'plugins.mcpSetupConnected' : 'plugins.mcpMarketplaceInstallSuccess';
}
