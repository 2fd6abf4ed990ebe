import path from 'node:path';
import type { ServiceSettings } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram } from '#main/foundation/test-program.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { MCP_SETTINGS } from '../settings.ts';
import { McpService } from './service.ts';

/** For tests of servers: real ones, with a browser that only notes where it is sent. */
export interface McpTest {
  /** As after a start; called again, as after the next one. */
  start(): McpService;
  readonly userData: string;
  /** Where the browser was sent, the latest last. */
  readonly opened: string[];
  remove(): Promise<void>;
}

export function createMcpTest(services?: Partial<ServiceSettings>): McpTest {
  const { program, userData, remove } = createTestProgram(services);
  settingsStorage.registerNamespace(MCP_SETTINGS);
  const secrets = createSecrets(userData);
  const opened: string[] = [];
  const started: McpService[] = [];
  return {
    userData,
    opened,
    start() {
      const openExternal = async (url: string) => void opened.push(url);
      const service = new McpService({ program, secrets, openExternal });
      started.push(service);
      return service;
    },
    async remove() {
      await Promise.all(started.map((service) => service.close()));
      remove();
    },
  };
}

const modules = path.resolve(import.meta.dirname, '../../../node_modules/@modelcontextprotocol');

/** Real servers, as the makers of the protocol publish them. */
export const everythingServer = path.join(modules, 'server-everything/dist/index.js');
export const filesServer = path.join(modules, 'server-filesystem/dist/index.js');

/** A command as users enter it. */
export const program = (command: string, ...args: string[]) => ({
  transport: 'stdio' as const,
  stdio: { command, args },
});
