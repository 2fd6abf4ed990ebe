/*
 * Connects a remote MCP server from the marketplace, either with keys that the user types in or
 * through an OAuth sign-in. The outer dialog chooses between the two by the entry's auth mode and
 * gives both the same ending: a toast, word to the caller, and closing. Either way the server is
 * installed first and its status then decides whether this counts as connected. An attempt that
 * fails leaves the dialog open with the problem and a way to try again.
 */
import { ExternalLink, Plug } from 'lucide-react';
import { useEffect, useEffectEvent, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { showSuccessToast } from '#renderer/kit/toast.tsx';
import type { McpMarketplaceEntry, McpServerView } from '#shared/mcp/servers.ts';
import { mcpEntryName, mcpServerProblem } from './use-mcp-servers.ts';

interface SetupProps {
  entry: McpMarketplaceEntry;
  onClose: () => void;
  /** A server was added, or is another now. */
  onChanged: () => void;
}

/** Asks for the keys of a service, or has the user sign in to it. */
export function McpRemoteSetupDialog(props: SetupProps) {
  const { t } = useTranslation('layout');
  const { entry, onClose, onChanged } = props;
  const { remote } = entry;
  // An entry without a remote part has nothing to set up here. The check stands after the hook,
  // which has to run at each draw.
  if (!remote) return null;
  const name = mcpEntryName(entry);
  // Any other mode, and a missing one too, leads to the form for keys.
  const isOAuth = remote.auth?.mode === 'oauth';
  const intro = t(isOAuth ? 'plugins.mcpSetupOAuthIntro' : 'plugins.mcpSetupApiKeyIntro', { name });
  // Is called by either way of connecting once the server is connected, and by nothing else, since
  // it closes the dialog.
  const finish = () => {
    showSuccessToast(t('plugins.mcpSetupConnected', { name }));
    onChanged();
    onClose();
  };
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('plugins.mcpSetupTitle', { name })}</DialogTitle>
          <DialogDescription>{remote.setup?.instructions || intro}</DialogDescription>
        </DialogHeader>
        {remote.setup?.helpUrl && (
          <Button asChild variant="link" size="sm" className="h-auto justify-self-start p-0">
            <a href={remote.setup.helpUrl} target="_blank" rel="noreferrer">
              {t('plugins.mcpSetupGetKey')}
              <ExternalLink aria-hidden />
            </a>
          </Button>
        )}
        {isOAuth ? <SignIn {...props} onFinish={finish} /> : <Keys {...props} onFinish={finish} />}
      </DialogContent>
    </Dialog>
  );
}

/**
 * The title is drawn in any case; an empty text just leaves out the second line.
 */
function Problem({ title, text }: { title: string; text: string }) {
  return (
    <div role="alert" className="text-destructive text-sm">
      <p>{title}</p>
      {text && <p className="text-xs">{text}</p>}
    </div>
  );
}

/**
 * Asks for one value per header that the entry names and installs the server with them. Without
 * headers there are no fields, and the button can be pressed at once.
 */
