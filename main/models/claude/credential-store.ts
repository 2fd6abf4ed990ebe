import { readFileSync } from 'node:fs';
import path from 'node:path';
import * as v from 'valibot';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import type { ClaudeCredential, ClaudeCredentials } from '#platform/claude/claude.ts';
import type { Secrets } from '#platform/secrets/secrets.ts';

const credentialSchema = v.object({
  type: v.literal('oauth'),
  access: v.pipe(v.string(), v.minLength(1)),
  refresh: v.string(),
  expires: v.pipe(v.number(), v.finite()),
});

const FORMAT_VERSION = 1;
const sealedSchema = v.object({
  version: v.literal(FORMAT_VERSION),
  encrypted: v.pipe(v.string(), v.minLength(1)),
});

type Update = Parameters<ClaudeCredentials['modify']>[0];

/** Keeps the one sign-in to Claude, sealed, in a file of its own. */
export class ClaudeCredentialStore implements ClaudeCredentials {
  readonly #file: string;
  readonly #secrets: Secrets;
  /** The last change; the next one begins after it. */
  #lastChange: Promise<unknown> = Promise.resolve();

  constructor(folder: string, secrets: Secrets) {
    this.#file = path.join(folder, 'claude-auth.json');
    this.#secrets = secrets;
  }

  async read(): Promise<ClaudeCredential | null> {
    const stored = this.#readFile();
    if (stored === null) return null;
    if (v.is(credentialSchema, stored)) {
      // From before it was sealed.
      this.#persist(stored);
      return stored;
    }
    const credential = v.is(sealedSchema, stored) ? this.#open(stored.encrypted) : null;
    // It was sealed on another machine, say. Nobody can use it any more.
    if (!credential) this.#write(null);
    return credential;
  }

  modify(update: Update): Promise<ClaudeCredential | null> {
    return this.#change(async () => {
      const next = await update(await this.read());
      if (next) this.#persist(next);
      return next;
    });
  }

  delete(): Promise<void> {
    return this.#change(async () => this.#write(null));
  }

  #change<Result>(change: () => Promise<Result>): Promise<Result> {
    const result = this.#lastChange.then(change);
    this.#lastChange = result.catch(() => {});
    return result;
  }

  #open(sealed: string): ClaudeCredential | null {
    this.#requireSecrets();
    try {
      return v.parse(credentialSchema, JSON.parse(this.#secrets.open(sealed) ?? 'null'));
    } catch {
      return null;
    }
  }

  #persist(credential: ClaudeCredential): void {
    if (!v.is(credentialSchema, credential)) {
      throw new Error('Orvo only accepts Claude subscription credentials.');
    }
    this.#requireSecrets();
    this.#write({ version: FORMAT_VERSION, encrypted: this.#secrets.seal(JSON.stringify(credential)) });
  }

  /** What is sealed may be lost only when it can't be opened although everything is there for it. */
  #requireSecrets(): void {
    if (!this.#secrets.isAvailable()) throw new Error('Secure credential storage is unavailable.');
  }

  #readFile(): unknown {
    try {
      return JSON.parse(readFileSync(this.#file, 'utf8'))?.credential ?? null;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        // The message of a parser would quote it.
        console.warn('[Claude] The sign-in could not be read:', (error as Error).name);
      }
      return null;
    }
  }

  #write(credential: object | null): void {
    replaceFile(this.#file, JSON.stringify({ credential }));
  }
}
