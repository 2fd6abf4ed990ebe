/*
 * Lets plugins start, stop and follow the recording that the orchestrator runs. The class keeps no
 * recording state: each call asks the orchestrator anew and translates note ids to or from
 * aliases. stop and status first compare the session's account with that of the current operation,
 * so they have to run inside the plugin's account context.
 */
import * as v from 'valibot';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import { lectureLanguage } from '#main/speech/transcription-mode.ts';
import type { EntityAliases } from './entity-aliases.ts';
import { alias } from './parameters.ts';

export const recordingParameters = v.object({
  noteId: alias,
  lectureLanguage: v.optional(v.string()),
  targetTranslationLanguage: v.optional(v.string()),
  includeSystemAudio: v.optional(v.boolean()),
  selectedDeviceId: v.optional(v.string()),
});

/** The one recording of the program, as plugins start, end and follow it. Those of other accounts are none of theirs. */
export class PluginRecording {
  readonly #aliases: EntityAliases;

  constructor(aliases: EntityAliases) {
    this.#aliases = aliases;
  }

  async start({ noteId, ...options }: v.InferOutput<typeof recordingParameters>) {
    // The spread comes after the two defaults so that the plugin's options win over them. noteId
    // was taken out of the options, so the orchestrator gets the stored id and not the alias.
    const { success, sessionId, error } = await getRecordingOrchestrator().startSession({
      lectureLanguage: lectureLanguage(),
      targetTranslationLanguage: null,
      ...options,
      noteId: await this.#aliases.resolve('lecture_note', noteId),
    });
    // Success without a session id counts as a failure too, since the answer promises one.
    if (!success || !sessionId) throw new Error(error || 'Recording failed to start');
    return { ok: true, sessionId };
  }

  async stop() {
    if (isSomebodyElses()) throw new Error('Recording belongs to another account');
    if (!(await getRecordingOrchestrator().stopSession()).success) {
      throw new Error('Recording failed to stop');
    }
    return { ok: true };
  }

  async status() {
    const { phase, noteId, startedAt } = getRecordingOrchestrator().getStatus();
    // Another account's recording looks like no recording, whereas stop throws. Its note and
    // length stay untold.
    if (isSomebodyElses()) return { status: 'idle', noteId: null, durationMs: 0 };
    // Before a start time is known the duration is 0. It is also held at 0 if the clock was set
    // back: started at 10,000 and now 9,000 gives 0, not -1,000.
    return {
      status: phase,
      noteId: noteId && (await this.#aliases.of('lecture_note', noteId)),
      durationMs: startedAt === null ? 0 : Math.max(0, Date.now() - startedAt),
    };
  }
}

/**
 * An active recording without an account and a caller without one both count as null, so they
 * match. When nothing is active the answer is false, whatever account was last used.
 */
function isSomebodyElses(): boolean {
  const recorder = getRecordingOrchestrator();
  const own = getAccountOperationContext()?.accountId ?? null;
  return recorder.isLifecycleActive && (recorder.getSessionAccountId() ?? null) !== own;
}
