/** Talks with Claude for a user who has a subscription to it: signing in, and turns of a conversation. */

export interface ClaudeCredential {
  readonly type: 'oauth';
  readonly access: string;
  readonly refresh: string;
  /** When `access` runs out, in ms since 1970. */
  readonly expires: number;
}

/** Where the one sign-in is kept. */
export interface ClaudeCredentials {
  read(): Promise<ClaudeCredential | null>;
  /** Changes follow one another: `update` gets what the last one has left. Null leaves it as it is. */
  modify(
    update: (current: ClaudeCredential | null) => Promise<ClaudeCredential | null>,
  ): Promise<ClaudeCredential | null>;
}

/** What the vendor has given this program when it was registered there; without a client id nobody can sign in. */
export interface ClaudeRegistration {
  readonly authorizationUrl: string;
  readonly tokenUrl: string;
  readonly clientId: string;
  readonly scope: string;
}

export interface ClaudeNeeds {
  readonly credentials: ClaudeCredentials;
  /** The address of the API, without a slash at the end. */
  readonly apiUrl: () => string;
  readonly registration: () => ClaudeRegistration;
  /** Waits for a limited time, unless `timeoutMs` is 0; `includesBody` limits the whole reply. */
  readonly fetch: (
    address: string | URL | Request,
    request?: RequestInit,
    limit?: { timeoutMs?: number; includesBody?: boolean },
  ) => Promise<Response>;
}

export interface ClaudeModel {
  readonly id: string;
  readonly name: string;
}

export interface ClaudeImage {
  /** In Base64. */
  readonly data: string;
  readonly mimeType: string;
}

export interface ClaudeMessage {
  readonly role: 'user' | 'assistant';
  readonly text: string;
  readonly images?: readonly ClaudeImage[];
}

/** The vendor has refused a sign-in, or to renew one. */
export class ClaudeSignInError extends Error {
  override readonly name = 'ClaudeSignInError';
  /** The HTTP status of the refusal. */
  readonly status: number;

  constructor(status: number) {
    super(`Claude refused the sign-in (HTTP ${status})`);
    this.status = status;
  }
}
