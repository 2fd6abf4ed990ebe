import { beforeEach, expect, test, vi } from 'vitest';
import type { AgentChoice } from '#shared/agent-apps.ts';
import { allowApps } from './allow-apps.ts';

/**
 * Hoisted because vitest moves `vi.mock` above the imports, and its factory needs this object.
 */
const core = vi.hoisted(() => ({
  allowed: [] as AgentChoice[],
  writable: [] as AgentChoice[],
  /** Like the core's: it writes a list that it has read before. */
  async setAllowed(choice: AgentChoice, isAllowed: boolean) {
    // Read before the pause and written after it: two overlapping calls would start from the same
    // list, and the later write would drop the other's app.
    const others = this.allowed.filter((one) => one !== choice);
    await Promise.resolve();
    this.allowed = isAllowed ? [...others, choice] : others;
    const apps = (['claude', 'codex', 'cursor'] as const).map((one) => {
      const allowed = this.allowed.includes(one);
      return { choice: one, installed: true, allowed, connected: allowed && this.writable.includes(one) };
    });
    return { apps };
  },
}));

vi.mock('#bridge/client/window.ts', () => ({ api: { agentConnections: core } }));
// Changes the object in place, as the mock holds on to it.
beforeEach(() => Object.assign(core, { allowed: [] }));

test('tells which apps can use the notes, not which ones were asked for', async () => {
  core.writable = ['codex', 'cursor'];
  expect(await allowApps(['claude', 'codex', 'cursor'])).toEqual(['codex', 'cursor']);
  expect(core.allowed).toEqual(['claude', 'codex', 'cursor']);
});

test('leaves nothing allowed when no app could be connected', async () => {
  core.writable = [];
  expect(await allowApps(['claude', 'codex'])).toEqual([]);
  expect(core.allowed).toEqual([]);
});
