import { realpathSync } from 'node:fs';
import path from 'node:path';
import { getLoginShellProgramEnv } from '#main/foundation/process/login-shell.ts';
import { runProgram } from '#main/foundation/process/run-program.ts';
import { getOrvoCodexHome } from '#main/models/codex/home.ts';
import { resolveCodexBinary } from '#main/models/codex/installation.ts';
import { READING_LIMITS_TIMEOUT_MS } from '../constants.ts';
import { ORVO_WIKI_SKILL_NAME } from './skill.ts';

/**
 * The agent's shell could read every file of the user, and a note may ask it to. With these limits there is nothing for it
 * but the wiki, its skill and the system's own programs.
 */
export interface ReadingLimits {
  /** The name of the profile in `config`. */
  readonly permissions: string;
  readonly config: { readonly permissions: Readonly<Record<string, object>> };
}

const PROFILE = 'orvo-wiki';

let known: ReadingLimits | undefined;

/** Undefined where Codex is too old for them, or would find no shell any more: that is tried before it is relied on. */
export async function findReadingLimits(wikiRoot: string): Promise<ReadingLimits | undefined> {
  known ??= await tryLimits(wikiRoot).catch((error) => {
    console.warn('[Wiki] Codex can read more than the wiki:', (error as Error).message);
    return undefined;
  });
  return known;
}

async function tryLimits(wikiRoot: string): Promise<ReadingLimits | undefined> {
  const command = await resolveCodexBinary();
  if (!command) return undefined;
  const home = getOrvoCodexHome();
  const skills = path.join(home, 'skills');
  const readable = [':minimal', ':workspace_roots', skills, folderOfProgram(command.executable)];
  const filesystem = Object.fromEntries(readable.map((place) => [place, 'read']));
  const profile = `{ filesystem = { ${readable.map((place) => `${JSON.stringify(place)} = "read"`).join(', ')} }, network = { enabled = false } }`;
  const skill = path.join(skills, ORVO_WIKI_SKILL_NAME, 'SKILL.md');
  const output = await runProgram(
    command.executable,
    [
      ...[...command.prefixArgs, 'sandbox', '-c', `permissions.${PROFILE}=${profile}`, '-P', PROFILE],
      ...['-C', wikiRoot, 'sh', '-c', 'cat "$1" && ! cat "$2"', 'sh', skill, path.join(home, 'auth.json')],
    ],
    {
      env: { ...(await getLoginShellProgramEnv()), CODEX_HOME: home },
      timeoutMs: READING_LIMITS_TIMEOUT_MS,
    },
  );
  if (!output.includes(`name: ${ORVO_WIKI_SKILL_NAME}`)) return undefined;
  return {
    permissions: PROFILE,
    config: { permissions: { [PROFILE]: { filesystem, network: { enabled: false } } } },
  };
}

/** The shell is started by Codex's own program, whose parts lie in several packages of one scope. */
function folderOfProgram(executable: string): string {
  const program = realpathSync(executable);
  const scope = `${path.sep}@openai`;
  const end = program.indexOf(scope + path.sep);
  return end < 0 ? path.dirname(program) : program.slice(0, end + scope.length);
}
