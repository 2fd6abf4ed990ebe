/*
 * Brings the files of each installed AI app in line with what the user allows, and keeps no state
 * of its own: what counts is on disk. The shared skill under `.agents` comes first, because the
 * steps for Codex and Cursor depend on whether it is in place. Then each app's entry in `STEPS`
 * runs with the command, or with null to take away what Orvo wrote, so telling and removing take
 * the same path. A step answers null or the reason why the app couldn't be told. Reasons and
 * thrown errors reach `onFailure` only for apps that are allowed.
 */
import { existsSync } from 'node:fs';
import path from 'node:path';
import { type AgentApp, type AgentChoice, CHOICE_OF_APP } from '#shared/agent-apps.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { type AgentFolders, agentAppList, isInstalled } from './apps.ts';
import { type OrvoCommand, OWN_MCP_SCRIPT, orvoMcpServer } from './command.ts';
import { updateJsonFile, withAllowRules, writeOwnFile } from './own-files.ts';
import {
  claudeAllowRule,
  codexRuleText,
  cursorAllowRule,
  isOwnCommandRule,
  isOwnCursorRule,
  SKILL_ALLOW_RULE,
  skillText,
} from './texts.ts';

/** `error_` with the code of the system, where none of the others fits. */
export type ConnectionFailure = 'not_orvos_file' | 'unreadable_settings' | 'shared_skill' | `error_${string}`;

type Json = Record<string, unknown>;

interface Step {
  readonly folder: string;
  /** Null takes away what Orvo has written. */
  readonly command: OrvoCommand | null;
  /** The skill that several programs read is in its place. */
  readonly isSkillShared: boolean;
}

/**
 * For `/home/ann/.agents` this gives `/home/ann/.agents/skills/orvo/SKILL.md`.
 */
const skillFile = (folder: string) => path.join(folder, 'skills', 'orvo', 'SKILL.md');
/** Programs that now share one place had skills of their own. */
const OLDER_SKILL_PLACES = ['.codex', '.cursor', '.gemini'];

/**
 * Tells the programs that the user allows how to use Orvo, and removes that from all others; answers those that know it
 * now. Never fails.
 */
export async function syncAgentConnections(
  folders: AgentFolders,
  command: OrvoCommand | null,
  allowed: ReadonlySet<AgentChoice>,
  onFailure: (app: AgentApp, failure: ConnectionFailure) => void,
): Promise<AgentApp[]> {
  // Written as soon as one choice is allowed, even if that is only `claude`, whose program gets a
  // skill of its own.
  const isSkillShared = await shareSkill(folders.home, allowed.size > 0 ? command : null);
  const connected: AgentApp[] = [];
  for (const [app, folder] of agentAppList(folders)) {
    if (!isInstalled(app, folder)) continue;
    const own = allowed.has(CHOICE_OF_APP[app]) ? command : null;
    try {
      const failure = await STEPS[app]({ folder, command: own, isSkillShared });
      // After a removal the answer is dropped: the app is neither connected nor reported, even
      // where a step says `shared_skill`.
      if (!own) continue;
      if (failure) onFailure(app, failure);
      else connected.push(app);
    } catch (error) {
      console.error(`[AgentConnections] Could not update ${app}:`, error);
      // An `EACCES` becomes `error_EACCES`, and an error without a code `error_unknown`. The loop
      // goes on with the next app.
      if (own) onFailure(app, `error_${(error as NodeJS.ErrnoException).code ?? 'unknown'}`);
    }
  }
  return connected;
}

async function shareSkill(home: string, command: OrvoCommand | null): Promise<boolean> {
  try {
    const text = command && skillText(command.cliPath);
    const isWritten = await writeOwnFile(skillFile(path.join(home, '.agents')), text);
    for (const place of OLDER_SKILL_PLACES) await writeOwnFile(skillFile(path.join(home, place)), null);
    // A removal answers false too, so the steps that need the skill also take away their rules.
    return isWritten && text !== null;
  } catch (error) {
    console.error('[AgentConnections] Could not update the shared skill:', error);
    return false;
  }
}

