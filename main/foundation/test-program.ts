/*
 * Gives a test its own home folder under the system's temporary directory and opens the shared
 * settings store inside it. The cloud must already have its addresses when `services` is passed,
 * since they are written into the settings here.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { createProcess } from '#platform/desktop/linux/process.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { locateUserData } from './process/user-data.ts';
import { SERVICES_NAMESPACE, type ServiceSettings } from './settings/services.ts';
import { settingsStorage } from './settings/store.ts';

export interface TestProgram {
  readonly program: DesktopProcess;
  readonly userData: string;
  remove(): void;
}

/** For tests of services that ask the running program for its folders and settings, without any window. */
export function createTestProgram(services: Partial<ServiceSettings> = {}): TestProgram {
  const home = mkdtempSync(path.join(tmpdir(), 'orvo-program-'));
  const program = createProcess({ HOME: home });
  const userData = path.join(home, 'data');
  program.setUserData(userData);
  locateUserData(() => userData);
  settingsStorage.open(userData, createSecrets(userData));
  settingsStorage.registerNamespace(SERVICES_NAMESPACE);
  // The spread writes a copy, so the caller's object is not handed to the store; without
  // `services` no setting of this namespace is overridden.
  settingsStorage.setAll(SERVICES_NAMESPACE.name, { ...services });
  // With `force`, a folder that is already gone is no error.
  return { program, userData, remove: () => rmSync(home, { recursive: true, force: true }) };
}
