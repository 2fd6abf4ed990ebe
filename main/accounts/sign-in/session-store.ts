import { hash } from 'node:crypto';
import { readFileSync, renameSync } from 'node:fs';
import path from 'node:path';
import * as v from 'valibot';
import type { AuthUser } from '#bridge/contract/accounts.ts';
import { invalidateRecordingPlayback } from '#main/database/recording-playback.ts';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import type { Secrets } from '#platform/secrets/secrets.ts';
import { CodedError } from '#shared/coded-error.ts';
import { type AuthSession, sessionSchema } from './records.ts';

interface AccountEntry {
  readonly user: AuthUser;
  readonly encryptedSession: string | null;
  /** The user signed out. Without it the session was ended by the cloud, or lost. */
  readonly signedOut?: true;
}

interface PendingRevocation {
  readonly userId: string;
  readonly encryptedSession: string;
}

interface SessionsDocument {
  /** By account key. Accounts are never forgotten: their notes stay on this device. */
  readonly accounts: Readonly<Record<string, AccountEntry>>;
  /** Null shows the notes of the signed-out device. */
  readonly selectedUserId: string | null;
  /** Sign-outs that the cloud has not confirmed yet. */
  readonly pendingRevocations: Readonly<Record<string, PendingRevocation>>;
}

export interface RememberedAccount {
  readonly user: AuthUser;
  readonly hasSession: boolean;
  readonly signedOut: boolean;
}

/** Where the sessions are kept, and what seals them. */
export interface SessionsPlace {
  readonly folder: string;
  readonly secrets: Secrets;
}

const payloadSchema = v.object({ backend: v.string(), userId: v.string(), session: sessionSchema });
type AccountSessionPayload = v.InferOutput<typeof payloadSchema>;

interface OpenedPayload {
  readonly payload: AccountSessionPayload;
  readonly wasSealed: boolean;
}

const EMPTY: SessionsDocument = { accounts: {}, selectedUserId: null, pendingRevocations: {} };

/**
 * Every account that ever signed in on this device, for one cloud: its profile, its sealed session, which one is
 * shown, and the sign-outs that are still to be confirmed. Credentials are kept nowhere else.
 */
export class AccountSessionStore {
  /** The address of the app API without a slash at the end; empty where none is set. */
  readonly apiBaseUrl: string;
  readonly #file: string;
  readonly #secrets: Secrets;
  readonly #onChange: () => void;
  readonly #maintenance = new Set<string>();
  /** Sessions are asked for with every operation; opening one again each time would be waste. */
  readonly #opened = new Map<string, OpenedPayload>();
  #document: SessionsDocument;

  constructor(apiBaseUrl: string, onChange: () => void, { folder, secrets }: SessionsPlace) {
    this.apiBaseUrl = apiBaseUrl === '' ? '' : new URL(apiBaseUrl).toString().replace(/\/$/, '');
    this.#file = path.join(folder, `account-sessions-${hash('sha256', this.apiBaseUrl)}.json`);
    this.#secrets = secrets;
    this.#onChange = onChange;
    this.#document = readDocument(this.#file);
  }

  get selectedUserId(): string | null {
    return this.#document.selectedUserId;
  }

  /** Null shows the device's own notes. */
  selectAccount(userId: string | null): void {
    if (userId !== null && !this.getSession(userId)) throw new Error('Cannot select a signed-out account');
    invalidateRecordingPlayback();
    // Coming back to it has to work on a full disk too.
    if (userId !== this.selectedUserId) this.#write({ selectedUserId: userId });
    this.#onChange();
  }

