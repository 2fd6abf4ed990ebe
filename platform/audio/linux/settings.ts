/*
 * Opens a desktop's sound settings by trying known programs in order until one starts; a program
 * that can't be started counts as a failed attempt, not as an error.
 */
import { spawn } from 'node:child_process';

/** Sound settings of the common desktops; Linux has no privacy settings for microphones. */
const SETTINGS: [program: string, ...args: string[]][] = [
  ['gnome-control-center', 'sound'],
  ['systemsettings', 'kcm_pulseaudio'],
  ['pavucontrol'],
];

export async function openSoundSettings(): Promise<boolean> {
  for (const [program, ...args] of SETTINGS) if (await launch(program, args)) return true;
  return false;
}

function launch(program: string, args: string[]): Promise<boolean> {
  return new Promise((answer) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true });
    child.once('spawn', () => answer(true));
    child.once('error', () => answer(false));
    // Together with `detached`, this lets Orvo exit while the settings window stays open.
    child.unref();
  });
}
