/*
 * Shows one server in a dialog: how it is reached, its state, a button to connect, and what it
 * reported about itself. The data comes in through the server prop and nothing is fetched or
 * stored here. Connecting and closing are left to the parent. The capabilities are split into
 * sections, and a section without entries disappears.
 */
import { Plug } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import type { McpCapabilities, McpServerView } from '#shared/mcp/servers.ts';
import { ServerStatus } from './server-row.tsx';
import { commandLine, toCapabilityEntry } from './server-words.ts';

/**
 * Translation keys by transport. The const assertion keeps them as literal types instead of plain
 * strings, and a transport that is missing here would fail the type check at the lookup.
 */
const TRANSPORT_KEYS = {
  stdio: 'plugins.mcpStdio',
  http: 'plugins.mcpHttp',
  sse: 'plugins.mcpSse',
} as const;

/** Everything that a server has to offer. */
export function McpServerDetailDialog({
  server,
  isPending,
  onConnect,
  onClose,
}: {
  server: McpServerView;
  /**
   * While true, the button is disabled and shows a spinner, so that a second connect can't be
   * started from here.
   */
  isPending: boolean;
  onConnect: () => void;
  onClose: () => void;
}) {
  const { t } = useTranslation('layout');
  const { name, status, statusMessage, stdio, url, transport, auth, capabilities } = server;
  // Undefined until there are capabilities, and also when they carry no server info; the line with
  // name and version is then left out.
  const info = capabilities?.serverInfo;
  // The dialog is open for as long as it is rendered, so the parent has to take it away in
  // onClose. A local program is described by its command line, any other server by its address.
  // The status message appears for the error status alone, even if the server carries one in
  // another state.
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent className="max-w-[640px] grid-rows-[auto_1fr]">
        <DialogHeader>
          <DialogTitle>{name}</DialogTitle>
          <DialogDescription className="select-text break-all font-mono text-xs">
            {stdio ? commandLine(stdio) : url}
          </DialogDescription>
          <div className="flex flex-wrap gap-x-3 gap-y-1 text-muted-foreground text-xs">
            <ServerStatus server={server} />
            <span>{t(TRANSPORT_KEYS[transport])}</span>
            {auth?.mode === 'oauth' && auth.state && auth.state !== 'not_required' && (
              <span>{t(`plugins.mcpAuthState.${auth.state}`)}</span>
            )}
            {info && <span>{t('plugins.mcpServerInfo', { name: info.name, version: info.version })}</span>}
          </div>
        </DialogHeader>
        <div className="-mx-1 grid min-h-0 content-start gap-5 overflow-y-auto px-1 pb-1">
          {status === 'error' && statusMessage && (
            <p className="select-text whitespace-pre-wrap text-destructive text-sm">{statusMessage}</p>
          )}
          <Button className="w-full" disabled={isPending} onClick={onConnect}>
            {isPending ? <Spinner /> : <Plug aria-hidden />}
            {t('plugins.mcpConnectServer')}
          </Button>
          {capabilities ? (
            <Capabilities capabilities={capabilities} />
          ) : (
            <p className="text-muted-foreground text-sm">{t('plugins.mcpNoCapabilities')}</p>
          )}
        </div>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Instructions are text from the server and are rendered as plain text with their line breaks
 * kept. They scroll within a limited height, so that long ones don't push the lists far down.
 */
function Capabilities({ capabilities }: { capabilities: McpCapabilities }) {
  const { t } = useTranslation('layout');
  const { instructions, tools, resources, resourceTemplates, prompts } = capabilities;
  return (
    <>
      {instructions && (
        <section className="grid gap-1.5">
          <h3 className="font-semibold text-sm">{t('plugins.mcpInstructions')}</h3>
          <p className="max-h-40 select-text overflow-y-auto whitespace-pre-wrap text-muted-foreground text-xs">
            {instructions}
          </p>
        </section>
      )}
      <CapabilitySection title={t('plugins.mcpTools')} entries={tools} />
      <CapabilitySection title={t('plugins.mcpResources')} entries={resources} />
      <CapabilitySection title={t('plugins.mcpResourceTemplates')} entries={resourceTemplates} />
      <CapabilitySection title={t('plugins.mcpPrompts')} entries={prompts} />
    </>
  );
}

/**
 * Entries arrive as unknown, so one component serves all four lists and leaves it to
 * toCapabilityEntry to find a title and a description in each.
 */
function CapabilitySection({ title, entries }: { title: string; entries: readonly unknown[] }) {
  // Without this an empty list would leave a heading with nothing below it.
  if (entries.length === 0) return null;
  return (
    <section className="grid gap-1.5">
      <h3 className="font-semibold text-sm">{title}</h3>
      <ul className="grid gap-2">
        {entries.map((entry, place) => {
          // Renamed because title already means the heading of the section here.
          const { title: name, description } = toCapabilityEntry(entry);
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: servers may list one name twice, and the list never moves
            <li key={place} className="min-w-0">
              <p className="select-text break-words font-mono text-xs">{name}</p>
              {description && <p className="line-clamp-4 text-muted-foreground text-xs">{description}</p>}
            </li>
          );
        })}
      </ul>
    </section>
  );
}
