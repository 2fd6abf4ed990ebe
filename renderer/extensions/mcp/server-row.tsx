/*
 * Renders one server as a list row with its status, a summary and the actions that fit its state.
 * Most actions are bound to the server's id and handed to the parent's run function, which starts
 * them; the parent reports back through isPending. While an action is pending, the menu gives way
 * to a button that cancels. The status badge is exported because the detail dialog shows it too.
 */
import { MoreHorizontal } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import type { McpServerView } from '#shared/mcp/servers.ts';
import {
  STATUS_DOT,
  serverSummary,
  shouldShowOAuthSignIn,
  shouldShowOAuthSignOut,
  statusKey,
} from './server-words.ts';

/**
 * Takes a function rather than a promise, so that nothing starts before the runner calls it. The
 * id says which server the action belongs to.
 */
export type RunServerAction = (serverId: string, action: () => Promise<unknown>) => void;

export function McpServerRow({
  server,
  isPending,
  onOpen,
  onEdit,
  run,
}: {
  server: McpServerView;
  /**
   * Hides the menu and the sign-in button and disables the switch, so that no second action can be
   * started from this row.
   */
  isPending: boolean;
  onOpen: () => void;
  onEdit: () => void;
  run: RunServerAction;
}) {
  const { t } = useTranslation('layout');
  const { id, name, enabled, status, statusMessage, capabilities, bundle } = server;
  // Adds the id, so that a bridge method can be passed by name: act(api.mcp.connect) makes run
  // call api.mcp.connect(id).
  const act = (action: (serverId: string) => Promise<unknown>) => run(id, () => action(id));
  // Zero both for a server without tools and for one whose capabilities aren't known yet. The
  // count is hidden in either case.
  const tools = capabilities?.tools.length ?? 0;
  // The button that opens the details has to stay the first child, as the hover style of the row
  // looks for it there. The other controls stand beside it, not inside, because buttons can't be
  // nested in HTML. Cancelling calls disconnect directly instead of going through run, since the
  // action it ends is still pending there, and a rejection is ignored. The sign-in button appears
  // for the auth_required status; the sign-in and sign-out items in the menu depend on helpers
  // that look at the whole server.
  return (
    <li className="flex items-center gap-2 rounded-xl border bg-card pr-3 transition-colors has-[button:first-child:hover]:bg-accent/60">
      <button
        type="button"
        onClick={onOpen}
        className="grid min-w-0 flex-1 gap-0.5 rounded-xl py-3 pl-4 text-left outline-none focus-visible:ring-2 focus-visible:ring-ring"
      >
        <span className="flex min-w-0 items-center gap-2">
          <span className={cn('truncate font-medium text-sm', !enabled && 'text-muted-foreground')}>
            {name}
          </span>
          <ServerStatus server={server} />
        </span>
        <span className="flex min-w-0 gap-1 text-muted-foreground text-xs">
          <span className="truncate">{serverSummary(server)}</span>
          {tools > 0 && <span className="shrink-0">· {t('plugins.mcpToolsCount', { count: tools })}</span>}
        </span>
        {status === 'error' && statusMessage && (
          <span className="line-clamp-2 break-words text-destructive text-xs">{statusMessage}</span>
        )}
      </button>
      {status === 'auth_required' && !isPending && (
        <Button variant="outline" size="sm" onClick={() => act(api.mcp.connect)}>
          {t('plugins.mcpSignIn')}
        </Button>
      )}
      {isPending ? (
        // A first start may take minutes, and one that hangs as well.
        <IconButton
          label={`${t('plugins.mcpCancel')}: ${name}`}
          onClick={() => void api.mcp.disconnect(id).catch(() => {})}
        >
          <Spinner />
        </IconButton>
      ) : (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button variant="ghost" size="icon-sm" aria-label={`${t('plugins.more')}: ${name}`}>
              <MoreHorizontal aria-hidden />
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            <DropdownMenuItem onSelect={() => act(api.mcp.connect)}>
              {t('plugins.mcpConnect')}
            </DropdownMenuItem>
            <DropdownMenuItem onSelect={onEdit}>
              {t(bundle ? 'plugins.mcpConfigure' : 'plugins.mcpEdit')}
            </DropdownMenuItem>
            {shouldShowOAuthSignIn(server) && (
              <DropdownMenuItem onSelect={() => act(api.mcp.signIn)}>
                {t(server.auth?.state === 'signed_in' ? 'plugins.mcpReauth' : 'plugins.mcpSignIn')}
              </DropdownMenuItem>
            )}
            <DropdownMenuItem onSelect={() => act(api.mcp.refreshCapabilities)}>
              {t('plugins.mcpRefreshCapabilities')}
            </DropdownMenuItem>
            {shouldShowOAuthSignOut(server) && (
              <DropdownMenuItem onSelect={() => act(api.mcp.signOut)}>
                {t('plugins.mcpSignOut')}
              </DropdownMenuItem>
            )}
            <DropdownMenuItem onSelect={() => act(api.mcp.disconnect)}>
              {t('plugins.mcpDisconnect')}
            </DropdownMenuItem>
            <DropdownMenuSeparator />
            <DropdownMenuItem variant="destructive" onSelect={() => act(api.mcp.removeServer)}>
              {t('plugins.remove')}
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      )}
      <Switch
        aria-label={`${t('plugins.mcpEnabled')}: ${name}`}
        checked={enabled}
        disabled={isPending}
        onCheckedChange={(isOn) => act((serverId) => api.mcp.setEnabled(serverId, isOn))}
      />
    </li>
  );
}

/**
 * The coloured dot is hidden from screen readers, because the text next to it already names the
 * status. The colour depends on the status alone, while the text is chosen from the whole server.
 */
export function ServerStatus({ server }: { server: McpServerView }) {
  const { t } = useTranslation('layout');
  return (
    <span className="flex shrink-0 items-center gap-1.5 text-muted-foreground text-xs">
      <span aria-hidden className={cn('size-1.5 rounded-full', STATUS_DOT[server.status])} />
      {t(statusKey(server))}
    </span>
  );
}
