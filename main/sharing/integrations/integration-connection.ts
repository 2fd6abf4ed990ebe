import { safeBroadcast } from '#bridge/server/events.ts';
import type { App } from '#main/foundation/app.ts';
import type { IntegrationAnswer, IntegrationConnectResult } from '#shared/sharing/integrations.ts';
import { answerOf, askIntegration, RefusedError } from './integration-cloud.ts';

/** What the address that leads back calls the place that is connected now, and how windows hear it. */
const PLACES = {
  slack: { parameter: 'team', name: 'teamName' },
  notion: { parameter: 'workspace', name: 'workspaceName' },
  hubspot: { parameter: 'portal', name: 'portalId' },
} as const;
type Integration = keyof typeof PLACES;

/** Sends users to the page on which they let Orvo into a service, and hears how that went. */
export class IntegrationConnection {
  readonly #service: Integration;
  readonly #openExternalHttps: App['openExternalHttps'];
  #isAwaited = false;

  constructor(service: Integration, { openExternalHttps }: Pick<App, 'openExternalHttps'>) {
    this.#service = service;
    this.#openExternalHttps = openExternalHttps;
  }

  /** Answers once the browser is open. Errors: "not_authenticated", "network_error", "connect_failed_" and a status. */
  connect(): Promise<IntegrationAnswer> {
    return answerOf(`[${this.#service}] Connect`, async () => {
      const reply = (await askIntegration(`${this.#service}/connect`, {
        method: 'POST',
        codeOf: (status) => `connect_failed_${status}`,
      })) as { data?: { authUrl?: unknown } } | null;
      const address = reply?.data?.authUrl;
      if (typeof address !== 'string') throw new RefusedError('network_error');
      this.#isAwaited = true;
      await this.#openExternalHttps(address);
      return {};
    });
  }

  /**
   * The browser comes back; answers whether this was meant. Any page there can open this address, so windows hear of it
   * only while somebody waits, and ask the cloud what is true.
   */
  handleLink(url: string): boolean {
    if (!url.startsWith(`orvo://${this.#service}/`)) return false;
    if (!this.#isAwaited) return true;
    const result = this.#readResult(new URL(url));
    // Whoever has refused may go back in the browser and agree.
    this.#isAwaited = !result.success;
    safeBroadcast(`${this.#service}:connectResult`, result);
    return true;
  }

  #readResult({ pathname, searchParams }: URL): IntegrationConnectResult {
    if (pathname !== '/connected') return { success: false, reason: searchParams.get('reason') ?? 'unknown' };
    const { parameter, name } = PLACES[this.#service];
    const place = searchParams.get(parameter);
    return { success: true, ...(place !== null && { [name]: place }) };
  }
}
