import { isRemote, type OAuthServer, type RemoteServer, type StoredServer } from '../records.ts';

/** A remote server has refused the connection, with this status. */
export class ServerRefusedError extends Error {
  override readonly name = 'ServerRefusedError';
  readonly status: number;

  constructor(status: number, cause: Error) {
    super(cause.message, { cause });
    this.status = status;
  }
}

/** It wants to know who the user is, and a sign-in may help: it doesn't where the user gives keys. */
export function isUnauthorized(server: StoredServer, error: unknown): server is RemoteServer {
  if (!isRemote(server) || server.auth.mode === 'headers') return false;
  // The client's own class would have to be loaded for it.
  const isSignedOut = error instanceof Error && error.name === 'UnauthorizedError';
  return isSignedOut || (error instanceof ServerRefusedError && error.status === 401);
}

/** Of an address from a website nobody has said that it needs a sign-in. */
export function withSignIn(server: RemoteServer): OAuthServer {
  const auth =
    server.auth.mode === 'oauth'
      ? server.auth
      : { mode: 'oauth' as const, callbackMode: 'deepLink' as const };
  return { ...server, auth };
}
