/*
 * Lets the model run installed command-line programs as the user. Each call goes through the same
 * check, once to decide whether the user has to approve it and once more right before it runs: the
 * program is located, its command examined and, for a built-in one, its sign-in tested. What was
 * learned about a program is kept for the turn, so the second check is cheap. The program then
 * starts in a folder shared by all turns, and its output is cleaned and shortened for the model.
 * Failures are thrown as text that tells the model what to do next.
 */
import { mkdir } from 'node:fs/promises';
import { stripVTControlCharacters } from 'node:util';
import type { ToolSet } from 'ai';
import { makeTemporaryFolder } from '#main/foundation/files/temporary-folder.ts';
import { getLoginShellProgramEnv } from '#main/foundation/process/login-shell.ts';
import { type ProgramResult, ProgramStoppedError, runToExit } from '#main/foundation/process/run-program.ts';
import { BUILT_IN_CLIS, type BuiltInProgram, findCliTool } from '#shared/chat/tools/built-in-programs.ts';
import {
  formatCliCommand,
  RUN_CLI_TOOL_NAME,
  type RunCliInput,
  runCliInputSchema,
} from '#shared/chat/tools/program-call.ts';
import { MAX_OUTPUT_BYTES, MAX_RESPONSE_CHARS, RUN_TIMEOUT_MS } from '../constants.ts';
import { toolInput } from '../tools/tool-input.ts';
import { allowProgram } from './allowed-programs.ts';
import { locateProgram } from './find-program.ts';

/** For one turn: what was found out about a program holds until it ends, and everything that runs ends with `signal`. */
export function createCliTools(signal: AbortSignal): ToolSet {
  // Failures are remembered as well: a program that is installed during a turn is found in the
  // next one.
  const located = remember(locateProgram);
  const signedIn = remember(async (program) => {
    const entry = findCliTool(program);
    if (entry) await requireSignIn(entry, await located(program), signal);
  });
  /** Answers where the program is; fails in words for the model when the call can't run. */
  const check = async ({ program, args }: RunCliInput): Promise<string> => {
    // Comes first, so a program that is missing or must not run is reported as such, whatever its
    // arguments are.
    const file = await located(program);
    const [command] = args;
    if (command === undefined) throw new Error('args is empty: put the command there, then its flags.');
    const entry = findCliTool(program);
    if (entry) {
      // Before the sign-in: a blocked command such as `gh auth token` is refused for what it is,
      // even when the user is signed out, and without starting the program.
      requireCommand(entry, command);
      await signedIn(program);
    }
    return file;
  };

  return {
    [RUN_CLI_TOOL_NAME]: {
      description: [
        'Run a command-line tool installed on this computer, signed in as the user in that tool.',
        `Built in: ${BUILT_IN_CLIS}. A built-in command that only reads runs at once; any other first shows the user a card with the exact command to approve.`,
        'Another installed CLI only when the user names it or clearly asks for it: the user allows it once in a card, and every command of it asks first.',
        'When the user asks for a CLI (e.g. "gh로"), use this tool, not a connected tool.',
      ].join(' '),
      inputSchema: toolInput(runCliInputSchema),
      async needsApproval(input: RunCliInput) {
        // The reason for a failure is dropped here; `execute` checks again and reports it.
        const canRun = await check(input).then(
          () => true,
          () => false,
        );
        // Nobody is asked about a call that is going to fail.
        return canRun && findCliTool(input.program)?.onlyReads(input.args) !== true;
      },
      async execute(input: RunCliInput) {
        const { program, args } = input;
        const file = await check(input);
        // Saved before the run, so the program stays on the list even if it fails or is stopped.
        if (!findCliTool(program)) allowProgram(program);
        const result = await run(file, args, signal).catch((error) => {
          // Just a stop for time or output is put into new words; other errors, such as an abort,
          // pass as they are.
          throw error instanceof ProgramStoppedError ? new Error(stoppedText(input, error)) : error;
        });
        const output = printed(result);
        // The output goes into the error, since it usually says what was wrong.
        if (result.exitCode !== 0) {
          throw new Error(`${program} exited with code ${result.exitCode}: ${output}`);
        }
        return { output };
      },
    },
  };
}

/**
 * Keeps the promise and not its result, so calls that come at the same time share one search.
 */
