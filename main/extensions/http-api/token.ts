/*
 * Guards the HTTP API with a token and tells other programs where to find it. The token is kept in
 * the settings store, checked there on each call of `isValidToken`, and written to a file under
 * the user data folder. The port goes to a second file in the same folder.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { rmSync } from 'node:fs';
import path from 'node:path';
import { replaceFile } from '#main/foundation/files/replace-file.ts';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { type ApiPlace, PORT_FILE, TOKEN_FILE } from '#shared/outside-api.ts';

/** Who may call: whoever can read the user's own files. */

export const getTokenFilePath = () => path.join(userDataPath(), TOKEN_FILE);
const portFilePath = () => path.join(userDataPath(), PORT_FILE);

/** Made once, and kept. */
export function ensureToken(): string {
  const stored = settingsStorage.get('httpServer', 'token');
  if (stored) return stored;
  const token = randomBytes(32).toString('hex');
  settingsStorage.set('httpServer', 'token', token);
  return token;
}

/** Takes as long for a token that is nearly right as for any other. */
export function isValidToken(provided: string): boolean {
  const stored = settingsStorage.get('httpServer', 'token');
  if (!stored) return false;
  // `timingSafeEqual` throws on buffers of different lengths, so the lengths are compared first.
  // The later comparison of the stored token with itself only spends the time; its result is not
  // used.
  const [own, other] = [Buffer.from(stored), Buffer.from(provided)];
  if (own.length === other.length) return timingSafeEqual(own, other);
  timingSafeEqual(own, own);
  return false;
}

export function writeTokenFile(token: string): void {
  replaceFile(getTokenFilePath(), token);
}

export function writePortFile(port: number): void {
  const place: ApiPlace = { port, process: process.pid };
  replaceFile(portFilePath(), JSON.stringify(place));
}

export function removePortFile(): void {
  // With `force`, a file that is already gone is no error.
  rmSync(portFilePath(), { force: true });
}
