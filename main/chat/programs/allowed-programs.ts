/*
 * Keeps the list of programs that the user has allowed in chat, in the settings. Changes read the
 * list, build a new one and write it back without waiting in between, so two of them can't
 * overwrite each other within this process.
 */
import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';
import type { AllowedProgram } from '#shared/chat/tools/program-call.ts';

declare module '#shared/settings.ts' {
  interface SettingsNamespaces {
    /** In the order in which the user has allowed them. */
    cliTools: { allowed: AllowedProgram[] };
  }
}

export const CLI_TOOLS: NamespaceOptions<'cliTools'> = {
  name: 'cliTools',
  isCoreOnly: true,
  defaults: { allowed: [] },
};

export const listAllowedPrograms = (): AllowedProgram[] => settingsStorage.get('cliTools', 'allowed');

export function allowProgram(program: string): void {
  const allowed = listAllowedPrograms();
  // Allowing a program again changes neither its place nor its first date.
  if (allowed.some((one) => one.program === program)) return;
  const entry = { program, allowedAt: new Date().toISOString() };
  settingsStorage.set('cliTools', 'allowed', [...allowed, entry]);
}

/** False when it wasn't allowed. */
export function forbidProgram(program: string): boolean {
  const allowed = listAllowedPrograms();
  const others = allowed.filter((one) => one.program !== program);
  // Nothing was removed, so nothing is written.
  if (others.length === allowed.length) return false;
  settingsStorage.set('cliTools', 'allowed', others);
  return true;
}
