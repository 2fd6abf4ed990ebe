/*
 * Finds the addresses of accounts with a stored session in the file that belongs to one backend.
 * Sending takes the first of them as the address to answer and lists them all in the manifest, so
 * their order matters. Whatever fails on the way gives an empty list.
 */
import { createHash } from 'node:crypto';
import { type FileHandle, open } from 'node:fs/promises';
import path from 'node:path';
import { isValidEmailAddress } from '#shared/email-address.ts';

const MAXIMUM_FILE_BYTES = 1_048_576;

interface SessionsFile {
  accounts?: Record<string, { encryptedSession?: unknown; user?: { id?: unknown; email?: unknown } } | null>;
  selectedUserId?: unknown;
}

/**
 * Who is signed in, the selected account first. Read from the file itself: the logs may be about accounts that can't
 * be started.
 */
export async function readSupportLogAccountEmails(userData: string, apiBaseUrl: string): Promise<string[]> {
  let handle: FileHandle | undefined;
  try {
    // The file name depends on this text: the address with and without its last slash must give
    // the same hash.
    const address = new URL(apiBaseUrl).toString().replace(/\/$/, '');
    const backend = createHash('sha256').update(address).digest('hex');
    handle = await open(path.join(userData, `account-sessions-${backend}.json`), 'r');
    if ((await handle.stat()).size > MAXIMUM_FILE_BYTES) return [];
    const { accounts = {}, selectedUserId }: SessionsFile = JSON.parse(await handle.readFile('utf8'));
    const emails: string[] = [];
    for (const account of Object.values(accounts)) {
      const email = account?.user?.email;
      if (!account?.encryptedSession || typeof email !== 'string') continue;
      const trimmed = email.trim();
      if (!isValidEmailAddress(trimmed)) continue;
      // With ann and then the selected cho in the file, cho is put before ann.
      if (account.user?.id === selectedUserId) emails.unshift(trimmed);
      else emails.push(trimmed);
    }
    return emails;
  } catch {
    return [];
  } finally {
    await handle?.close();
  }
}
