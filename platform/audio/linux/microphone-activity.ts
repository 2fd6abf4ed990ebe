import { EventEmitter } from 'node:events';
import { type MicrophoneActivityMonitor, type MicrophoneUser, NoSoundServerError } from '../audio.ts';
import { onSoundChange } from './changes.ts';
import { CLIENT_NAME, OWN_WINDOW } from './constants.ts';
import { isMonitor, listSoundObjects, type SoundObject } from './pactl.ts';

export class LinuxMicrophoneActivityMonitor
  extends EventEmitter<{ change: [isActive: boolean, users: MicrophoneUser[]]; error: [Error] }>
  implements MicrophoneActivityMonitor
{
  #stopWatching: (() => void) | undefined;
  #told = '[]';
  /** One look after the other: an older answer that came late would tell what is no longer so. */
  #looks: Promise<void> = Promise.resolve();

  isRunning(): boolean {
    return this.#stopWatching !== undefined;
  }

  start(): void {
    if (this.isRunning()) return;
    this.#stopWatching = onSoundChange(() => this.#look());
    this.#look();
  }

  stop(): void {
    this.#stopWatching?.();
    this.#stopWatching = undefined;
    this.#told = '[]';
  }

  #look(): void {
    this.#looks = this.#looks.then(async () => {
      if (!this.isRunning()) return;
      const users = await listMicrophoneUsers().catch((error: unknown) => {
        // Nobody records while the sound server is away; its return is a change of its own.
        return error instanceof NoSoundServerError ? [] : undefined;
      });
      // A server that is too busy to answer says nothing of who records.
      if (users) this.#tell(users);
      else this.#look();
    });
  }

  #tell(users: MicrophoneUser[]): void {
    const text = JSON.stringify(users);
    if (!this.isRunning() || text === this.#told) return;
    this.#told = text;
    this.emit('change', users.length > 0, users);
  }
}

async function listMicrophoneUsers(): Promise<MicrophoneUser[]> {
  const [recordings, sources] = await Promise.all([
    listSoundObjects('source-outputs'),
    listSoundObjects('sources'),
  ]);
  const microphones = new Set(sources.filter((source) => !isMonitor(source)).map(({ index }) => index));
  return recordings
    .filter(({ fields }) => fields.Corked !== 'yes' && microphones.has(fields.Source ?? ''))
    .filter(({ properties }) => !isOwn(properties))
    .flatMap((recording) => describeProgram(recording) ?? []);
}

const isOwn = (properties: SoundObject['properties']) =>
  properties['application.name'] === CLIENT_NAME || properties[OWN_WINDOW.name] === OWN_WINDOW.value;

function describeProgram({ properties }: SoundObject): MicrophoneUser | undefined {
  // Parts of the sound server itself, such as a noise filter, belong to no program.
  const program = properties['application.process.binary'] ?? properties['application.name'];
  if (!program) return undefined;
  const bundleId = properties['pipewire.access.portal.app_id'] ?? properties['application.id'];
  // "firefox-bin" and "google-chrome-stable" are how packages name the binaries of one program.
  return { name: program.replace(/-(bin|esr|stable)$/, ''), ...(bundleId && { bundleId }) };
}
