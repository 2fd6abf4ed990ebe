import type { McpAuthConfig, McpServerInput } from '#bridge/contract/mcp.ts';
import type { McpServerView } from '#shared/mcp/servers.ts';

/** What stands in the form of a server. Fields of the other kind are kept while the user looks at it. */
export interface ServerDraft {
  kind: 'program' | 'remote';
  name: string;
  command: string;
  /** One a line. */
  argsText: string;
  env: DraftRow[];
  cwd: string;
  url: string;
  authMode: 'none' | 'headers' | 'oauth';
  scope: string;
  callbackMode: 'deepLink' | 'loopback';
  headers: DraftRow[];
}

export interface DraftRow {
  /** For React alone. */
  readonly key: string;
  /** Of a header that is stored: its value is never shown, and stays when the field is left empty. */
  readonly id?: string;
  name: string;
  value: string;
}

export const newRow = (name = '', value = '', id?: string): DraftRow => ({
  key: crypto.randomUUID(),
  name,
  value,
  ...(id !== undefined && { id }),
});

const EMPTY: ServerDraft = {
  kind: 'program',
  name: '',
  command: '',
  argsText: '',
  env: [],
  cwd: '',
  url: '',
  authMode: 'none',
  scope: '',
  callbackMode: 'deepLink',
  headers: [],
};

export function toDraft(server: McpServerView | undefined): ServerDraft {
  if (!server) return EMPTY;
  const { name, stdio, url = '', auth, headers = [] } = server;
  if (stdio) {
    const env = Object.entries(stdio.env).map(([variable, value]) => newRow(variable, value));
    const { command, args, cwd = '' } = stdio;
    return { ...EMPTY, name, command, argsText: args.join('\n'), env, cwd };
  }
  return {
    ...EMPTY,
    kind: 'remote',
    name,
    url,
    authMode: (auth?.mode ?? 'none') as ServerDraft['authMode'],
    scope: auth?.scope ?? '',
    callbackMode: auth?.callbackMode ?? 'deepLink',
    headers: headers.map((header) => newRow(header.name, '', header.id)),
  };
}

export function toServerInput(draft: ServerDraft): McpServerInput {
  const name = draft.name.trim();
  const common = name ? { name } : {};
  if (draft.kind === 'program') {
    const { command, args, env } = commandOf(draft);
    const cwd = draft.cwd.trim();
    return { ...common, transport: 'stdio', stdio: { command, args, env, ...(cwd && { cwd }) } };
  }
  const headers = draft.authMode === 'headers' ? draft.headers.filter((row) => row.name.trim() !== '') : [];
  return {
    ...common,
    url: draft.url.trim(),
    auth: authOf(draft),
    headers: headers.map(({ id, name: header, value }) => ({
      ...(id !== undefined && { id }),
      name: header.trim(),
      ...((value !== '' || id === undefined) && { value }),
    })),
  };
}

function authOf({ authMode, callbackMode, scope }: ServerDraft): McpAuthConfig {
  if (authMode !== 'oauth') return { mode: authMode };
  return { mode: authMode, callbackMode, ...(scope.trim() && { scope: scope.trim() }) };
}

/** Whoever types a whole command into the first field means just that. */
function commandOf({ command, argsText, env }: ServerDraft) {
  const args = argsText
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  const variables = Object.fromEntries(
    env.filter(({ name }) => name.trim() !== '').map(({ name, value }) => [name.trim(), value]),
  );
  const typed = args.length === 0 ? readCommandLine(command) : undefined;
  if (!typed) return { command: command.trim(), args, env: variables };
  return { ...typed, env: { ...variables, ...typed.env } };
}

export interface CommandLine {
  command: string;
  args: string[];
  env: Record<string, string>;
}

/** Reads "API_KEY=… npx -y server 'My notes'". Nothing for a single word, and for a path with spaces in it. */
export function readCommandLine(text: string): CommandLine | undefined {
  const words = splitWords(text.trim().replace(/^\$\s+/, ''));
  const first = words.findIndex((word) => !/^[A-Za-z_]\w*=/.test(word));
  const [command, ...args] = first < 0 ? [] : words.slice(first);
  if (command === undefined || words.length < 2 || /[\\/]/.test(command)) return undefined;
  const env = words.slice(0, first).map((word) => {
    const place = word.indexOf('=');
    return [word.slice(0, place), word.slice(place + 1)];
  });
  return { command, args, env: Object.fromEntries(env) };
}

/** As a shell does, as far as commands in descriptions go. */
function splitWords(text: string): string[] {
  const words = text.replace(/\\\r?\n/g, ' ').match(/(?:[^\s"'\\]|\\.|"(?:[^"\\]|\\.)*"|'[^']*')+/g) ?? [];
  return words.map((word) =>
    word.replace(/"((?:[^"\\]|\\.)*)"|'([^']*)'|\\(.)/g, (_, double, single, escaped) =>
      double !== undefined ? double.replace(/\\(["\\$`])/g, '$1') : (single ?? escaped),
    ),
  );
}
