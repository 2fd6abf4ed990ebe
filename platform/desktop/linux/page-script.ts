import { readFileSync } from 'node:fs';
import { stripTypeScriptTypes } from 'node:module';

/** The source of a script of `../page/`, as a page can run it. They are written and checked with the page's types. */
export function pageScript(name: string): string {
  const file = new URL(`../page/${name}.ts`, import.meta.url);
  return stripTypeScriptTypes(readFileSync(file, 'utf8'));
}
