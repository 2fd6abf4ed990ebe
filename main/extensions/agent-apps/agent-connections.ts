/*
 * Brings what other programs hold about Orvo in line with the choices the user has allowed, and
 * tells the windows how that stands. Refreshes run one behind the other on a single promise, and
 * getStatus waits for it before it reads the connected apps. A run that gets as far as syncing
 * replaces that list and tracks the outcomes that differ from those tracked before. The choices
 * live in the settings store and are read anew for each run, so setAllowed stores first and
 * refreshes afterwards.
 */
import type { AgentConnection, AgentConnectionsStatus } from '#bridge/contract/agent-connections.ts';
import { getDevProfileName } from '#main/foundation/process/user-data.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { AGENT_CHOICES, type AgentApp, type AgentChoice, CHOICE_OF_APP } from '#shared/agent-apps.ts';
import { agentAppFolders, installedAgentApps, isTemporaryAppLocation } from './apps.ts';
import { orvoCommand, orvoMcpServer } from './command.ts';
import { readLastUse } from './last-use.ts';
import { type ConnectionFailure, syncAgentConnections } from './sync-connections.ts';

/** Other programs may be installed, or have their settings changed, while Orvo runs. */
const REFRESH_INTERVAL_MS = 5 * 60_000;

type Needs = Pick<DesktopProcess, 'paths' | 'platform' | 'userData'>;

/** Keeps what other programs know of Orvo as the user has allowed it. */
export class AgentConnections {
  readonly #program: Needs;
  /**
   * By app: 'ok' or the failure that was tracked last.
   */
  readonly #outcomes = new Map<AgentApp, string>();
  #connected: readonly AgentApp[] = [];
  #refresh: Promise<void> = Promise.resolve();
  /**
   * Makes the first refreshIfOld due, whatever the clock says.
   */
  #refreshedAt = Number.NEGATIVE_INFINITY;

  constructor(program: Needs) {
    this.#program = program;
  }

  /** One after the other: an older one would write back what a newer one has removed. */
  refresh(): Promise<void> {
    // Set when the refresh is asked for, not when it ends: several windows focused in a row start
    // just one. A failed refresh counts as well, so focus doesn't repeat it before the interval is
    // over.
    this.#refreshedAt = Date.now();
    // The catch sits inside the chain, so the stored promise never rejects: a later refresh still
    // runs after a failed one, and those who await it don't get the error.
    this.#refresh = this.#refresh
      .then(() => this.#connectOrDisconnect())
      .catch((error) => {
        this.#connected = [];
        console.error('[AgentConnections] Could not be brought up to date:', error);
      });
    return this.#refresh;
  }

  async refreshIfOld(): Promise<void> {
    if (Date.now() - this.#refreshedAt >= REFRESH_INTERVAL_MS) await this.refresh();
  }

  async #connectOrDisconnect(): Promise<void> {
    // What the user's own Orvo has written belongs to that one.
    if (isDevelopment() || isTemporaryAppLocation(process.execPath)) return;
    const allowed = new Set(allowedChoices());
    const failures = new Map<AgentApp, ConnectionFailure>();
    // Runs with nothing allowed too, then with null in place of the command and an empty set.
    this.#connected = await syncAgentConnections(
      agentAppFolders(this.#program),
      allowed.size > 0 ? orvoCommand(this.#program) : null,
      allowed,
      (app, failure) => failures.set(app, failure),
    );
    this.#report(failures);
  }

  /** Each change once. */
  #report(failures: ReadonlyMap<AgentApp, ConnectionFailure>): void {
    // Failures are spread last, so an app that is in both counts as failed.
    const outcomes = new Map<AgentApp, string>([
      ...this.#connected.map((app) => [app, 'ok'] as const),
      ...failures,
    ]);
    // An app without an outcome this time is forgotten. When it comes back it is tracked again,
    // even with the same result as before.
    for (const app of this.#outcomes.keys()) if (!outcomes.has(app)) this.#outcomes.delete(app);
    for (const [app, outcome] of outcomes) {
      if (this.#outcomes.get(app) === outcome) continue;
      this.#outcomes.set(app, outcome);
      const failure = failures.get(app);
      trackEvent('agent_app_connection', { app, ok: !failure, ...(failure && { failure }) });
    }
  }

  async getStatus(): Promise<AgentConnectionsStatus> {
    await this.#refresh;
    const installed = installedAgentApps(agentAppFolders(this.#program));
    const allowed = allowedChoices();
    // A choice can cover several apps, and one of them is enough.
    const isOneOf = (apps: readonly AgentApp[], choice: AgentChoice) =>
      apps.some((app) => CHOICE_OF_APP[app] === choice);
    const apps = AGENT_CHOICES.map((choice): AgentConnection => {
      const at = readLastUse(choice);
      return {
        choice,
        installed: isOneOf(installed, choice),
        allowed: allowed.includes(choice),
        connected: isOneOf(this.#connected, choice),
        ...(at !== undefined && { lastUsed: { at } }),
      };
    });
    return {
      devBuild: isDevelopment(),
      temporaryLocation: isTemporaryAppLocation(process.execPath),
      apps,
      mcpServer: orvoMcpServer(orvoCommand(this.#program)),
    };
  }

  async setAllowed(choice: unknown, isAllowed: unknown): Promise<AgentConnectionsStatus> {
    if (!isChoice(choice) || typeof isAllowed !== 'boolean') {
      throw new Error('setAllowed takes an AI app and true or false');
    }
    // Taking the choice out first keeps it from being stored twice: allowing a when a, b is stored
    // gives b, a.
    const others = allowedChoices().filter((one) => one !== choice);
    settingsStorage.set('settings', 'agentConnectionsAllowed', isAllowed ? [...others, choice] : others);
    await this.refresh();
    return this.getStatus();
  }
}

const isChoice = (value: unknown): value is AgentChoice => AGENT_CHOICES.includes(value as AgentChoice);

/** There is no installer yet, so every Orvo runs from its sources; developers work in profiles of their own. */
const isDevelopment = () => getDevProfileName() !== null;

/**
 * Stored values that aren't among the known choices are dropped on reading, and the next
 * setAllowed writes the list without them.
 */
const allowedChoices = (): AgentChoice[] =>
  settingsStorage.get('settings', 'agentConnectionsAllowed').filter(isChoice);
