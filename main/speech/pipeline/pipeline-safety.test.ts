/*
 * Checks what a run remembers about steps that may kill it, and what later choices make of that.
 * The first two tests follow a load from its record on disk to a blocked engine, and the order in
 * which cards are tried. The others cover card listing in a child process, the reading of Windows
 * event records and the sorting of error messages. Every test gets a test program of its own, and
 * the safety version is set anew, because it lives in a module variable that outlasts a test.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import type { NativePipelineConfig, SpeechPipeline, SpeechPipelineModule } from '#platform/speech/speech.ts';
import type { GpuDevice } from '#shared/recording/gpu-device.ts';
import { classifyBackgroundTranscriptionError } from '#shared/recording/transcription-failure.ts';
import { GpuProbe } from '../machine/gpu-probe.ts';
import { parseWindowsFault } from '../machine/windows-fault.ts';
import { PIPELINE_SAFETY } from '../settings.ts';
import { PipelineBackends } from './pipeline-backend.ts';
import {
  clearSttSessionSentinel,
  isOpenvinoBlacklisted,
  isVulkanBlocked,
  loadPipelineGuarded,
  preparePipelineSafety,
  resolvePipelineLoadSentinel,
  resolveSttSessionSentinel,
  setSttSessionSentinel,
} from './pipeline-safety.ts';

let running: TestProgram;
beforeEach(() => {
  running = createTestProgram();
  settingsStorage.registerNamespace(PIPELINE_SAFETY);
  preparePipelineSafety('1.0.0');
});
afterEach(() => running.remove());

const inFlight = () => settingsStorage.get('pipelineSafety', 'pipelineLoadInFlight');
const config = { vadModelPath: '', segModelPath: '' } as Omit<NativePipelineConfig, 'backend'>;

it('keeps a dangerous step on disk while it runs, and learns from what is left of it', async () => {
  const seen: ReturnType<typeof inFlight>[] = [];
  const module = {
    Pipeline: {
      async load() {
        // Looks at the store from within the load, the only moment at which the record can be
        // seen: it is written before the call and cleared after it.
        seen.push(inFlight());
        throw new Error('no driver');
      },
    },
  } as unknown as SpeechPipelineModule;
  const load = loadPipelineGuarded(module, { ...config, backend: { type: 'openvino-hybrid' } });
  await expect(load).rejects.toThrow('no driver');
  expect(seen).toMatchObject([{ backend: 'openvino-hybrid', appVersion: '1.0.0' }]);
  // The record is gone although the load threw. An error that can be caught is no crash and must
  // not block the engine at the next start.
  expect(inFlight()).toBeNull();

  // Puts the record back as if the process had died in mid-load and the clearing had never run.
  settingsStorage.set('pipelineSafety', 'pipelineLoadInFlight', seen[0] ?? null);
  await resolvePipelineLoadSentinel();
  expect([inFlight(), isOpenvinoBlacklisted()]).toEqual([null, true]);
  // The block isn't deleted. It holds "1.0.0", which no longer equals the running version, and so
  // it stops counting.
  preparePipelineSafety('1.1.0');
  expect(isOpenvinoBlacklisted()).toBe(false);

  const snapshot = { context: { note_id: 'n' }, phase: 'recording', elapsedS: 5 } as never;
  setSttSessionSentinel({ ...(snapshot as object), sessionId: 'standard-5', noteId: 'n' } as never);
  expect(resolveSttSessionSentinel()).toMatchObject({ sessionId: 'standard-5', noteId: 'n' });
  // Resolving has already emptied the slot, so clearing it once more changes nothing.
  clearSttSessionSentinel();
  expect(resolveSttSessionSentinel()).toBeNull();
});

it('tries graphics cards in order, prefers Intel’s engine until it crashed, and ends without a card', async () => {
  const card = (index: number, type: 'gpu' | 'igpu', memory: number, description = 'AMD'): GpuDevice => ({
    index,
    name: '',
    description,
    type,
    memory_free: 0,
    memory_total: memory,
  });
  // The integrated card has the most memory on purpose: 8 against 2 and 4 shows that the type is
  // compared before the memory.
  const devices = [card(0, 'igpu', 8, 'Intel Arc'), card(1, 'gpu', 2), card(2, 'gpu', 4)];
  const tried: unknown[] = [];
  let works = (_type: string, _gpu?: number) => false;
  const backends = new PipelineBackends({
    platform: 'win32',
    getGpuDevices: async () => devices,
    resolveOpenvinoEncoderPath: async () => '/encoder.xml',
    async load({ backend: { type, gpuDevice } }) {
      // Noted before the outcome is decided, so that failed attempts are in the list too.
      tried.push([type, gpuDevice]);
      if (works(type, gpuDevice)) return {} as SpeechPipeline;
      throw new Error('no');
    },
  });
  const request = { modelDir: '/m', serverType: 'vulkan', target: null, whisperEncoderPath: '' } as const;
  const load = (gpuDevice?: 'auto' | number) => backends.load(config, { ...request, gpuDevice });
  await expect(load('auto')).rejects.toThrow('No suitable GPU found');
  // Taking everything out with splice leaves the list empty for the second half. The last entry
  // has no index because the final attempt names no card.
  expect(tried.splice(0)).toEqual([
    ['vulkan', 2],
    ['vulkan', 1],
    ['openvino-hybrid', 0],
    ['vulkan', undefined],
  ]);
  // A card that was chosen is the only one to be tried, unless it has gone.
  works = (_type, gpu) => gpu === 2;
  // Card 1 is listed, so its own error comes through rather than the message of the automatic
  // selection.
  await expect(load(1)).rejects.toThrow('no');
  // Card 7 isn't listed, so the selection starts over with the best card, 2, which works at once;
  // the Intel card is never reached.
  expect(await load(7)).toMatchObject({ backend: 'vulkan' });
  expect(tried).toEqual([
    ['vulkan', 1],
    ['vulkan', 2],
  ]);
});

it('survives a driver that breaks down over the list of cards', async () => {
  let count = 0;
  // Each program stands in for the child process that lists the cards. Index 9 comes only from the
  // module in this process, so a 9 in the answer tells that the probe fell back to it.
  const probe = (code: string) => {
    const program = path.join(running.userData, `driver-${++count}.mjs`);
    writeFileSync(program, code);
    return new GpuProbe({
      platform: 'win32',
      module: { getGpuDevices: () => [{ index: 9 }] } as unknown as SpeechPipelineModule,
      isAppQuitting: () => false,
      describeGpus: async () => '',
      program,
    }).getGpuDevices();
  };
  const ready = "process.send({ type: 'ready' });";
  // Dying before "ready" says nothing about the driver: the module is asked directly and Vulkan
  // stays allowed.
  expect(await probe(`process.exit(3)`)).toEqual([{ index: 9 }]);
  expect(isVulkanBlocked()).toBe(false);
  // The exit waits for the callback of send, so that the list is delivered first. A list that has
  // arrived counts, even if the process fails afterwards.
  const listed = `${ready}process.send({ type: 'devices', devices: [{ index: 1 }] }, () => process.exit(1));`;
  expect(await probe(listed)).toEqual([{ index: 1 }]);
  expect(isVulkanBlocked()).toBe(false);
  // Ready, but dead before any list: now the driver is blamed, and no cards are reported. This
  // case comes last because the block would still be there for the checks above.
  expect(await probe(`${ready}setTimeout(() => process.exit(1), 50)`)).toEqual([]);
  expect(isVulkanBlocked()).toBe(true);
});

it('finds the fault in the event log of Windows', () => {
  const event = (id: number, ...data: string[]) =>
    `<Event><System><EventID Qualifiers='0'>${id}</EventID></System><EventData>${data.join('')}</EventData></Event>`;
  // Without names the fields count by position: program first, module fourth, exception code
  // seventh, offset eighth.
  const plain = ['Orvo.exe', '1', '2', 'igc64.dll', '4', '5', 'c0000005', '0001'].map(
    (one) => `<Data>${one}</Data>`,
  );
  // The crash belongs to another program and has to be passed over; the hang is found although the
  // name is in capitals.
  const named =
    event(1000, "<Data Name='AppName'>other.exe</Data>") +
    event(1002, "<Data Name='AppName'>ORVO.EXE</Data>");
  expect(parseWindowsFault(event(1000, ...plain), 'orvo.exe')).toEqual({
    win_fault: 'crash',
    win_fault_module: 'igc64.dll',
    win_exception_code: 'c0000005',
    win_fault_offset: '0001',
  });
  expect(parseWindowsFault(named, 'orvo.exe').win_fault).toBe('hang');
  expect(parseWindowsFault(event(1000, '<Data>other.exe</Data>'), 'orvo.exe').win_fault).toBe('none');
});

it('knows what the user can do about a failure', () => {
  // Each message maps to its code and recovery action. A conflict has a code but no action, and an
  // unknown message has neither.
  const codes = {
    'ENOSPC: insufficient free space for transcription': ['STORAGE_FULL', 'retry'],
    'Pipeline is busy': ['PIPELINE_CONFLICT', undefined],
    'Native pipeline load is WEDGED': ['PIPELINE_RESTART_REQUIRED', 'restart_app'],
    'Native pipeline restart is required': ['PIPELINE_RESTART_REQUIRED', 'restart_app'],
    'something else': [undefined, undefined],
  };
  for (const [message, expected] of Object.entries(codes)) {
    const found = classifyBackgroundTranscriptionError(message);
    expect([found?.code, found?.recoveryAction]).toEqual(expected);
  }
});
