import { type FileHandle, open } from 'node:fs/promises';
import type { SupportLogFile } from '#bridge/contract/support.ts';
import { redactLogCredentials } from '#main/foundation/logging/redaction.ts';
import { MAX_LOG_BYTES } from '../constants.ts';

export interface SupportLogSnapshot {
  readonly capturedAt: string;
  readonly files: readonly SupportLogFile[];
  /** The texts of the attached files. */
  readonly contents: ReadonlyMap<SupportLogFile['name'], string>;
}

/** Other codes tell support nothing. */
const TOLD_ERROR_CODES = new Set(['EACCES', 'EPERM', 'EIO', 'EINVAL']);

/** What a decoder puts where the first or last character of a part is cut in half. */
const BROKEN = '\uFFFD';

/** Reads the ends of the current log file and of the one before it, without credentials and the user's name. */
export async function collectSupportLogs(
  mainPath: string,
  home: string,
  limit = MAX_LOG_BYTES,
): Promise<SupportLogSnapshot> {
  const capturedAt = new Date().toISOString();
  const contents = new Map<SupportLogFile['name'], string>();
  const files: SupportLogFile[] = [];
  for (const [name, path] of [
    ['main.log', mainPath],
    ['main.old.log', mainPath.replace(/(\.[^./\\]*)?$/, '.old$1')],
  ] as const) {
    const { file, text } = await collectOne(name, path, home, limit);
    files.push(file);
    if (file.status === 'attached') contents.set(name, text);
  }
  return { capturedAt, files, contents };
}

async function collectOne(
  name: SupportLogFile['name'],
  path: string,
  home: string,
  limit: number,
): Promise<{ file: SupportLogFile; text: string }> {
  let handle: FileHandle | undefined;
  try {
    handle = await open(path, 'r');
    const status = await handle.stat();
    if (!status.isFile()) throw Object.assign(new Error('Not a file'), { code: 'EINVAL' });
    const start = Math.max(0, status.size - limit);
    const bytes = await readPart(handle, start, Math.min(status.size, limit));

    const redacted = Buffer.from(redactSupportLog(withoutBrokenStart(bytes.toString(), start), home));
    const text = endedWhole(redacted, limit);
    const collectedBytes = Buffer.byteLength(text);
    return {
      file: {
        name,
        status: collectedBytes > 0 ? 'attached' : 'empty',
        originalBytes: status.size,
        collectedBytes,
        truncated: start > 0 || bytes.length < status.size || redacted.length > limit,
      },
      text,
    };
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    const file: SupportLogFile =
      code === 'ENOENT'
        ? { name, status: 'missing', truncated: false }
        : {
            name,
            status: 'read_error',
            truncated: false,
            readErrorCode: TOLD_ERROR_CODES.has(code) ? code : 'READ_FAILED',
          };
    return { file, text: '' };
  } finally {
    await handle?.close();
  }
}

/** The file may be cut short meanwhile: then there is less than was asked for. */
async function readPart(handle: FileHandle, start: number, length: number): Promise<Buffer> {
  const bytes = Buffer.alloc(length);
  let filled = 0;
  while (filled < length) {
    const { bytesRead } = await handle.read(bytes, filled, length - filled, start + filled);
    if (bytesRead === 0) break;
    filled += bytesRead;
  }
  return bytes.subarray(0, filled);
}

function withoutBrokenStart(text: string, start: number): string {
  if (start === 0) return text;
  const lineEnd = text.indexOf('\n');
  return lineEnd < 0 ? text.replace(new RegExp(`^${BROKEN}+`), '') : text.slice(lineEnd + 1);
}

function endedWhole(bytes: Buffer, limit: number): string {
  const text = bytes.subarray(0, limit).toString();
  return bytes.length > limit && text.endsWith(BROKEN) ? text.slice(0, -1) : text;
}

/** The home directory, which names the user, becomes "~"; then credentials go as in every log. */
export function redactSupportLog(text: string, home: string): string {
  // Also as in addresses, and as in JSON.
  const spellings = new Set([home, home.replaceAll('\\', '/'), home.replaceAll('\\', '\\\\')]);
  spellings.delete('');
  let redacted = text;
  for (const spelling of spellings) {
    redacted = redacted.replace(new RegExp(`${RegExp.escape(spelling)}(?=[/\\\\\\s"'\`]|$)`, 'gi'), '~');
  }
  return redactLogCredentials(redacted);
}
