/** Programs that Orvo knows: how to see whether the user is signed in, and which of their commands only read. */
export interface BuiltInProgram {
  readonly program: string;
  readonly name: string;
  /** Ends with 0 only when the user is signed in and it can be used. */
  readonly signInCheck: readonly string[];
  /** What the user runs in their own terminal. */
  readonly login: string;
  /** Commands that never run from a chat. */
  readonly blocked: readonly string[];
  readonly onlyReads: (args: readonly string[]) => boolean;
}

const GH_OUTPUT = ['--jq', '-q', '--json', '--template', '-t', '--limit', '-L'];
const GH_FILTERS = [
  ...['--app', '--assignee', '-a', '--author', '-A', '--label', '-l', '--mention', '--milestone', '-m'],
  ...['--search', '-S', '--state', '-s', '--sort', '--order', '--owner', '--language', '--visibility'],
  ...['--created', '--updated', '--closed', '--archived', '--branch', '-b', '--draft', '-d', '--user', '-u'],
];
const GH_REPO = ['--repo', '-R'];
const GH_LIST = [...GH_OUTPUT, ...GH_FILTERS, ...GH_REPO];
const GH_VIEW = [...GH_OUTPUT, ...GH_REPO, '--comments', '-c'];

/**
 * The flags as well: the same command may write with another one, and some letters mean something else elsewhere. What
 * isn't listed asks the user first.
 */
const GH_READING: Readonly<Record<string, readonly string[]>> = {
  // It sends a POST as soon as it gets a field.
  api: ['--jq', '-q', '--template', '-t', '--paginate', '--slurp', '--cache', '--silent'],
  status: ['--exclude', '-e', '--org', '-o'],
  'gist list': ['--limit', '-L', '--public', '--secret'],
  'gist view': ['--filename', '-f', '--files', '--raw', '-r'],
  'issue list': GH_LIST,
  'issue status': GH_VIEW,
  'issue view': GH_VIEW,
  'label list': GH_LIST,
  'pr checks': [...GH_VIEW, '--required'],
  'pr diff': [...GH_REPO, '--name-only', '--patch'],
  'pr list': [...GH_LIST, '--base', '-B', '--head', '-H'],
  'pr status': GH_VIEW,
  'pr view': GH_VIEW,
  'release list': [...GH_LIST, '--exclude-drafts', '--exclude-pre-releases'],
  'release view': GH_VIEW,
  'repo list': [...GH_LIST, '--fork', '--source', '--no-archived', '--topic'],
  'repo view': [...GH_OUTPUT, '--branch', '-b'],
  'run list': GH_LIST,
  'run view': [...GH_VIEW, '--job', '-j', '--log', '--log-failed', '--verbose', '-v'],
  'search commits': GH_LIST,
  'search issues': GH_LIST,
  'search prs': GH_LIST,
  'search repos': GH_LIST,
  'workflow list': [...GH_LIST, '--all'],
  'workflow view': [...GH_REPO, '--ref', '-r', '--yaml', '-y'],
};

function ghOnlyReads(args: readonly string[]): boolean {
  const [command = '', subcommand = ''] = args;
  const flags = GH_READING[command] ?? GH_READING[`${command} ${subcommand}`];
  if (!flags) return false;
  return args.every((argument, index) => {
    const [flag = '', value] = argument.split('=', 2);
    if (leadsToOtherHost(argument, command)) return false;
    if (JQ.has(args[index - 1] ?? '') || (JQ.has(flag) && value !== undefined)) {
      // A filter can print variables, where other programs have their keys.
      if (/env/i.test(argument)) return false;
    }
    return !argument.startsWith('-') || flags.includes(flag);
  });
}

const JQ: ReadonlySet<string> = new Set(['--jq', '-q']);

/** Whose server it is gets what stands in the request: "host/owner/repo" names one as well as an address does. */
function leadsToOtherHost(argument: string, command: string): boolean {
  const value = argument.replace(/^-[^=]*=/, '');
  if (/^https:\/\/(gist\.)?github\.com\//.test(value)) return false;
  return /:\/\/|@[^@\n]*:/.test(value) || (command !== 'api' && /\/.*\//.test(value));
}

const BUILT_IN_PROGRAMS: readonly BuiltInProgram[] = [
  {
    program: 'gh',
    name: 'GitHub',
    signInCheck: ['auth', 'status'],
    login: 'gh auth login',
    // Aliases and extensions run whatever somebody has put into them.
    blocked: ['auth', 'alias', 'extension', 'extensions', 'ext', 'config'],
    onlyReads: ghOnlyReads,
  },
];

export const findCliTool = (program: string): BuiltInProgram | undefined =>
  BUILT_IN_PROGRAMS.find((one) => one.program === program);

/** For the model. */
export const BUILT_IN_CLIS: string = BUILT_IN_PROGRAMS.map(
  ({ program, name }) => `${program} (${name})`,
).join(', ');
