/*
 * Sets up a device on which automations run against test services, and builds the steps and drafts
 * they run. Events sent to the window and addresses opened in the browser land in arrays, where a
 * test can read them. The object handed out sits on top of the test device and replaces its way of
 * running work and its removal. Whoever creates one calls its removal at the end, which also
 * disconnects the window.
 */
import type { Sender } from '#bridge/server/caller.ts';
import { connectPages } from '#bridge/server/events.ts';
import {
  type AccountOperationContext,
  getAccountOperationContext,
  runWithAccountOperation,
} from '#main/database/operation-context.ts';
import { offerMcp } from '#main/extensions/mcp/mcp.ts';
import { MCP_SETTINGS } from '#main/extensions/settings.ts';
import { userDataPath } from '#main/foundation/process/user-data.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { connectToModels } from '#main/models/test-models.ts';
import { openIntegrations } from '#main/sharing/integrations/integrations.ts';
import { createTestDevice, type TestDevice } from '#main/sync/service/test-device.ts';
import { createProcess } from '#platform/desktop/linux/process.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import type { AutomationProgram, AutomationStep, JsonValue } from '#shared/automations/program.ts';
import type { AutomationDraft } from '#shared/automations/runs.ts';
import { AUTOMATION_TEXTS, AUTOMATIONS_DUE, AUTOMATIONS_SETTINGS } from './settings.ts';

/** For tests of automations: Ann's notes, her Slack, models, and a window that hears all events. */
export interface AutomationsTest extends TestDevice {
  readonly events: { name: string; payload: Record<string, unknown> }[];
  readonly window: Sender;
  /** Where the browser was sent. */
  readonly opened: string[];
}

export async function createAutomationsTest(): Promise<AutomationsTest> {
  const device = await createTestDevice();
  settingsStorage.registerNamespace(AUTOMATIONS_SETTINGS);
  settingsStorage.registerNamespace(AUTOMATION_TEXTS);
  settingsStorage.registerNamespace(AUTOMATIONS_DUE);
  settingsStorage.registerNamespace(MCP_SETTINGS);
  await connectToModels(device.cloud);
  device.cloud.slack.connect('ann@example.com');
  const opened: string[] = [];
  const open = async (address: string) => void opened.push(address);
  openIntegrations({ openExternalHttps: open, onDeepLink: () => () => {} });
  const program = createProcess({ HOME: device.storageRoot });
  offerMcp({ program, secrets: createSecrets(userDataPath()), openExternal: open });
  const events: AutomationsTest['events'] = [];
  const window = {
    id: 1,
    isDestroyed: () => false,
    send: (name: string, payload: Record<string, unknown>) => void events.push({ name, payload }),
  } as unknown as Sender;
  connectPages({ all: () => [window], main: () => window });
  // Background work started inside comes back through this same function, so it gets an account
  // operation of its own, and so does what it starts in turn. The rest of the context stays as the
  // device made it.
  const run: TestDevice['run'] = (work) =>
    device.run(() => {
      const context = getAccountOperationContext() as AccountOperationContext;
      return runWithAccountOperation({ ...context, runBackground: async (later) => run(later) }, work);
    });
  // The device becomes the prototype, so what isn't replaced here is still found on it. Were these
  // members assigned to the device itself, `run` and `remove` would call themselves without end.
  return Object.assign(Object.create(device) as TestDevice, {
    events,
    window,
    opened,
    run,
    async remove() {
      connectPages(null);
      await device.remove();
    },
  });
}

/**
 * What is in `more` goes into the arguments last and wins: with { channel_id: 'C1' } the message
 * goes to C1.
 */
export const post = (id: string, message: string, more: Record<string, JsonValue> = {}): AutomationStep => ({
  kind: 'tool',
  id,
  label: id,
  service: 'slack',
  tool: 'slack_send_message',
  args: { channel_id: 'C0GENERAL', message, ...more },
});

/**
 * Here `more` is spread over the step itself, not over arguments, so it can replace even the id.
 */
export const write = (id: string, instruction: string, more: object = {}): AutomationStep => ({
  kind: 'ai',
  id,
  label: id,
  instruction,
  ...more,
});

/**
 * A `program` in `more` replaces the whole program, and `steps` are then dropped.
 */
export const draftOf = (
  steps: AutomationProgram['steps'],
  more: Partial<AutomationDraft> = {},
): AutomationDraft => ({
  name: 'Tell everybody',
  trigger: 'summary.saved',
  enabled: true,
  program: { steps },
  ...more,
});
