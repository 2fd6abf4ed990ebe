/*
 * Checks how a command is rewritten for Windows and which variables a started program inherits,
 * with the platform given by hand.
 */
import { expect, test } from 'vitest';
import { runnable, withBasicVariables } from './launch.ts';

test.each<[string, NodeJS.Platform, string]>([
  ['npx', 'win32', 'cmd.exe /c npx -y'],
  ['Node.EXE', 'win32', 'Node.EXE -y'],
  ['C:\\tools\\npx', 'win32', 'C:\\tools\\npx -y'],
  ['npx', 'darwin', 'npx -y'],
])('%s on %s runs as %s', (command, platform, expected) => {
  const { command: program, args } = runnable({ command, args: ['-y'] }, platform);
  expect([program, ...args].join(' ')).toBe(expected);
});

test('a program gets the basic variables, what it sets itself, and nothing else', () => {
  // SHELL is left out because its value starts with `()`, and ORVO_KEY because it isn't among the
  // basic names.
  const own = { HOME: '/home/ann', PATH: '/bin', SHELL: '() { :; }', ORVO_KEY: 'secret' };
  expect(withBasicVariables({ PATH: '/own' }, 'linux', own)).toEqual({ HOME: '/home/ann', PATH: '/own' });
});