function Keys({ entry, onClose, onChanged, onFinish }: SetupProps & { onFinish: () => void }) {
  const { t } = useTranslation('layout');
  const id = useId();
  const headers = entry.remote?.auth?.headers ?? [];
  // By header name. A name that is missing hasn't been touched yet and counts as blank.
  const [values, setValues] = useState<Record<string, string>>({});
  const [isBusy, setBusy] = useState(false);
  // Undefined means that there is no failure; '' means one without further words, which still has
  // to be shown. That is why it is compared with undefined and not tested for being truthy.
  const [error, setError] = useState<string>();
  const connect = async () => {
    setBusy(true);
    setError(undefined);
    try {
      // Can fail in two ways: the call throws, or it returns a server whose status isn't
      // connected. Both end in the same message. Values are sent as typed; trimming is used only
      // to find blank ones.
      const server = await api.mcp.marketplace.install(entry.id, { headerValues: values });
      if (server.status === 'connected') {
        onFinish();
        // Leaves the form busy, because onFinish closes the dialog; a button that came back to
        // life could be pressed once more.
        return;
      }
      setError(mcpServerProblem(server) ?? '');
    } catch (failure) {
      console.error('MCP setup connect failed:', failure);
      setError(failure instanceof Error ? failure.message : String(failure));
    }
    setBusy(false);
    // Lists show the server that failed.
    onChanged();
  };
  return (
    <form
      className="grid gap-4"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page.
        event.preventDefault();
        void connect();
      }}
    >
      {headers.map(({ name, label }) => (
        <div key={name} className="grid gap-1.5">
          <label htmlFor={`${id}${name}`} className="font-medium text-sm">
            {label || name}
          </label>
          <TextField
            id={`${id}${name}`}
            type="password"
            autoComplete="off"
            placeholder={t('plugins.mcpSetupKeyPlaceholder')}
            value={values[name] ?? ''}
            onChange={({ target }) => setValues({ ...values, [name]: target.value })}
          />
        </div>
      ))}
      {error !== undefined && <Problem title={t('plugins.mcpSetupKeyFailed')} text={error} />}
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          {t('plugins.mcpSetupNotNow')}
        </Button>
        <Button type="submit" disabled={isBusy || headers.some(({ name }) => !values[name]?.trim())}>
          {isBusy ? <Spinner /> : <Plug aria-hidden />}
          {t('plugins.mcpConnectServer')}
        </Button>
      </DialogFooter>
    </form>
  );
}

/**
 * Starts the sign-in as soon as it is drawn and learns of the outcome on two paths: the answer to
 * signIn, and state events for the server. Both go through follow, so whichever comes first ends
 * the dialog.
 */
function SignIn({ entry, onClose, onChanged, onFinish }: SetupProps & { onFinish: () => void }) {
  const { t } = useTranslation('layout');
  const [serverId, setServerId] = useState<string>();
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  // Is a ref because both paths must see the change at once, without waiting for a draw. It keeps
  // the toast and the closing from happening twice.
  const isFinished = useRef(false);

  // Acts on connected and on error; any other status, or a server that isn't in the list, changes
  // nothing and the waiting goes on.
  const follow = useEffectEvent((server: McpServerView | undefined) => {
    if (isFinished.current) return;
    if (server?.status === 'connected') {
      isFinished.current = true;
      onFinish();
    } else if (server?.status === 'error') setError(mcpServerProblem(server) ?? '');
  });
  // Runs at the first draw and again for the button that reopens the sign-in. It clears the old
  // error first, which brings the waiting line back.
  const start = async () => {
    setBusy(true);
    setError(undefined);
    try {
      const { id } = await api.mcp.marketplace.install(entry.id);
      // Has to come before the wait for signIn: the id sets up the subscription below, so events
      // are followed while the user is still signing in.
      setServerId(id);
      onChanged();
      follow(await api.mcp.signIn(id));
    } catch (failure) {
      console.error('MCP OAuth sign-in failed:', failure);
      setError(failure instanceof Error ? failure.message : String(failure));
    }
    setBusy(false);
  };
  const startOnce = useEffectEvent(start);
  // In development, React's strict mode runs effects twice. The ref outlives the second run, so
  // that just one sign-in is started.
  const hasStarted = useRef(false);
  useEffect(() => {
    if (hasStarted.current) return;
    hasStarted.current = true;
    void startOnce();
  }, []);
  useEffect(() => {
    if (!serverId) return;
    // What is returned here is used by React as the cleanup, which ends the subscription on
    // unmount or when the id changes.
    return api.mcp.onStateChanged(({ servers }) => follow(servers.find(({ id }) => id === serverId)));
  }, [serverId]);

  // The waiting line depends on the error and not on isBusy, so it stays when signIn has returned
  // with the server neither connected nor failed.
  return (
    <>
      {error === undefined ? (
        <p className="flex items-center gap-2 text-muted-foreground text-sm">
          <Spinner className="size-4" />
          {t('plugins.mcpSetupOAuthWaiting')}
        </p>
      ) : (
        <Problem title={t('plugins.mcpSetupOAuthFailed')} text={error} />
      )}
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          {t('plugins.mcpSetupNotNow')}
        </Button>
        <Button disabled={isBusy} onClick={() => void start()}>
          {t('plugins.mcpSetupReopen')}
        </Button>
      </DialogFooter>
    </>
  );
}
