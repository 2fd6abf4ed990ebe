import { declarationOf } from '#bridge/contract/names.ts';
import { registeredOperations } from '#bridge/server/registry.ts';
import { withTimeLimit } from '#main/foundation/time-limit.ts';
import { readPostHogFlag } from '#main/telemetry/posthog.ts';
import { SWITCHED_OFF_FLAG, SWITCHED_OFF_PATIENCE_MS, SWITCHED_OFF_REFRESH_MS } from './constants.ts';
import { takesBytes } from './schema-parts.ts';

/** Which operations programs from outside may call, and by which names. */

/** They had these names before the interface got others, and outside they keep them. */
const NAMES_OUTSIDE: Readonly<Record<string, string>> = {
  'transcription:transcribeAudioFiles': 'transcription:transcribe-audio-files',
  'transcription:transcribeAudioFileToNote': 'transcription:transcribe-audio-file-to-note',
};

let switchedOff: ReadonlySet<string> = new Set();
let refreshedAt = Number.NEGATIVE_INFINITY;

/** The operation by its name outside; undefined when it isn't open. */
export function findOpenOperation(nameOutside: string): string | undefined {
  return registeredOperations().find((name) => outsideNameOf(name) === nameOutside && isOpen(name));
}

export function listOpenOperations(): { name: string; nameOutside: string }[] {
  return registeredOperations()
    .filter(isOpen)
    .map((name) => ({ name, nameOutside: outsideNameOf(name) }));
}

const outsideNameOf = (name: string) => NAMES_OUTSIDE[name] ?? name;

function isOpen(name: string): boolean {
  const operation = declarationOf(name);
  if (!operation || operation.windowOnly || operation.insideOnly || operation.answersBytes) return false;
  return !switchedOff.has(outsideNameOf(name)) && !operation.schemas.some(takesBytes);
}

/** Keeps what was known when analytics can't be asked, or doesn't answer soon. */
export async function refreshSwitchedOff(): Promise<void> {
  if (Date.now() - refreshedAt < SWITCHED_OFF_REFRESH_MS) return;
  refreshedAt = Date.now();
  await withTimeLimit(readSwitchedOff(), SWITCHED_OFF_PATIENCE_MS);
}

async function readSwitchedOff(): Promise<void> {
  const flag = await readPostHogFlag(SWITCHED_OFF_FLAG);
  if (!flag) return;
  const listed = flag.enabled && Array.isArray(flag.payload) ? flag.payload : [];
  switchedOff = new Set(listed.filter((name) => typeof name === 'string'));
}
