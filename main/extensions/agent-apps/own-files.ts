import { chmod, mkdir, open, readFile, realpath, rename, rm, rmdir, stat } from 'node:fs/promises';
import path from 'node:path';
import { isPlainObject } from '#shared/plain-object.ts';
import { MARKER } from './texts.ts';

/** Writes into the settings of other programs, and changes there only what is Orvo's own. */

/** Settings of other programs may hold their keys. */
const NEW_FILE_MODE = 0o600;

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException | null)?.code === 'ENOENT';

function unlessMissing(error: unknown): null {
  if (isMissing(error)) return null;
  throw error;
}

/** Never leaves half a file. Where a link stands, it stays, and what it leads to is written. */
export async function writeText(file: string, text: string): Promise<void> {
  const target = (await realpath(file).catch(unlessMissing)) ?? file;
  const mode = (await stat(target).catch(unlessMissing))?.mode;
  await mkdir(path.dirname(target), { recursive: true });
  const copy = `${target}.orvo-tmp`;
  // What a crash has left may be open to others.
  await rm(copy, { force: true });
  try {
    await using handle = await open(copy, 'wx', (mode ?? NEW_FILE_MODE) & 0o777);
    await handle.writeFile(text);
    await handle.sync();
  } catch (error) {
    await rm(copy, { force: true });
    throw error;
  }
  // Some of its rights may have been held back from a new file.
  if (mode !== undefined) await chmod(copy, mode & 0o777);
  await rename(copy, target);
}

/** Without a text the file is removed. False: the one there isn't Orvo's, and stays as it is. */
export async function writeOwnFile(file: string, text: string | null): Promise<boolean> {
  const present = await readFile(file, 'utf8').catch(unlessMissing);
  if (present !== null && !present.includes(MARKER)) return false;
  if (text !== null) {
    if (present !== text) await writeText(file, text);
    return true;
  }
  if (present === null) return true;
  await rm(file);
  const folder = path.dirname(file);
  // Goes only when nothing else lies in it.
  if (path.basename(folder) === 'orvo') await rmdir(folder).catch(() => {});
  return true;
}

type Json = Record<string, unknown>;

/** False where the settings can't be read: then they are left alone. */
export async function updateJsonFile(file: string, change: (settings: Json) => Json): Promise<boolean> {
  const text = (await readFile(file, 'utf8').catch(unlessMissing)) ?? '{}';
  let settings: unknown;
  try {
    settings = JSON.parse(text.replace(/^\uFEFF/, ''));
  } catch {
    return false;
  }
  if (!isPlainObject(settings)) return false;
  const before = JSON.stringify(settings);
  const changed = change(settings);
  if (JSON.stringify(changed) !== before) await writeText(file, `${JSON.stringify(changed, null, 2)}\n`);
  return true;
}

/** Orvo's rules come last; those of others keep their order. */
export function withAllowRules(
  settings: Json,
  rules: readonly string[] | null,
  isOwn: (rule: unknown) => boolean,
): Json {
  const permissions = isPlainObject(settings.permissions) ? settings.permissions : {};
  const allow: unknown[] = Array.isArray(permissions.allow) ? permissions.allow : [];
  const kept = allow.filter((rule) => !isOwn(rule));
  if (!rules?.length && kept.length === allow.length) return settings;
  return { ...settings, permissions: { ...permissions, allow: [...kept, ...(rules ?? [])] } };
}
