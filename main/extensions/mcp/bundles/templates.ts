import path from 'node:path';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import type { McpBundleValue } from '#shared/mcp/servers.ts';

/** Fills in what the author of a bundle leaves open: `${__dirname}/server.js`, `--root=${user_config.folder}`. */

export interface TemplateContext {
  readonly bundleDir: string;
  /** With secrets. */
  readonly userConfig: Readonly<Record<string, McpBundleValue>>;
  readonly folders: Pick<DesktopProcess['paths'], 'home' | 'desktop' | 'documents' | 'downloads'>;
}

const TOKEN = /\$\{([^}]+)\}/g;
const SETTING = 'user_config.';
/** Settings may name each other, and so fill a page from a few letters; a command takes less. */
const MAX_LENGTH = 100_000;

export const expandMcpbTemplate = (text: string, context: TemplateContext): string =>
  expand(text, context, new Set());

/** An argument that is nothing but a setting of several values becomes as many arguments. */
export function expandMcpbArgs(args: readonly string[], context: TemplateContext): string[] {
  return args.flatMap((arg) => {
    const [whole, token = ''] = arg.match(/^\$\{([^}]+)\}$/) ?? [];
    const value = whole && resolve(token, context, new Set());
    return Array.isArray(value) ? value : expandMcpbTemplate(arg, context);
  });
}

export const expandMcpbEnv = (
  env: Readonly<Record<string, string>>,
  context: TemplateContext,
): Record<string, string> =>
  Object.fromEntries(Object.entries(env).map(([name, text]) => [name, expandMcpbTemplate(text, context)]));

/** `resolving` are the settings whose values are being filled in: one that names itself stays as it is written. */
function expand(text: string, context: TemplateContext, resolving: ReadonlySet<string>): string {
  const expanded = text.replace(TOKEN, (written, token: string) => {
    const value = resolve(token, context, resolving);
    return Array.isArray(value) ? value.join(',') : (value ?? written);
  });
  if (expanded.length > MAX_LENGTH)
    throw new Error('The settings of the MCP bundle make its command too long');
  return expanded;
}

function resolve(
  token: string,
  context: TemplateContext,
  resolving: ReadonlySet<string>,
): string | string[] | undefined {
  if (token.startsWith(SETTING)) return resolveSetting(token.slice(SETTING.length), context, resolving);
  const { bundleDir, folders } = context;
  switch (token) {
    case '__dirname':
      return bundleDir;
    case 'HOME':
      return folders.home;
    case 'DESKTOP':
      return folders.desktop;
    case 'DOCUMENTS':
      return folders.documents;
    case 'DOWNLOADS':
      return folders.downloads;
    case 'pathSeparator':
    case '/':
      return path.sep;
    default:
      return undefined;
  }
}

function resolveSetting(
  key: string,
  context: TemplateContext,
  resolving: ReadonlySet<string>,
): string | string[] {
  const value = Object.hasOwn(context.userConfig, key) ? context.userConfig[key] : undefined;
  if (value === undefined) return '';
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  if (resolving.has(key)) return value;
  const inside = new Set(resolving).add(key);
  return Array.isArray(value)
    ? value.map((item) => expand(item, context, inside))
    : expand(value, context, inside);
}
