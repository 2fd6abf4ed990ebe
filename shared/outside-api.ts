/** What the command-line tool and the core have to agree on. */

/** Both lie among the user's data, which other users of the computer can't read. */
export const TOKEN_FILE = 'api-token';
export const PORT_FILE = 'api-port.json';

/** Where the API is to be found, while that process lives: after a crash somebody else may have taken the port. */
export interface ApiPlace {
  readonly port: number;
  readonly process: number;
}

export const ACCOUNT_HEADER = 'X-Orvo-Account-Id';
/** In the account header: the notes of this device, which belong to nobody. */
export const DEVICE_ACCOUNT = 'device';
/** Names the program that asks. */
export const CLIENT_HEADER = 'X-Orvo-Client';

/** How the program answers, but for the stream of events. */
export type ApiReply = { ok: true; data?: unknown } | { ok: false; error: string };
