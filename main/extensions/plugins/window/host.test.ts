/*
 * Follows one plugin window through a sign-out, a renewal and a sign-in, with a real `PluginHost`
 * on top of small fakes. The fakes record which windows were created and destroyed, and under
 * which account work was run. From these the test reads whose notes the plugin works with at each
 * step.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { setRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import { PluginHost, type PluginHostNeeds } from './host.ts';

let program: TestProgram;
beforeEach(() => {
  program = createTestProgram();
  settingsStorage.registerNamespace({ name: 'pluginWindowStates', defaults: {} });
});
afterEach(() => program.remove());

test('a plugin goes on with the notes on screen when its account signs out, and when somebody signs in', async () => {
  // The host subscribes to the recording status in its constructor, so this has to come first.
  setRecordingOrchestrator({ onStatusChanged: () => () => {} } as never);
  const windows: ('open' | 'closed')[] = [];
  let tellSelected = () => {};
  const accounts = {
    selectedUserId: 'ann' as string | null,
    onSelected(listener: () => void) {
      tellSelected = listener;
      return () => {};
    },
    run: vi.fn((_accountId: string | null, work: () => unknown) => work()),
  };
  const create = async () => {
    // `push` returns the new length, so this is the window's own index. Closed windows stay in the
    // list as a history.
    const place = windows.push('open') - 1;
    const destroy = async () => {
      windows[place] = 'closed';
    };
    return { on: () => () => {}, onDownload() {}, url: () => '', destroy };
  };
  const host = new PluginHost({
    accounts,
    desktop: { windows: { create } },
    registry: {
      runnable: async (id: string) => ({ site: id, manifest: { id, name: id }, granted: new Set() }),
    },
    server: { serveSite: () => () => {} },
    windowPlaces: { keep() {} },
    onStateChange() {},
  } as unknown as PluginHostNeeds);
  await host.open('words');

  accounts.selectedUserId = null;
  host.endWorkOf('somebody else');
  expect(windows).toEqual(['open']);
  host.endWorkOf('ann');
  // Reopening goes on in the background. The window is listed before the host has recorded it,
  // hence the second wait.
  await vi.waitFor(() => expect(windows).toEqual(['closed', 'open']));
  await vi.waitFor(() => expect(host.isOpen('words')).toBe(true));
  // Replaces the window once more, which makes the third "closed" below.
  await host.renew('words');
  expect(accounts.run).toHaveBeenLastCalledWith(null, expect.anything());

  accounts.selectedUserId = 'bob';
  tellSelected();
  await vi.waitFor(() => expect(windows).toEqual(['closed', 'closed', 'closed', 'open']));
  await vi.waitFor(() => expect(host.isOpen('words')).toBe(true));
  accounts.selectedUserId = 'ann';
  // The plugin now belongs to bob, so another selection doesn't move it.
  tellSelected();
  await host.renew('words');
  expect(accounts.run).toHaveBeenLastCalledWith('bob', expect.anything());
});
