/*
 * Lists the MCP servers that were added, with a search field, and opens the dialogs for adding,
 * editing, configuring and viewing them. The servers come from useMcpServers, and changes made
 * here are followed by its reload instead of being patched into the list. One dialog state says
 * which dialog is open and for which server; the server itself is looked up in the current list at
 * each draw. Actions on a server go through run, which marks it as pending and reports failures.
 */
import { FileDown, Plus } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import type { McpServerView } from '#shared/mcp/servers.ts';
import { McpBundleConfigDialog } from './mcp-bundle-config-dialog.tsx';
import { McpServerDetailDialog } from './server-detail-dialog.tsx';
import { McpServerForm } from './server-form.tsx';
import { McpServerRow, type RunServerAction } from './server-row.tsx';
import { isServerFound } from './server-words.ts';
import { useMcpServers } from './use-mcp-servers.ts';

/**
 * Holds the server's id and not the server, so that an open dialog shows the new state after a
 * reload.
 */
type OpenDialog = { kind: 'add' } | { kind: 'edit' | 'configure' | 'detail'; serverId: string };

/** The servers that the user has added, and the ways to add more. */
export function McpServers() {
  const { t } = useTranslation('layout');
  const { servers, state, reload } = useMcpServers();
  const [query, setQuery] = useState('');
  // A set, since actions on several servers can run at the same time.
  const [pending, setPending] = useState<ReadonlySet<string>>(new Set());
  const [isInstalling, setInstalling] = useState(false);
  const [dialog, setDialog] = useState<OpenDialog>();
  const close = () => setDialog(undefined);

  // Reads the current t without making it a dependency, so a change of language doesn't bring up
  // the toast again.
  const tellOfFailure = useEffectEvent(() => showErrorToast(t('plugins.mcpLoadFailed')));
  useEffect(() => {
    if (state === 'failed') tellOfFailure();
  }, [state]);

  // Wraps whatever a row or the detail dialog does to a server. A failing action ends in a toast
  // and isn't thrown on, so callers needn't catch it.
  const run: RunServerAction = async (serverId, action) => {
    setPending((current) => new Set(current).add(serverId));
    try {
      await action();
    } catch (error) {
      console.error('MCP server action failed:', error);
      showErrorToast((error instanceof Error && error.message) || t('plugins.mcpActionFailed'));
    }
    // Is done after a failure as well, since the server's status may have changed all the same.
    // The pending mark is taken off only afterwards, so that the row isn't released while it still
    // shows the old state.
    await reload();
    // Starts from the current set and not from the one seen at the start: if "a" and "b" are both
    // running and "a" ends, "b" stays marked.
    setPending((current) => new Set([...current].filter((id) => id !== serverId)));
  };
  const installBundle = async () => {
    setInstalling(true);
    try {
      const server = await api.mcp.bundles.install();
      // Comes before the dialog is set, because that is drawn only for a server found in the list,
      // and the new one isn't in there yet.
      await reload();
      // It lacks values that its author asks for.
      if (server && !server.enabled) setDialog({ kind: 'configure', serverId: server.id });
    } catch (error) {
      console.error('Failed to install MCP bundle:', error);
      showErrorToast((error instanceof Error && error.message) || t('plugins.mcpBundleInstallFailed'));
    }
    setInstalling(false);
  };

  // The search narrows the rows alone. The dialog's server is looked up among all servers, so
  // typing can't make it vanish.
  const shown = servers.filter((server) => isServerFound(server, query));
  // Undefined for adding, and also when the id is no longer in the list; a dialog for a removed
  // server thus disappears without being closed.
  const server =
    dialog && 'serverId' in dialog ? servers.find(({ id }) => id === dialog.serverId) : undefined;
  // An empty result has two meanings with words of their own: no servers at all, or none that fits
  // the query. Editing a server that came as a bundle leads to its settings, any other to the
  // general form.
  return (
    <div className="grid gap-4">
      <p className="text-muted-foreground text-sm">{t('plugins.mcpIntro')}</p>
      <div className="flex flex-wrap items-center gap-2">
        <TextField
          type="search"
          className="min-w-48 flex-1"
          aria-label={t('plugins.mcpSearchPlaceholder')}
          placeholder={t('plugins.mcpSearchPlaceholder')}
          value={query}
          onChange={({ target }) => setQuery(target.value)}
        />
        <Button variant="outline" disabled={isInstalling} onClick={() => void installBundle()}>
          {isInstalling ? <Spinner /> : <FileDown aria-hidden />}
          {t('plugins.mcpInstallBundle')}
        </Button>
        <Button onClick={() => setDialog({ kind: 'add' })}>
          <Plus aria-hidden />
          {t('plugins.mcpAddServer')}
        </Button>
      </div>
      {state === 'loading' ? (
        <Spinner className="my-10 size-5 justify-self-center" />
      ) : shown.length === 0 ? (
        <p className="py-10 text-center text-muted-foreground text-sm">
          {t(servers.length === 0 ? 'plugins.mcpEmpty' : 'plugins.mcpMarketplaceNoResults')}
        </p>
      ) : (
        <ul className="grid gap-2">
          {shown.map((one) => (
            <McpServerRow
              key={one.id}
              server={one}
              isPending={pending.has(one.id)}
              onOpen={() => setDialog({ kind: 'detail', serverId: one.id })}
              onEdit={() => setDialog({ kind: one.bundle ? 'configure' : 'edit', serverId: one.id })}
              run={run}
            />
          ))}
        </ul>
      )}
      {dialog?.kind === 'add' && <McpServerForm server={undefined} onClose={close} onChanged={reload} />}
      {server && dialog && (
        <ServerDialog
          kind={dialog.kind}
          server={server}
          isPending={pending.has(server.id)}
          run={run}
          reload={reload}
          onClose={close}
        />
      )}
    </div>
  );
}

/**
 * Picks the dialog for an existing server. What is neither edit nor configure gets the detail
 * view; adding doesn't come here, as it has no server.
 */
function ServerDialog({
  kind,
  server,
  isPending,
  run,
  reload,
  onClose,
}: {
  kind: OpenDialog['kind'];
  server: McpServerView;
  isPending: boolean;
  run: RunServerAction;
  reload: () => void;
  onClose: () => void;
}) {
  if (kind === 'edit') return <McpServerForm server={server} onClose={onClose} onChanged={reload} />;
  if (kind === 'configure') {
    return <McpBundleConfigDialog serverId={server.id} onClose={onClose} onSaved={reload} />;
  }
  // Goes through run, so the connection attempt shows as pending in the dialog and in the row, and
  // the list is read again after it.
  const connect = () => run(server.id, () => api.mcp.connect(server.id));
  return (
    <McpServerDetailDialog server={server} isPending={isPending} onConnect={connect} onClose={onClose} />
  );
}
