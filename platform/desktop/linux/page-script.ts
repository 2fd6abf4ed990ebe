import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { getCompileCacheDir, stripTypeScriptTypes } from 'node:module';
import path from 'node:path';

/** The source of a script of `../page/`, as a page can run it. They are written and checked with the page's types. */
export function pageScript(name: string): string {
  const source = readFileSync(new URL(`../page/${name}.ts`, import.meta.url), 'utf8');
  // Node keeps what it makes of the program's own modules, but not of this; and its compiler takes longer to load
  // than everything else at a start.
  const cache = getCompileCacheDir();
  if (!cache) return stripTypeScriptTypes(source);
  const file = path.join(cache, `${name}-${createHash('sha1').update(source).digest('hex')}.js`);
  try {
    return readFileSync(file, 'utf8');
  } catch {
    const script = stripTypeScriptTypes(source);
    mkdirSync(cache, { recursive: true });
    writeFileSync(`${file}.${process.pid}`, script);
    renameSync(`${file}.${process.pid}`, file);
    return script;
  }
}
