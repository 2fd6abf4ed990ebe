/*
 * Runs a draft on a chosen note, keeps the state of that try, and lists the notes to choose from.
 * `tryOn` waits for the end of the run, while reports from `onRunChanged` fill the same `run`
 * state along the way. The ref `running` ties the two together: it holds off a second try and
 * tells which reports belong to the present one.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { AutomationNoteChoice } from '#bridge/contract/automations.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import type { AutomationScope } from '#shared/automations/program.ts';
import type { AutomationDraft, AutomationRun } from '#shared/automations/runs.ts';

export interface Tries {
  /** The latest one, step by step. */
  run: AutomationRun | undefined;
  isTrying: boolean;
  /**
   * The call itself was rejected. A run that came back with a bad result is found in `run`
   * instead.
   */
  hasFailed: boolean;
  /** Of all since the card is there. */
  runIds: readonly string[];
  /**
   * Doesn't reject: it gives undefined when the call failed, and also when another try is still
   * going.
   */
  tryOn(noteId: string): Promise<AutomationRun | undefined>;
}

interface Started {
  noteId: string;
  at: string;
}

/** Runs what isn't saved yet on notes of the user's choice. */
export function useTries(draft: AutomationDraft): Tries {
  const { automations } = useAccountDataApi();
  const [run, setRun] = useState<AutomationRun>();
  const [started, setStarted] = useState<Started>();
  const [hasFailed, setFailed] = useState(false);
  const [runIds, setRunIds] = useState<readonly string[]>([]);
  // A ref beside the `started` state, because a second press or a report may come before the next
  // render.
  const running = useRef<Started>(undefined);

  const follow = useEffectEvent((changed: AutomationRun) => {
    const { source, automationId, noteId, startedAt } = changed;
    // Others may be tried at the same time, from a note perhaps.
    const isThis = source === 'test' && automationId === (draft.id ?? draft.tryId);
    // Empty once the try is over, so a late report can't replace the final run. `at` was taken
    // before the call, so an earlier try on the same note falls out: "09:59:58" sorts before
    // "10:00:00". Comparing as text follows time only while both are ISO strings of the same form.
    const latest = running.current;
    if (isThis && latest && noteId === latest.noteId && startedAt >= latest.at) setRun(changed);
  });
  useEffect(() => automations.onRunChanged((changed) => follow(changed)), [automations]);

  return {
    run,
    isTrying: started !== undefined,
    hasFailed,
    runIds,
    async tryOn(noteId) {
      if (running.current) return undefined;
      const start = { noteId, at: new Date().toISOString() };
      running.current = start;
      setStarted(start);
      setFailed(false);
      setRun(undefined);
      try {
        const done = await automations.runNow(draft, noteId);
        // Appends to the list held at that moment; the `runIds` of this closure dates from the
        // render in which the try began.
        setRunIds((held) => [...held, done.id]);
        setRun(done);
        return done;
      } catch (error) {
        console.error('Trying the automation failed:', error);
        setFailed(true);
        return undefined;
      } finally {
        running.current = undefined;
        setStarted(undefined);
      }
    },
  };
}

/** Notes that it can be tried on; undefined until they are known. */
export function useTryNotes(scope: AutomationScope): readonly AutomationNoteChoice[] | undefined {
  const { automations } = useAccountDataApi();
  const [notes, setNotes] = useState<readonly AutomationNoteChoice[]>();
  // Runs again for each new `scope` object, even one with equal content, so callers should pass a
  // stable one.
  useEffect(() => {
    let isOld = false;
    const take = (answer: readonly AutomationNoteChoice[]) => {
      if (!isOld) setNotes(answer);
    };
    automations.testNotes(scope).then(take, (error) => {
      console.error('Listing notes to try the automation on failed:', error);
      // An empty list says that there is nothing to choose; undefined would look like an answer
      // still on its way.
      take([]);
    });
    return () => {
      isOld = true;
    };
  }, [automations, scope]);
  return notes;
}
