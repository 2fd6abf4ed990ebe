import { CLEANUP_STEP_TIMEOUT_MS } from '../constants.ts';
import { withTimeLimit } from '../time-limit.ts';

/**
 * The order in which everything ends: first what takes in new work, last what keeps the notes. Services of one row
 * end side by side. What ends in a step stands in the records of the rooms (`cleanUps`) and with their services; a new one
 * takes the step whose turn is right for it.
 */
const ORDER = [
  ['pendingSaves'],
  ['tray'],
  ['updates'],
  ['meetingDetection'],
  ['recordingChip'],
  ['announcements'],
  ['wikiWatcher'],
  ['wikiAutoIngestion'],
  ['wikiIngestion'],
  ['codexServer'],
  ['httpApi'],
  ['pluginWindows'],
  ['notetaker'],
  ['chatStreams'],
  ['mcpServers'],
  ['localModel', 'transcription', 'dictation'],
  ['liveAutomations'],
  ['recordingShortcut', 'fnKeyCapture'],
  ['annotatedPdfs'],
  ['sync'],
  ['database'],
] as const;

export type ShutdownStep = (typeof ORDER)[number][number];
type CleanUp = () => unknown;

export class Shutdown {
  readonly #cleanUps = new Map<ShutdownStep, CleanUp[]>();

  /** Runs `cleanUp` when the turn of `step` comes. Its failure is logged and stops nothing else. */
  add(step: ShutdownStep, cleanUp: CleanUp): void {
    const others = this.#cleanUps.get(step) ?? [];
    this.#cleanUps.set(step, [...others, cleanUp]);
  }

  async run(stepTimeoutMs = CLEANUP_STEP_TIMEOUT_MS): Promise<void> {
    for (const row of ORDER) {
      const cleanUps = row.flatMap((step) =>
        (this.#cleanUps.get(step) ?? []).map((cleanUp) => this.#runOne(step, cleanUp, stepTimeoutMs)),
      );
      await Promise.all(cleanUps);
    }
  }

  async #runOne(step: ShutdownStep, cleanUp: CleanUp, timeoutMs: number): Promise<void> {
    try {
      const hasEnded = await withTimeLimit((async () => cleanUp())(), timeoutMs);
      if (!hasEnded) console.error(`Error during cleanup: ${step} takes too long; continuing without it`);
    } catch (error) {
      console.error(`Error during cleanup: ${step}:`, error);
    }
  }
}
