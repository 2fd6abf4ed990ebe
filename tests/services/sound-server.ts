import { type ChildProcess, execFile } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { endProcess, firstLine, startBus, startServer } from '../desktop-session.ts';

const run = promisify(execFile);
const START_TIMEOUT_MS = 20_000;

export interface VirtualMicrophone {
  readonly id: string;
  readonly name: string;
  /** Speaks a sound file into it; the answer comes when it has been said, or when `signal` cut it short. */
  play(file: string, signal?: AbortSignal): Promise<void>;
  unplug(): Promise<void>;
  plugIn(): Promise<void>;
}

export interface VirtualOutput {
  readonly id: string;
  /** What some program plays there. */
  play(file: string, signal?: AbortSignal): Promise<void>;
  makeDefault(): Promise<void>;
  unplug(): Promise<void>;
}

export interface SoundServer {
  /** What a program needs to find it; this process has it too until `stop`. */
  readonly env: { PULSE_SERVER: string };
  /** The default output from the start on. */
  readonly speakers: VirtualOutput;
  /** The first one is the default, until another is made so with `pactl`. */
  addMicrophone(id: string, name?: string): Promise<VirtualMicrophone>;
  /** Headphones or loudspeakers. */
  addOutput(id: string): Promise<VirtualOutput>;
  pactl(...args: string[]): Promise<string>;
  /** Without `start` the server stays away. Its devices are gone then, and those plugged in are added anew. */
  kill(): Promise<void>;
  start(): Promise<void>;
  /** It does nothing for a while and loses the sound of that time, as on a starved machine. */
  hang(milliseconds: number): Promise<void>;
  stop(): Promise<void>;
}

/**
 * A sound server of the test's own (PipeWire) with microphones that files are spoken into. It has no real devices,
 * needs no display and doesn't disturb the one of this desktop. In a journey pass its `env` to `startProgram`.
 */
export async function startSoundServer(): Promise<SoundServer> {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-sound-'));
  const runtime = path.join(folder, 'run');
  mkdirSync(runtime, { mode: 0o700 });
  leaveRealDevicesAlone(folder);

  const PULSE_SERVER = `unix:${path.join(runtime, 'pulse', 'native')}`;
  const before = process.env.PULSE_SERVER;
  process.env.PULSE_SERVER = PULSE_SERVER;
  const own = {
    ...process.env,
    HOME: folder,
    XDG_RUNTIME_DIR: runtime,
    XDG_CONFIG_HOME: folder,
    XDG_STATE_HOME: folder,
    DISPLAY: '',
  };
  const children: ChildProcess[] = [];
  /** Module arguments by device, in the order in which they were plugged in. */
  const pluggedIn = new Map<string, string[][]>();

  /** Another sound server may have become this process's own. */
  const env = () => ({ ...process.env, PULSE_SERVER });
  const pactl = async (...args: string[]) => (await run('pactl', args, { env: env() })).stdout.trim();

  async function start(): Promise<void> {
    const bus = startBus(folder, own);
    children.push(bus);
    const env = { ...own, DBUS_SESSION_BUS_ADDRESS: await firstLine(bus) };
    const socket = path.join(runtime, 'pipewire-0');
    rmSync(socket, { force: true });
    children.push(startServer('pipewire', [], env));
    await soon(() => existsSync(socket));
    for (const server of ['wireplumber', 'pipewire-pulse']) children.push(startServer(server, [], env));
    // The session manager comes last: only it names a default output.
    await soon(async () => /^Default Sink: [^@\s]/m.test(await pactl('info').catch(() => '')));
    for (const modules of pluggedIn.values()) await load(modules);
  }

  async function load(modules: string[][]): Promise<void> {
    for (const module of modules) await pactl('load-module', ...module);
  }

  async function plugIn(id: string, modules: string[][]): Promise<void> {
    pluggedIn.set(id, modules);
    await load(modules);
  }

  async function unplug(id: string): Promise<void> {
    pluggedIn.delete(id);
    const loaded = (await pactl('list', 'short', 'modules')).split('\n').map((line) => line.split('\t'));
    const own = loaded.filter(([, , args]) => args?.split(' ').some((one) => one.endsWith(`_name=${id}`)));
    for (const [index = ''] of own) await pactl('unload-module', index);
  }

  async function play(sink: string, file: string, signal?: AbortSignal): Promise<void> {
    await run('paplay', [`--device=${sink}`, file], { signal, env: env() }).catch((error) => {
      if (!signal?.aborted) throw error;
    });
  }

  async function kill(): Promise<void> {
    for (const child of children.splice(0).reverse()) await endProcess(child);
  }

  async function stop(): Promise<void> {
    await kill();
    if (before === undefined) delete process.env.PULSE_SERVER;
    else process.env.PULSE_SERVER = before;
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }

  async function addOutput(id: string): Promise<VirtualOutput> {
    await plugIn(id, [['module-null-sink', `sink_name=${id}`]]);
    return {
      id,
      play: (file, signal) => play(id, file, signal),
      makeDefault: async () => void (await pactl('set-default-sink', id)),
      unplug: () => unplug(id),
    };
  }

  let speakers: VirtualOutput;
  try {
    await start();
    speakers = await addOutput('speakers');
    // Otherwise the output that a microphone listens to would be as good.
    await speakers.makeDefault();
  } catch (error) {
    await stop();
    throw error;
  }

  return {
    env: { PULSE_SERVER },
    speakers,
    addOutput,
    pactl,
    kill,
    start,
    async hang(milliseconds) {
      for (const child of children) child.kill('SIGSTOP');
      await sleep(milliseconds);
      for (const child of children) child.kill('SIGCONT');
    },
    stop,
    async addMicrophone(id, name = id) {
      // What is played to a silent output is what the microphone hears.
      const mouth = `${id}-mouth`;
      await plugIn(mouth, [['module-null-sink', `sink_name=${mouth}`]]);
      // The session manager else likes the monitor of an output as much, from PipeWire 1.4 on.
      const properties = `source_properties='device.description="${name}" priority.session=2000'`;
      const modules = [['module-remap-source', `master=${mouth}.monitor`, `source_name=${id}`, properties]];
      await plugIn(id, modules);
      return {
        id,
        name,
        play: (file, signal) => play(mouth, file, signal),
        unplug: () => unplug(id),
        plugIn: () => plugIn(id, modules),
      };
    },
  };
}

async function soon(isSo: () => boolean | Promise<boolean>): Promise<void> {
  const deadline = Date.now() + START_TIMEOUT_MS;
  while (!(await isSo())) {
    if (Date.now() > deadline) throw new Error('The sound server does not start');
    await sleep(10);
  }
}

/** WirePlumber reads the first form up to 0.4, the second from 0.5 on. */
function leaveRealDevicesAlone(config: string): void {
  const files = {
    'wireplumber/main.lua.d/80-no-devices.lua':
      'alsa_monitor.enabled = false\nv4l2_monitor.enabled = false\n',
    'wireplumber/bluetooth.lua.d/80-no-devices.lua': 'bluez_monitor.enabled = false\n',
    'wireplumber/wireplumber.conf.d/80-no-devices.conf':
      'wireplumber.profiles = { main = { monitor.alsa = disabled, monitor.bluez = disabled } }\n',
  };
  for (const [name, text] of Object.entries(files)) {
    const file = path.join(config, name);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, text);
  }
}
