/*
 * Runs the sync of AI app connections against real files in a temporary home folder and compares
 * the whole tree before and after. Each test gets a fresh `home`; `write` prepares what a user
 * might have there, `sync` runs one pass with the given choices, and `all` takes the snapshot. The
 * first three tests call `syncAgentConnections` directly, so they need no settings. The last goes
 * through `AgentConnections` with a test program that has its own home and a registered settings
 * namespace.
 */
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram } from '#main/foundation/test-program.ts';
import type { AgentChoice } from '#shared/agent-apps.ts';
import { AgentConnections } from './agent-connections.ts';
import { agentAppFolders } from './apps.ts';
import type { OrvoCommand } from './command.ts';
import { writeLastUse } from './last-use.ts';
import { syncAgentConnections } from './sync-connections.ts';

/**
 * The space in `cliPath` is on purpose: it makes the shell form need quotes, while the Cursor rule
 * and the Codex pattern take the path without shell quoting.
 */
const command: OrvoCommand = {
  cliPath: '/opt/My Orvo/cli/orvo',
  executable: '/opt/node',
  scriptPath: '/opt/My Orvo/cli/orvo.js',
  userData: '/home/ann/.config/orvo',
};

/**
 * Replaced before each test, so `file`, `json`, `write` and `all` must be called inside a test,
 * never while the module loads.
 */
let home: string;
const file = (name: string) => path.join(home, name);
const json = (name: string) => JSON.parse(readFileSync(file(name), 'utf8'));

/**
 * Objects are written with two spaces of indent and a newline at the end. The first test compares
 * whole texts, so a sync that formatted them otherwise would fail it.
 */
function write(name: string, content: object | string): void {
  mkdirSync(path.dirname(file(name)), { recursive: true });
  writeFileSync(file(name), typeof content === 'string' ? content : `${JSON.stringify(content, null, 2)}\n`);
}

/**
 * Without choices the command is null and the set is empty, which is the pass that takes away what
 * Orvo wrote.
 */
async function sync(...choices: AgentChoice[]) {
  const failures: Record<string, string> = {};
  const folders = agentAppFolders({ paths: { home, appData: file('.config') } } as never, {});
  const allowed = new Set(choices);
  const connected = await syncAgentConnections(
    folders,
    choices.length > 0 ? command : null,
    allowed,
    (app, failure) => {
      failures[app] = failure;
    },
  );
  return { connected, failures };
}

/** Every file, with what is in it. */
const all = () =>
  Object.fromEntries(
    readdirSync(home, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => path.join(entry.parentPath, entry.name))
      .map((name) => [name, readFileSync(name, 'utf8')]),
  );

// The console is silenced because the sync logs the errors it catches instead of throwing them.
beforeEach(() => {
  home = mkdtempSync(path.join(tmpdir(), 'orvo-agents-'));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(home, { recursive: true });
});

test('programs that are allowed know of Orvo, and afterwards all is as it was', async () => {
  write('.claude/settings.json', { model: 'opus', permissions: { allow: ['Bash(ls:*)', 'Read'], deny: [] } });
  write('.codex/config.toml', 'model = "gpt-5"\n');
  write('.cursor/cli-config.json', { permissions: { allow: ['Shell(ls)'] } });
  write('.gemini/antigravity/state', '');
  write('.config/Claude/claude_desktop_config.json', { mcpServers: { files: { command: 'files' } } });
  const before = all();

  // Four choices connect five apps: `claude` stands for both Claude Code and Claude Desktop.
  expect(await sync('claude', 'codex', 'cursor', 'antigravity')).toEqual({
    connected: ['claude-code', 'codex', 'cursor', 'antigravity', 'claude-desktop'],
    failures: {},
  });
  const rule = 'Bash("/opt/My Orvo/cli/orvo":*)';
  expect(json('.claude/settings.json').permissions.allow).toEqual([
    'Bash(ls:*)',
    'Read',
    rule,
    'Skill(orvo)',
  ]);
  expect(json('.cursor/cli-config.json').permissions.allow).toEqual([
    'Shell(ls)',
    'Shell(/opt/My Orvo/cli/orvo)',
  ]);
  expect(readFileSync(file('.codex/rules/orvo.rules'), 'utf8')).toContain(
    'prefix_rule(pattern = ["/opt/My Orvo/cli/orvo"], decision = "allow")',
  );
  expect(json('.config/Claude/claude_desktop_config.json').mcpServers).toEqual({
    files: { command: 'files' },
    orvo: { command: '/opt/node', args: [command.scriptPath, 'mcp', '--user-data', command.userData] },
  });
  const connected = all();
  // Three files serve four programs: one for Claude Code, one for Antigravity, and the one under
  // `.agents` that Codex and Cursor share.
  expect(Object.keys(connected).filter((name) => name.endsWith('skills/orvo/SKILL.md'))).toHaveLength(3);
  // A second pass with the same choices must change nothing, or rules would pile up with each
  // sync.
  await sync('claude', 'codex', 'cursor', 'antigravity');
  expect(all()).toEqual(connected);

  await sync();
  expect(all()).toEqual(before);
  // `all` lists files only, so a skill folder left behind empty would go unnoticed without this
  // line.
  expect(existsSync(file('.agents/skills/orvo'))).toBe(false);
});

