import { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import type { OpenedNotes, PlaceOfNotes } from '#main/accounts/stores/account-sync-service.ts';
import type { CareOptions } from '#main/database/copies/care.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { Emitter } from '#shared/emitter.ts';
import type { RecoveryShell } from '../recovery/recovery-dialogs.ts';
import { startEngineThreads } from '../store/engine-threads.ts';
import { packagedWorkerOpener } from '../store/packaged-worker.ts';
import type { DesktopSyncService } from './desktop-sync-service.ts';
import { joinFetchedTextsInTime } from './fetched-texts.ts';
import { joinIncomingTexts } from './incoming-texts.ts';
import type { SyncServiceOptions } from './profile.ts';

export interface SyncShell extends RecoveryShell {
  readonly appVersion: string;
  /** Of a packaged Orvo: where the engine's threads find what they need. */
  readonly packagedResources?: string;
  readonly care?: CareOptions;
  /** The account on screen. */
  selectedAccountId(): string | null;
  /** What rooms above give each account's service: what a new connection calls for. */
  extend?(accountId: string): Pick<SyncServiceOptions, 'onAccessRefresh'>;
}

/** The sync services of all accounts whose notes are open, and the one of the device. */
export class SyncServices {
  readonly events = new Emitter<{
    /** What somebody wrote offline in a channel that was closed to them is in their personal notes now. */
    unsentKept: undefined;
  }>();
  readonly #shell: SyncShell;
  readonly #services = new Map<string | null, Promise<DesktopSyncService>>();
  /** Several accounts may have notes of another cloud; the user is asked about one after the other. */
  #asking: Promise<unknown> = Promise.resolve();
  #isReconnecting = false;

  constructor(shell: SyncShell) {
    this.#shell = shell;
  }

  /** Of an account whose notes are open; null is the device. */
  of(accountId: string | null): Promise<DesktopSyncService> {
    const service = this.#services.get(accountId);
    if (service) return service;
    if (accountId !== null) return Promise.reject(new Error('Account sync service is unavailable'));
    const device = this.#create({
      accountId: null,
      auth: new AuthService({ device: true }),
      storePath: '',
      storageRoot: '',
      run: async (work) => work(),
    });
    this.#services.set(null, device);
    return device;
  }

  /** Of the account whose work is running, else of the one on screen. */
  current(): Promise<DesktopSyncService> {
    const context = getAccountOperationContext();
    return this.of(context ? context.accountId : this.#shell.selectedAccountId());
  }

  /** Those of accounts. */
  async all(): Promise<DesktopSyncService[]> {
    const services = await Promise.all(
      [...this.#services].flatMap(([id, service]) => (id === null ? [] : service)),
    );
    return services;
  }

  /** From now on every account that syncs is connected, those that open later, too. */
  async reconnect(): Promise<void> {
    this.#isReconnecting = true;
    await Promise.all((await this.all()).map((service) => service.autoReconnect()));
  }

  /** The computer has slept, or has a network again. */
  async renewConnections(): Promise<void> {
    await Promise.all((await this.all()).map((service) => service.renewConnection()));
  }

  /** Of one account, or of all. */
  async endLongWork(accountId?: string): Promise<void> {
    for (const service of await this.all()) {
      if (accountId === undefined || service.accountId === accountId) service.endLongWork();
    }
  }

  /** Opens the notes of an account, with its service behind them. */
  async open({ accountId, auth, file, storageRoot, run }: PlaceOfNotes): Promise<OpenedNotes> {
    const { packagedResources } = this.#shell;
    const threads = packagedResources === undefined ? startEngineThreads() : null;
    const service = await this.#create({
      accountId,
      auth,
      openWorker: threads?.open ?? (await packagedWorkerOpener(packagedResources ?? '')),
      storePath: file,
      storageRoot,
      run,
      onTextsReplaced: (texts) => run(() => joinIncomingTexts(texts)),
      onFetched: joinFetchedTextsInTime(run),
      onUnsentKept: () => this.events.emit('unsentKept', undefined),
      ...this.#shell.extend?.(accountId),
    });
    await this.#openStore(service).finally(() => threads?.stop());
    const dataStore = service.getDataStore();
    if (!dataStore) throw new Error('Account data store is unavailable');
    this.#services.set(accountId, Promise.resolve(service));
    if (this.#isReconnecting) void service.autoReconnect();
    return {
      dataStore,
      close: async () => {
        await service.close();
        this.#services.delete(accountId);
      },
    };
  }

  async #openStore(service: DesktopSyncService): Promise<void> {
    try {
      await service.initializeStore();
    } catch (error) {
      const { DesktopSyncRecoveryRequiredError } = await import('../recovery/recovery-bundle.ts');
      if (!(error instanceof DesktopSyncRecoveryRequiredError)) throw error;
      const { recoverWithUser } = await import('../recovery/recovery-dialogs.ts');
      const recovered = this.#asking.then(() =>
        recoverWithUser(this.#shell, error, () => service.recoverBackendMismatch(error)),
      );
      this.#asking = recovered.catch(() => {});
      // Its notes stay closed, and all others open.
      if (!(await recovered)) throw error;
    }
  }

  /** The engine is loaded with the first account: whoever has none starts without it. */
  async #create(options: Omit<SyncServiceOptions, 'appVersion' | 'care'>): Promise<DesktopSyncService> {
    const { DesktopSyncService } = await import('./desktop-sync-service.ts');
    const { appVersion, care } = this.#shell;
    return new DesktopSyncService({ ...options, appVersion, ...(care && { care }) });
  }
}
