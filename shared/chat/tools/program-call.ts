import * as v from 'valibot';

export const RUN_CLI_TOOL_NAME = 'runCli';

/**
 * A program of this computer that is to run: models write it, and the card on which the user agrees shows it. Only a name,
 * which is found where the user's shell finds it.
 */
export const runCliInputSchema = v.strictObject({
  program: v.pipe(
    v.string(),
    v.regex(/^[A-Za-z0-9_][\w.+-]*$/),
    v.description('Name of the program, without a path, e.g. gh.'),
  ),
  args: v.pipe(
    v.array(v.string()),
    v.description(
      'The command first, then its flags and arguments, each as one item. No shell runs them: no quotes, pipes or variables.',
    ),
  ),
  summary: v.pipe(
    v.string(),
    v.minLength(1),
    v.maxLength(200),
    v.description(
      "One plain sentence in the user's language saying exactly what this command does, shown to the user before it runs.",
    ),
  ),
});
export type RunCliInput = v.InferOutput<typeof runCliInputSchema>;

/** The user has agreed that the chat may ask for its commands. */
export interface AllowedProgram {
  program: string;
  /** ISO time. */
  allowedAt: string;
}

/** As a shell would take it: whoever reads it sees where each argument ends, and no letter stays hidden. */
export const formatCliCommand = ({ program, args }: Pick<RunCliInput, 'program' | 'args'>): string =>
  [program, ...args.map(quoted)].join(' ');

const PLAIN = /^[\p{L}\p{N}_./:=@%+,-]+$/u;
/** Line breaks, letters without a width, and those that turn the direction of the line. */
const UNSEEN = /[[\p{C}\p{Z}\p{Default_Ignorable_Code_Point}]--[ ]]/gv;

function quoted(argument: string): string {
  if (argument.search(UNSEEN) >= 0) {
    return `$'${argument.replace(/[\\']/g, '\\$&').replace(UNSEEN, escapeOf)}'`;
  }
  return PLAIN.test(argument) ? argument : `'${argument.replaceAll("'", "'\\''")}'`;
}

function escapeOf(letter: string): string {
  if (letter === '\n') return '\\n';
  if (letter === '\t') return '\\t';
  return `\\U${(letter.codePointAt(0) ?? 0).toString(16).padStart(8, '0')}`;
}
