import { currentAccount } from '#main/accounts/current-account.ts';
import { refuseLoginPage } from '#main/foundation/network/login-page.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import { getDeviceId } from '#main/telemetry/device-id.ts';
import { requireCloudCatalog } from '../catalog/stored-catalog.ts';

/** The language models of the cloud are asked through its gateway, as the user or, signed out, as this device. */

/** What sends a request to an endpoint. Its body is a text, since it may have to be sent again. */
export type ModelFetch = (address: string | URL, request?: ModelRequest) => Promise<Response>;
export type ModelRequest = Omit<RequestInit, 'body'> & { body?: string | null };

/** A model writes for as long as it takes; the caller's signal ends it. */
const NO_TIME_LIMIT = { timeoutMs: 0 };

let clientVersion = '';

export function setGatewayClientVersion(version: string): void {
  clientVersion = version;
}

export const getOrvoClientVersion = () => clientVersion;

export function getOrvoCloudBaseUrl(): string {
  return serviceSetting('aiUrl');
}

const ASKS_A_MODEL = /\/(chat\/completions|responses\/?)$/;

export const fetchOrvoCloudProvider: ModelFetch = async (address, request = {}) => {
  if (ASKS_A_MODEL.test(new URL(address).pathname)) requireCloudCatalog();
  const headers = new Headers(request.headers);
  headers.delete('Authorization');
  headers.delete('X-Machine-ID');
  headers.set('X-Orvo-Client-Version', clientVersion);
  const account = currentAccount();
  if (account?.getSession()?.accessToken) {
    return refuseLoginPage(await account.authenticatedFetch(address, { ...request, headers }, NO_TIME_LIMIT));
  }
  headers.set('X-Machine-ID', getDeviceId());
  return refuseLoginPage(await networkFetch(address, { ...request, headers }, NO_TIME_LIMIT));
};