/** How each is told; what comes back is why it wasn't. */
const STEPS: Readonly<Record<AgentApp, (step: Step) => Promise<ConnectionFailure | null>>> = {
  async 'claude-code'({ folder, command }) {
    const isSkillOwn = await writeOwnFile(skillFile(folder), command && skillText(command.cliPath));
    const isRead = await updateJsonFile(path.join(folder, 'settings.json'), (settings) => {
      // `Skill(orvo)` holds no path that would tell whose it is. Without a rule for Orvo's command
      // beside it, it counts as the user's and stays.
      const ownsSkillRule = hasOwnCommandRule(settings);
      const isOwn = (rule: unknown) => isOwnCommandRule(rule) || (ownsSkillRule && rule === SKILL_ALLOW_RULE);
      // Where the skill file isn't Orvo's, this ends as null: Orvo's rules go, and no new ones are
      // added.
      const rules = isSkillOwn && command && [claudeAllowRule(command.cliPath), SKILL_ALLOW_RULE];
      return withAllowRules(settings, rules || null, isOwn);
    });
    if (!isSkillOwn) return 'not_orvos_file';
    return isRead ? null : 'unreadable_settings';
  },

  async codex({ folder, command, isSkillShared }) {
    // Without the shared skill Codex wouldn't know of the command, so its rule is taken away as
    // well.
    const text = isSkillShared && command ? codexRuleText(command.cliPath) : null;
    if (!(await writeOwnFile(path.join(folder, 'rules', 'orvo.rules'), text))) return 'not_orvos_file';
    return isSkillShared ? null : 'shared_skill';
  },

  async cursor({ folder, command, isSkillShared }) {
    const file = path.join(folder, 'cli-config.json');
    const rules = isSkillShared && command ? [cursorAllowRule(command.cliPath)] : null;
    const change = (settings: Json) => withAllowRules(settings, rules, isOwnCursorRule);
    // A missing config is not created. Cursor then counts as connected through the shared skill
    // alone.
    if (existsSync(file) && !(await updateJsonFile(file, change))) return 'unreadable_settings';
    return isSkillShared ? null : 'shared_skill';
  },

  async antigravity({ folder, command }) {
    const text = command && skillText(command.cliPath);
    return (await writeOwnFile(skillFile(path.join(folder, 'config')), text)) ? null : 'not_orvos_file';
  },

  async 'claude-desktop'({ folder, command }) {
    let isForeign = false;
    const isRead = await updateJsonFile(path.join(folder, 'claude_desktop_config.json'), (config) => {
      isForeign = hasForeignServer(config);
      return withOrvoMcpServer(config, command);
    });
    // Asked first, since `isForeign` says something only about a config that was read.
    if (!isRead) return 'unreadable_settings';
    return isForeign ? 'not_orvos_file' : null;
  },
};

/** Orvo adds the rule for its skill only together with the one for its command. */
function hasOwnCommandRule({ permissions }: Json): boolean {
  const allow = isPlainObject(permissions) ? permissions.allow : null;
  return Array.isArray(allow) && allow.some(isOwnCommandRule);
}

/**
 * An entry is Orvo's only if its first argument is Orvo's MCP script. `{ command: 'mine' }` has no
 * `args`, so it is foreign.
 */
function hasForeignServer({ mcpServers }: Json): boolean {
  if (!isPlainObject(mcpServers) || mcpServers.orvo === undefined) return false;
  const args = isPlainObject(mcpServers.orvo) ? mcpServers.orvo.args : null;
  return !Array.isArray(args) || typeof args[0] !== 'string' || !OWN_MCP_SCRIPT.test(args[0]);
}

export function withOrvoMcpServer(config: Json, command: OrvoCommand | null): Json {
  if (hasForeignServer(config)) return config;
  // Taking `orvo` out first puts the new entry last and leaves the other servers in their order.
  const { orvo, ...others } = isPlainObject(config.mcpServers) ? config.mcpServers : {};
  // Nothing to remove: the same object goes back, without an empty `mcpServers` added to it.
  if (!command && orvo === undefined) return config;
  return { ...config, mcpServers: { ...others, ...(command && { orvo: orvoMcpServer(command) }) } };
}
