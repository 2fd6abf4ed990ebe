/*
 * Parses the command line and carries out one of three commands: printing the guide, calling an
 * operation, or serving MCP. The first word that is no option chooses the command, and the
 * remaining ones are its arguments. Everything that fails below `run` is thrown up to it, where it
 * becomes one message on standard error and exit code 1, so standard output holds results and
 * usage only.
 */
import { readFileSync } from 'node:fs';
import { parseArgs } from 'node:util';
import { askOrvo } from './ask-orvo.ts';
import { findClient } from './client.ts';
import { createNewFile } from './new-file.ts';
import { usualUserData } from './user-data.ts';

const USAGE = `Orvo's notes for agents and scripts.

  orvo guide [domain]                        explains the data, the rules and all operations: start here
  orvo call <operation> [arguments]          --args <file>  --out <file>  --account <id>
  orvo mcp                                   the same as an MCP server

  --user-data <folder>                       of an Orvo that keeps its data in another place
`;

/**
 * `parseArgs` is strict unless told otherwise: an option that isn't listed here throws and ends as
 * a message.
 */
const OPTIONS = {
  args: { type: 'string' },
  out: { type: 'string' },
  account: { type: 'string' },
  'user-data': { type: 'string' },
  help: { type: 'boolean', short: 'h' },
} as const;

export async function run(commandLine: string[]): Promise<void> {
  try {
    const { values, positionals } = parseArgs({
      args: commandLine,
      options: OPTIONS,
      allowPositionals: true,
    });
    const [command, ...words] = positionals;
    const userData = values['user-data'] ?? usualUserData();
    if (values.help || !command) {
      process.stdout.write(USAGE);
    } else if (command === 'guide') {
      const path = words[0] ? `/api/guide/${encodeURIComponent(words[0])}` : '/api/guide';
      process.stdout.write(String(await askOrvo({ userData, path, client: findClient() })));
    } else if (command === 'call') {
      await call(userData, words, values);
    } else if (command === 'mcp') {
      // Loaded only when asked for, which spares the other commands the work.
      const { serveMcp } = await import('./mcp-server.ts');
      await serveMcp(userData);
    } else {
      throw new Error(`There is no "orvo ${command}".\n\n${USAGE}`);
    }
  } catch (error) {
    process.stderr.write(`${(error as Error).message}\n`);
    // Sets the code without calling `process.exit`, which could cut off output that is still being
    // written.
    process.exitCode = 1;
  }
}

async function call(
  userData: string,
  [channel, ...words]: string[],
  { args, out, account }: { args?: string; out?: string; account?: string },
): Promise<void> {
  if (!channel) throw new Error('Name an operation: orvo call lectureNotes:search "budget". See: orvo guide');
  // Words are sent as strings, a file's elements as the JSON values they are: `5` typed as a word
  // arrives as "5" under `words`, while `[5]` in a file arrives as the number under `args`.
  const body = args === undefined ? { channel, words } : { channel, args: readArguments(args, words) };
  // Before anything is changed, whose answer would then have no place.
  const file = out === undefined ? null : await createNewFile(out);
  let answer: unknown;
  try {
    answer = await askOrvo({ userData, path: '/api/call', body, account, client: findClient() });
  } catch (error) {
    // Otherwise an empty file would stay behind, and the same command would be refused on the next
    // try because its name is taken.
    await file?.remove();
    throw error;
  }
  const text = `${JSON.stringify(answer ?? null, null, 2)}\n`;
  if (!file) {
    process.stdout.write(text);
    return;
  }
  await file.write(text);
  process.stdout.write(`Written: ${file.path}\n`);
}

/**
 * Refuses words beside a file, since the request carries either `words` or `args`.
 */
function readArguments(file: string, words: readonly string[]): unknown[] {
  if (words.length > 0) throw new Error('Give the arguments either as words or with --args.');
  let args: unknown;
  try {
    args = JSON.parse(readFileSync(file, 'utf8'));
  } catch (error) {
    // The system's own words name the file; those of the parser would show what is in it.
    throw error instanceof SyntaxError ? new Error(`${file} holds no JSON.`) : error;
  }
  // An object such as {"x":1} is refused, as its values have no order; `[]` stands for no
  // arguments.
  if (!Array.isArray(args)) throw new Error(`${file} must hold a JSON list, with one element an argument.`);
  return args;
}
