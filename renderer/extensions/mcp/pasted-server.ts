import { isPlainObject, parsePlainObject } from '#shared/plain-object.ts';
import { newRow, readCommandLine, type ServerDraft } from './server-draft.ts';

/**
 * Descriptions of servers say how to add them to other programs: as a command for the terminal, an address, or a piece of a
 * settings file. Whatever of it is pasted fills the form. Nothing for any other text.
 */
export function readPastedServer(text: string): Partial<ServerDraft> | undefined {
  const trimmed = text.trim();
  if (/^https?:\/\/\S+$/i.test(trimmed)) return { kind: 'remote', url: trimmed };
  if (/^[{"]/.test(trimmed)) return readSettings(trimmed);
  const line = readCommandLine(trimmed);
  return line && programDraft(line.command, line.args, line.env);
}

const programDraft = (
  command: string,
  args: readonly string[],
  env: Readonly<Record<string, unknown>>,
): Partial<ServerDraft> => ({
  kind: 'program',
  command,
  argsText: args.join('\n'),
  env: Object.entries(env).map(([name, value]) => newRow(name, String(value))),
});

/** `{ "mcpServers": { "files": { "command": … } } }`, or any inner part of it. */
function readSettings(text: string): Partial<ServerDraft> | undefined {
  const settings = parsePlainObject(text) ?? parsePlainObject(`{${text.replace(/,$/, '')}}`);
  if (!settings) return undefined;
  const named = [settings.mcpServers, settings.servers, settings].find(isPlainObject) ?? {};
  if (isServer(named)) return readServer('', named);
  const found = Object.entries(named).find((entry): entry is [string, Settings] => isServer(entry[1]));
  return found && readServer(...found);
}

type Settings = Record<string, unknown>;

const isServer = (value: unknown): value is Settings =>
  isPlainObject(value) && (typeof value.command === 'string' || addressOf(value) !== undefined);

const addressOf = ({ url, serverUrl, httpUrl }: Settings) =>
  [url, serverUrl, httpUrl].find((one) => typeof one === 'string');

function readServer(name: string, settings: Settings): Partial<ServerDraft> {
  const { command, args, env, headers } = settings;
  if (typeof command === 'string') {
    const words = Array.isArray(args) ? args.map(String) : [];
    return { name, ...programDraft(command, words, isPlainObject(env) ? env : {}) };
  }
  const rows = Object.entries(isPlainObject(headers) ? headers : {}).map(([header, value]) =>
    newRow(header, String(value)),
  );
  return {
    name,
    kind: 'remote',
    url: String(addressOf(settings)),
    headers: rows,
    authMode: rows.length > 0 ? 'headers' : 'none',
  };
}
