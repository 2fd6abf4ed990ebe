import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { NoSoundServerError } from '../audio.ts';
import { QUESTION_TIMEOUT_MS } from './constants.ts';

const run = promisify(execFile);

/** The tools answer in the user's language otherwise. */
export const toolEnvironment = () => ({ ...process.env, LC_ALL: 'C' });

/** A device, or a program's stream, as the sound server describes it. */
export interface SoundObject {
  readonly index: string;
  readonly fields: Readonly<Record<string, string | undefined>>;
  readonly properties: Readonly<Record<string, string | undefined>>;
}

async function askSoundServer(...question: string[]): Promise<string> {
  try {
    const { stdout } = await run('pactl', question, {
      env: toolEnvironment(),
      timeout: QUESTION_TIMEOUT_MS,
      maxBuffer: 16 * 1024 * 1024,
    });
    return stdout;
  } catch (error) {
    const { stderr, message, killed: hasHung } = error as Error & { stderr?: string; killed?: boolean };
    const Failure = hasHung ? Error : NoSoundServerError;
    throw new Failure(`The sound server does not answer: ${firstLine(stderr ?? '') || message}`);
  }
}

/** The tools tell one failure in several lines, the cause first. */
export function firstLine(complaint: string): string {
  return complaint.trim().split('\n', 1)[0] ?? '';
}

export async function listSoundObjects(kind: 'sources' | 'sinks' | 'source-outputs'): Promise<SoundObject[]> {
  return parseSoundObjects(await askSoundServer('list', kind));
}

/** Reads the listing for people: the one in JSON has no name for a device that isn't named in English letters. */
function parseSoundObjects(listing: string): SoundObject[] {
  return listing
    .split(/^(?=\S.* #\d+$)/m)
    .filter((block) => block.trim() !== '')
    .map((block) => ({
      index: /#(\d+)$/m.exec(block)?.[1] ?? '',
      fields: Object.fromEntries([...block.matchAll(/^\t([^\s:][^:]*): (.*)$/gm)].map(([, ...pair]) => pair)),
      properties: Object.fromEntries(
        [...block.matchAll(/^\t\t(\S+) = "(.*)"$/gm)].map(([, ...pair]) => pair),
      ),
    }));
}

export async function defaultDevices(): Promise<{ source: string | undefined; sink: string | undefined }> {
  const info = await askSoundServer('info');
  const nameOf = (kind: 'Sink' | 'Source') => {
    const name = new RegExp(`^Default ${kind}: (.*)$`, 'm').exec(info)?.[1];
    // While its session manager starts, PipeWire answers with a placeholder ("@DEFAULT_SINK@").
    return name && !name.startsWith('@') && name !== 'n/a' ? name : undefined;
  };
  return { source: nameOf('Source'), sink: nameOf('Sink') };
}

/** A monitor hears what an output plays; everything else that can be recorded is a microphone. */
export function isMonitor(source: SoundObject): boolean {
  return (source.fields['Monitor of Sink'] ?? 'n/a') !== 'n/a';
}