test('what isn’t Orvo’s is left alone, and said', async () => {
  // The comment makes this invalid JSON, so the settings can't be parsed and must stay exactly as
  // they are.
  write('.claude/settings.json', '{ // mine\n}');
  write('.codex/rules/orvo.rules', 'mine');
  write('.config/Claude/claude_desktop_config.json', { mcpServers: { orvo: { command: 'mine' } } });
  write('.gemini/config/skills/orvo/SKILL.md', 'mine');
  mkdirSync(file('.gemini/antigravity'));
  // The rules file is kept apart because the test deletes it later; the last comparison then needs
  // the snapshot without it.
  const { [file('.codex/rules/orvo.rules')]: rules, ...before } = all();
  expect(await sync('claude', 'codex', 'antigravity')).toEqual({
    connected: [],
    failures: {
      'claude-code': 'unreadable_settings',
      codex: 'not_orvos_file',
      antigravity: 'not_orvos_file',
      'claude-desktop': 'not_orvos_file',
    },
  });
  // `toMatchObject` lets other files exist: Claude Code's skill and the shared one were written
  // although the rest failed.
  expect(all()).toMatchObject({ ...before, [file('.codex/rules/orvo.rules')]: rules });
  write('.agents/skills/orvo/SKILL.md', 'mine');
  // While the foreign rules file is there, Codex answers `not_orvos_file` before the shared skill
  // is looked at.
  rmSync(file('.codex/rules/orvo.rules'));
  expect((await sync('codex')).failures).toEqual({ codex: 'shared_skill' });
  await sync();
  expect(all()).toEqual({ ...before, [file('.agents/skills/orvo/SKILL.md')]: 'mine' });
});

test('settings that hold keys are never open to others, and a link to them stays one', async () => {
  write('dotfiles/claude.json', { key: 'secret' });
  chmodSync(file('dotfiles/claude.json'), 0o600);
  mkdirSync(file('.claude'));
  symlinkSync(file('dotfiles/claude.json'), file('.claude/settings.json'));
  // Left by a crash, and open to all.
  write('dotfiles/claude.json.orvo-tmp', '');
  // Claude Desktop has no folder in this home, so the same choice connects one app only.
  expect((await sync('claude')).connected).toEqual(['claude-code']);
  // Renaming a new file over the link's own path would have turned it into a plain file, cut off
  // from the dotfiles.
  expect(lstatSync(file('.claude/settings.json')).isSymbolicLink()).toBe(true);
  // The mask drops the bits for the file type. Writing into the leftover temporary file would have
  // kept that file's wider mode.
  expect(statSync(file('dotfiles/claude.json')).mode & 0o777).toBe(0o600);
  expect(json('dotfiles/claude.json')).toMatchObject({
    key: 'secret',
    permissions: { allow: [{}, {}].map(() => expect.any(String)) },
  });
  expect(existsSync(file('dotfiles/claude.json.orvo-tmp'))).toBe(false);
});

test('the user’s last word counts, however quickly it follows the one before', async () => {
  const { program, remove } = createTestProgram();
  settingsStorage.registerNamespace({
    name: 'settings',
    defaults: { agentConnectionsAllowed: [], agentConnectionsLastUsed: {} },
  } as never);
  const { home: ownHome } = program.paths;
  mkdirSync(path.join(ownHome, '.codex'));
  const connections = new AgentConnections(program);
  await expect(connections.setAllowed('word', true)).rejects.toThrow('setAllowed takes an AI app');
  // Both calls start before either has finished, and the answer of the second must already show
  // the refusal.
  const [, last] = await Promise.all([
    connections.setAllowed('codex', true),
    connections.setAllowed('codex', false),
  ]);
  expect(last.apps[1]).toEqual({ choice: 'codex', installed: true, allowed: false, connected: false });
  expect(existsSync(path.join(ownHome, '.codex/rules/orvo.rules'))).toBe(false);

  await connections.setAllowed('codex', true);
  await connections.setAllowed('claude', true);
  writeLastUse('codex');
  const { apps } = await connections.setAllowed('codex', true);
  // Codex was allowed first and then once more, yet the list holds it once, and after `claude`.
  expect(settingsStorage.get('settings', 'agentConnectionsAllowed')).toEqual(['claude', 'codex']);
  // Claude is allowed but has no folder in this home, so it isn't connected; only `.codex` was
  // made.
  expect(apps.map(({ connected }) => connected)).toEqual([false, true, false, false]);
  expect(apps[1]?.lastUsed?.at).toBeGreaterThan(Date.now() - 60_000);
  remove();
});