  listAccounts(): RememberedAccount[] {
    return Object.values(this.#document.accounts).map(({ user, encryptedSession, signedOut }) => ({
      user,
      hasSession: encryptedSession !== null,
      signedOut: signedOut === true,
    }));
  }

  getUser(userId: string): AuthUser | null {
    const user = this.#entryOf(userId)?.user ?? null;
    if (user && user.id !== userId) throw new Error('Stored profile does not match the requested account');
    return user;
  }

  updateUser(user: AuthUser): void {
    const entry = this.#entryOf(user.id);
    if (!entry) throw new Error('Cannot update an unknown account');
    this.#writeEntry(user.id, { ...entry, user });
    this.#onChange();
  }

  saveSession(user: AuthUser, session: AuthSession): void {
    if (this.#maintenance.has(user.id)) throw new CodedError('local_data_removal_active');
    this.#writeEntry(user.id, { user, encryptedSession: this.#seal(user.id, session) });
    this.#onChange();
  }

  /**
   * A refresh has used up the old tokens, so the new ones are kept in memory even where the disk is full; the next write
   * takes them along.
   */
  renewSession(user: AuthUser, session: AuthSession): void {
    const entry = { user, encryptedSession: this.#seal(user.id, session) };
    try {
      this.#writeEntry(user.id, entry);
    } catch (error) {
      console.error('[Accounts] The renewed session could not be stored yet:', error);
      this.#document = { ...this.#document, ...this.#withEntry(user.id, entry) };
    }
    this.#onChange();
  }

  /** Also when its access token has run out: that only asks for a refresh. Null when there is none, or it is lost. */
  getSession(userId: string): AuthSession | null {
    const entry = this.#entryOf(userId);
    if (!entry?.encryptedSession) return null;
    const opened = this.#open(entry.encryptedSession);
    if (!opened) {
      this.clearSession(userId);
      return null;
    }
    const { payload, wasSealed } = opened;
    const isMeant =
      payload.backend === this.apiBaseUrl && payload.userId === userId && entry.user.id === userId;
    if (!isMeant) throw new Error('Stored session does not match the requested account');
    if (!wasSealed) {
      this.#writeEntry(userId, { ...entry, encryptedSession: this.#seal(userId, payload.session) });
    }
    return payload.session;
  }

  /** Because the cloud has refused the session, or it is lost. The account stays remembered. */
  clearSession(userId: string): void {
    const entry = this.#entryOf(userId);
    if (!entry) return;
    this.#write({
      ...this.#withEntry(userId, { user: entry.user, encryptedSession: null }),
      selectedUserId: this.#selectionWithout(userId),
    });
    this.#onChange();
  }

  /**
   * Signs the account out here and keeps its session for the cloud to revoke, both or neither. Answers the id of the
   * revocation; null without a session.
   */
  queueSignOut(userId: string): string | null {
    const entry = this.#entryOf(userId);
    if (!entry?.encryptedSession || !this.getSession(userId)) return null;
    // Reading may have sealed it anew.
    const encryptedSession = this.#entryOf(userId)?.encryptedSession ?? entry.encryptedSession;
    const id = hash('sha256', encryptedSession);
    this.#write({
      ...this.#withEntry(userId, { user: entry.user, encryptedSession: null, signedOut: true }),
      pendingRevocations: { ...this.#document.pendingRevocations, [id]: { userId, encryptedSession } },
      selectedUserId: this.#selectionWithout(userId),
    });
    this.#onChange();
    return id;
  }

  listPendingRevocationIds(): string[] {
    return Object.keys(this.#document.pendingRevocations);
  }

  getPendingRevocation(id: string): { userId: string; session: AuthSession } | null {
    const entry = this.#document.pendingRevocations[id];
    if (!entry) return null;
    const { userId } = entry;
    const opened = this.#openRevocation(entry);
    if (opened?.payload.backend !== this.apiBaseUrl || opened.payload.userId !== userId) {
      throw new Error('Pending session revocation could not be decrypted or validated');
    }
    const { session } = opened.payload;
    if (!opened.wasSealed) this.updatePendingRevocation(id, session);
    return { userId, session };
  }

  updatePendingRevocation(id: string, session: AuthSession): void {
    const entry = this.#document.pendingRevocations[id];
    if (!entry) throw new Error('Pending session revocation no longer exists');
    const { userId } = entry;
    const renewed = { userId, encryptedSession: this.#seal(userId, session) };
    this.#write({ pendingRevocations: { ...this.#document.pendingRevocations, [id]: renewed } });
  }

  completePendingRevocation(id: string): void {
    const { [id]: done, ...others } = this.#document.pendingRevocations;
    if (!done) return;
    this.#write({ pendingRevocations: others });
    this.#onChange();
  }

  /** Nobody can sign in to the account while `operation` removes its notes from this device. */
  async withLocalDataMaintenance<T>(userId: string, operation: () => Promise<T>): Promise<T> {
    if (this.#maintenance.has(userId) || !this.getUser(userId) || this.getSession(userId)) {
      throw new CodedError('local_data_sign_out_required');
    }
    this.#maintenance.add(userId);
    try {
      return await operation();
    } finally {
      this.#maintenance.delete(userId);
    }
  }

  #entryOf(userId: string): AccountEntry | undefined {
    return this.#document.accounts[accountKey(userId)];
  }

  #withEntry(userId: string, entry: AccountEntry): Pick<SessionsDocument, 'accounts'> {
    return { accounts: { ...this.#document.accounts, [accountKey(userId)]: entry } };
  }

  #selectionWithout(userId: string): string | null {
    return this.selectedUserId === userId ? null : this.selectedUserId;
  }

  #writeEntry(userId: string, entry: AccountEntry): void {
    this.#write(this.#withEntry(userId, entry));
  }

  #write(changes: Partial<SessionsDocument>): void {
    const next = { ...this.#document, ...changes };
    replaceFile(this.#file, JSON.stringify(next, null, 2));
    this.#document = next;
    this.#opened.clear();
  }

  #seal(userId: string, session: AuthSession): string {
    const payload: AccountSessionPayload = { backend: this.apiBaseUrl, userId, session };
    this.#requireSecrets();
    return this.#secrets.seal(JSON.stringify(payload));
  }

  /** Null for what can't be opened any more. */
  #open(stored: string): OpenedPayload | null {
    const known = this.#opened.get(stored);
    if (known) return known;
    // An earlier version didn't seal yet.
    const wasSealed = !stored.startsWith('{');
    if (wasSealed) this.#requireSecrets();
    const text = wasSealed ? this.#secrets.open(stored) : stored;
    const payload = text === null ? undefined : parse(text);
    if (wasSealed && payload === undefined) return null;
    const result = v.safeParse(payloadSchema, payload);
    if (!result.success) throw new Error('Account credentials could not be decrypted or validated');
    const opened = { payload: result.output, wasSealed };
    if (wasSealed) this.#opened.set(stored, opened);
    return opened;
  }

  #openRevocation({ encryptedSession }: PendingRevocation): OpenedPayload | null {
    try {
      return this.#open(encryptedSession);
    } catch {
      return null;
    }
  }

  #requireSecrets(): void {
    if (!this.#secrets.isAvailable()) {
      // This passes, other faults of a session don't.
      throw new CodedError('credentials_unavailable', 'OS credential encryption is unavailable');
    }
  }
}

function accountKey(userId: string): string {
  if (userId.trim() === '') throw new Error('Account user ID is required');
  return hash('sha256', userId);
}

function readDocument(file: string): SessionsDocument {
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return EMPTY;
    throw error;
  }
  const document = parse(text);
  if (typeof document === 'object' && document !== null) return { ...EMPTY, ...document };
  const kept = `${file}.damaged-${Date.now()}`;
  renameSync(file, kept);
  console.error(
    `[Accounts] The sessions can't be read, so everybody is signed out. They are kept as ${kept}`,
  );
  return EMPTY;
}

/** Undefined for what is no JSON. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
