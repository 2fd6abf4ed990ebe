import type { CodexStatus } from '#bridge/contract/agents.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { ModelDefinition } from '#shared/models/model-catalog.ts';
import { CODEX_CONNECTION_CACHE_TTL_MS } from '../constants.ts';
import { type CodexModel, disposeCodexServer, getCodexServer, setCodexRuntimeEnabled } from './app-server.ts';
import { type CodexInstall, detectCodexInstall, updateCodexInstall } from './installation.ts';

/** Whether Codex may be used: installed, signed in with ChatGPT, and switched on by the user. */

interface CodexConnection extends CodexInstall {
  readonly authMethod: string | null;
  readonly expiresAt: number;
}

let connection: CodexConnection | null = null;
let probe: Promise<CodexConnection> | null = null;
let update: Promise<CodexStatus> | null = null;
let lastStatus: CodexStatus | null = null;
/** Of the program that listed the models last. */
let listedVersion: string | null = null;

export const isCodexEnabled = () => settingsStorage.get('settings', 'codex.enabled') === true;

/** The other ways of signing in are paid by the request, or know no models. */
export const isChatGptCodexAuthMethod = (method: string | null) =>
  method === 'chatgpt' || method === 'chatgptAuthTokens';

/** As it was a few seconds ago, unless `forceRefresh` asks for now. */
export async function getCodexStatus(forceRefresh = false): Promise<CodexStatus> {
  const enabled = isCodexEnabled();
  if (forceRefresh || !connection || connection.expiresAt <= Date.now()) {
    probe ??= probeConnection().finally(() => {
      probe = null;
    });
    connection = await probe;
  }
  const { installed, version, authMethod } = connection;
  const subscriptionAuthenticated = isChatGptCodexAuthMethod(authMethod);
  return remember({ installed, version, authMethod, subscriptionAuthenticated, enabled });
}

function remember(status: CodexStatus): CodexStatus {
  lastStatus = status;
  return status;
}

async function probeConnection(): Promise<CodexConnection> {
  const install = await detectCodexInstall();
  const authMethod = install.installed ? await askAuthMethod() : null;
  return { ...install, authMethod, expiresAt: Date.now() + CODEX_CONNECTION_CACHE_TTL_MS };
}

async function askAuthMethod(): Promise<string | null> {
  try {
    return (await getCodexServer().getAuthStatus()).authMethod ?? null;
  } catch (error) {
    console.warn('[codex] auth status check failed:', error);
    return null;
  } finally {
    // Asking has started it, and nobody is to use it.
    if (!isCodexEnabled()) disposeCodexServer();
  }
}

/** Comes before every turn, and fails with what the user can do. */
export async function assertCodexReady(): Promise<void> {
  if (!isCodexEnabled()) throw new Error('Codex is disabled in Settings.');
  const { installed, subscriptionAuthenticated } = await getCodexStatus();
  if (!installed) throw new Error('Codex CLI is not installed.');
  if (!subscriptionAuthenticated) {
    throw new Error('Codex requires a ChatGPT subscription login. Run `codex login` and choose ChatGPT.');
  }
  if (!isCodexEnabled()) throw new Error('Codex was disabled while checking its connection.');
  setCodexRuntimeEnabled(true);
}

/** Keeps the catalogue's list of them. Never fails: while Codex can't be used it offers none. */
export async function refreshCodexModels(): Promise<void> {
  let models: ModelDefinition[] = [];
  try {
    if (isCodexEnabled()) {
      const { installed, subscriptionAuthenticated, version } = await getCodexStatus(true);
      if (installed && subscriptionAuthenticated) {
        restartIfCodexVersionChanged(version);
        models = (await getCodexServer().listModels()).map(toModelDefinition);
      }
    }
  } catch (error) {
    console.warn('[codex] failed to refresh models:', error);
  }
  // It may have been switched off while it was answering.
  settingsStorage.set('modelCatalog', 'codexModels', isCodexEnabled() ? models : []);
}

const toModelDefinition = ({ id, displayName, description }: CodexModel): ModelDefinition => ({
  id: `codex/${id}`,
  name: displayName,
  provider: 'codex',
  tier: 'codex',
  ...(description && { description }),
});

/** The program that runs may be older than the one that was installed since. A busy one is left for the next time. */
function restartIfCodexVersionChanged(version: string | null): void {
  if (version === listedVersion) return;
  if (listedVersion !== null) {
    if (getCodexServer().isBusy()) return;
    disposeCodexServer();
  }
  listedVersion = version;
}

export async function setCodexEnabled(enabled: boolean): Promise<CodexStatus> {
  if (!enabled) return switchOff();
  const status = await getCodexStatus(true);
  if (!status.subscriptionAuthenticated) {
    throw new Error('Codex requires a ChatGPT subscription login before it can be enabled.');
  }
  settingsStorage.set('settings', 'codex.enabled', true);
  setCodexRuntimeEnabled(true);
  await refreshCodexModels();
  return remember({ ...status, enabled: true });
}

async function switchOff(): Promise<CodexStatus> {
  settingsStorage.set('settings', 'codex.enabled', false);
  settingsStorage.set('modelCatalog', 'codexModels', []);
  setCodexRuntimeEnabled(false);
  disposeCodexServer();
  const known = lastStatus ?? {
    ...(await detectCodexInstall()),
    authMethod: null,
    subscriptionAuthenticated: false,
  };
  return remember({ ...known, enabled: false });
}

/** Ends what Codex is doing: the program can't be exchanged under it. Whoever asks meanwhile waits for the same one. */
export function updateCodex(): Promise<CodexStatus> {
  update ??= runUpdate().finally(() => {
    update = null;
  });
  return update;
}

async function runUpdate(): Promise<CodexStatus> {
  disposeCodexServer();
  await updateCodexInstall();
  await refreshCodexModels();
  return getCodexStatus(true);
}

/** The user asks, who may just have signed in or installed it: no answer from before will do. */
export async function checkCodex(): Promise<CodexStatus> {
  // Half exchanged, it looks as if nobody were signed in.
  await update?.catch(() => {});
  await refreshCodexModels();
  // With the models it was looked at already.
  return getCodexStatus(!isCodexEnabled());
}

/** Once at the start; nothing waits for Codex. */
export function initializeCodexIntegration(): void {
  setCodexRuntimeEnabled(isCodexEnabled());
  if (isCodexEnabled()) void refreshCodexModels();
}
