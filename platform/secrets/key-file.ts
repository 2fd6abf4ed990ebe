import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import {
  chmodSync,
  closeSync,
  fstatSync,
  fsyncSync,
  linkSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import type { Secrets } from './secrets.ts';

const KEY_FILE = 'secrets.key';
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
const PREFIX = 'sealed:1:';

/** Seals with AES-256-GCM under a random key, kept in a file of `folder` that only the user can read. */
export function createSecrets(folder: string): Secrets {
  const file = join(folder, KEY_FILE);
  let key: Buffer | null = null;

  return {
    seal(text) {
      key ??= readKey(file) ?? createKey(folder, file);
      // The same nonce twice would give both texts away.
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv('aes-256-gcm', key, nonce);
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return PREFIX + Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64url');
    },

    open(sealed) {
      if (!sealed.startsWith(PREFIX)) return null;
      const bytes = Buffer.from(sealed.slice(PREFIX.length), 'base64url');
      if (bytes.length < NONCE_BYTES + TAG_BYTES) return null;
      try {
        key ??= readKey(file);
        if (!key) return null;
        const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, NONCE_BYTES), {
          authTagLength: TAG_BYTES,
        });
        decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
        const text = decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES));
        return Buffer.concat([text, decipher.final()]).toString('utf8');
      } catch (error) {
        console.warn('[Secrets] A sealed value could not be opened:', (error as Error).message);
        return null;
      }
    },

    isAvailable() {
      try {
        // Without a key file there is nothing to wait for: the next sealing makes one.
        key ??= readKey(file);
        return true;
      } catch (error) {
        console.warn('[Secrets] The key file can not be read:', (error as Error).message);
        return false;
      }
    },

    isSealed: (text) => text.startsWith(PREFIX),
  };
}

function readKey(file: string): Buffer | null {
  let descriptor: number;
  try {
    descriptor = openSync(file, 'r');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
  try {
    // A copied or restored folder may have lost the file's rights.
    if (fstatSync(descriptor).mode & 0o077) chmodSync(file, 0o600);
    const key = readFileSync(descriptor);
    if (key.length === KEY_BYTES) return key;
  } finally {
    closeSync(descriptor);
  }
  console.error(
    '[Secrets] The key file is damaged; what it sealed is lost. It is kept as secrets.key.damaged.',
  );
  renameSync(file, `${file}.damaged`);
  return null;
}

function createKey(folder: string, file: string): Buffer {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const draft = `${file}.${randomBytes(6).toString('hex')}`;
  try {
    const descriptor = openSync(draft, 'wx', 0o600);
    try {
      writeFileSync(descriptor, randomBytes(KEY_BYTES));
      fsyncSync(descriptor);
    } finally {
      closeSync(descriptor);
    }
    // Unlike a rename this never replaces a key that another process wrote meanwhile.
    linkSync(draft, file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  } finally {
    rmSync(draft, { force: true });
  }
  const key = readKey(file);
  if (!key) throw new Error('The key for secrets could not be kept');
  return key;
}