function remember<Answer>(find: (program: string) => Promise<Answer>): typeof find {
  const answers = new Map<string, Promise<Answer>>();
  return (program) => {
    const known = answers.get(program) ?? find(program);
    answers.set(program, known);
    return known;
  };
}

/**
 * Belongs to the module and not to a turn, which lets a later turn find the files of an earlier
 * one.
 */
let folder: Promise<string> | undefined;

/**
 * Where programs start: many read settings from there and from the folders above, so nobody else may write there. The same
 * for all of them, since one may need the files of another.
 */
async function workingFolder(): Promise<string> {
  // Calls at the same time share one folder. A failure is forgotten, so that the next call tries
  // again instead of failing for good.
  folder ??= makeTemporaryFolder('programs').catch((error) => {
    folder = undefined;
    throw error;
  });
  const made = await folder;
  // A program may have removed it.
  await mkdir(made, { recursive: true, mode: 0o700 });
  return made;
}

/**
 * Also used to test the sign-in, so that test sees the same environment, folder and limits as the
 * command that follows.
 */
const run = async (file: string, args: readonly string[], signal: AbortSignal): Promise<ProgramResult> =>
  runToExit(file, args, {
    env: await getLoginShellProgramEnv(),
    cwd: await workingFolder(),
    timeoutMs: RUN_TIMEOUT_MS,
    maxOutputBytes: MAX_OUTPUT_BYTES,
    signal,
  });

/** What the model reads: complaints, too, since some programs say there what they have done. */
function printed({ stdout, stderr }: ProgramResult): string {
  // Output comes before complaints, whichever was printed first, and an empty one leaves no blank
  // line.
  const text = [stdout, stderr]
    .map((one) => stripVTControlCharacters(one).trim())
    .filter(Boolean)
    .join('\n');
  if (text.length <= MAX_RESPONSE_CHARS) return text;
  // The cut can split a character that takes two units, such as an emoji; `toWellFormed` replaces
  // the half that is left, so the text stays valid.
  return `${text.slice(0, MAX_RESPONSE_CHARS).toWellFormed()}\n[… cut after ${MAX_RESPONSE_CHARS} of ${text.length} characters]`;
}

/**
 * Says that the command may have worked all the same, because it was stopped midway and a second
 * run could do its work twice.
 */
function stoppedText(input: RunCliInput, { reason }: ProgramStoppedError): string {
  const what =
    reason === 'timeout'
      ? `did not finish within ${RUN_TIMEOUT_MS / 1000} seconds`
      : `printed more than ${MAX_OUTPUT_BYTES / 1_000_000} MB`;
  const advice = reason === 'output' ? ' Ask for less at once.' : '';
  return `\`${formatCliCommand(input)}\` ${what} and was stopped. It may still have taken effect: check before running it again, and tell the user.${advice}`;
}

/**
 * Looks at the first argument alone. That is why a flag isn't accepted there: with `gh --version`
 * or a flag before the real command, the list of blocked ones would be compared with the wrong
 * word.
 */
function requireCommand({ program, blocked, login }: BuiltInProgram, command: string): void {
  if (command.startsWith('-')) throw new Error('Put the command first in args, then its flags.');
  if (blocked.includes(command)) {
    throw new Error(
      `\`${program} ${command}\` can't run from chat. To sign in, the user runs \`${login}\` in their own terminal.`,
    );
  }
}

async function requireSignIn(
  { program, name, signInCheck, login }: BuiltInProgram,
  file: string,
  signal: AbortSignal,
): Promise<void> {
  // Null means signed in. A check that fails without printing anything gives an empty text, so the
  // test below has to be for null and not for emptiness. One that can't start or is stopped counts
  // as a failure too, with its message as the reason.
  const says = await run(file, signInCheck, signal).then(
    (result) => (result.exitCode === 0 ? null : printed(result)),
    (error: Error) => error.message,
  );
  if (says === null) return;
  throw new Error(
    [
      `The ${name} CLI is not signed in or can't be used now; \`${[program, ...signInCheck].join(' ')}\` says: ${says}`,
      `If ${name} is connected in Orvo, do the request with that connected tool instead (search deferred tools when none is visible).`,
      `Otherwise tell the user to run \`${login}\` in their own terminal and ask again.`,
    ].join('\n'),
  );
}
