import {
  type AiStep,
  type AutomationProgram,
  type AutomationStep,
  type CheckStep,
  type FilterStep,
  type JsonValue,
  type RepeatStep,
  type StepOutput,
  stepOutput,
  stepReads,
  type ToolStep,
  unknownKind,
} from '#shared/automations/program.ts';
import {
  asText,
  type ProgramScope,
  referencesIn,
  resolveText,
  resolveValue,
  rootOf,
} from '#shared/automations/references.ts';
import { madeUrls, type StepResult } from '#shared/automations/runs.ts';
import { OWN_SERVICE } from '#shared/automations/services.ts';
import { MAX_OUTPUT_CHARS, MAX_REPEAT_ITEMS } from '../constants.ts';
import { type Carried, carriedFrom, lastingResult, type Report } from './carried-results.ts';
import { emptySource, listItems, whenHolds } from './conditions.ts';
import { itemKeys } from './item-keys.ts';
import { ofSameSteps, type StepVersions, stepVersions } from './step-versions.ts';
import { type ProgramMemory, ProgramStepError, type ProgramWorkers, RunHalted } from './workers.ts';

export interface ProgramOptions {
  readonly carried?: Carried | undefined;
  /** Without one every key is new. */
  readonly memory?: ProgramMemory | undefined;
  /** Hears of each result at once, and again when a step reports anew. */
  readonly onResult?: ((report: Report) => void) | undefined;
  /** Its reason ends the run before the next step. */
  readonly signal?: AbortSignal | undefined;
}

export interface ProgramOutcome {
  /** In the order in which steps first reported. */
  readonly results: StepResult[];
  /** A filter, something handled before or an empty source left the rest undone. */
  readonly stopped: boolean;
  readonly outputs: ReadonlyMap<string, StepOutput>;
}

/**
 * Runs a program over one note. Fails with `ProgramStepError` when a step does. It knows nothing of storage, accounts and
 * time limits: its callers do.
 */
export async function runProgram(
  program: AutomationProgram,
  base: Omit<ProgramScope, 'steps' | 'item'>,
  workers: ProgramWorkers,
  options: ProgramOptions = {},
): Promise<ProgramOutcome> {
  const run = new ProgramRun(program, base, workers, options);
  const end = await run.runSteps(program.steps, {
    place: [],
    carried: options.carried ?? (() => undefined),
    keep: () => {},
  });
  return { results: [...run.results.values()], stopped: end === 'left', outputs: run.outputs };
}

/** Where a step stands. */
interface Surroundings {
  readonly item?: StepOutput | undefined;
  /** What tells that item apart, for each loop around the step. */
  readonly place: readonly string[];
  readonly carried: Carried;
  /** Lets the check steps around it remember what was done. */
  readonly keep: (report: Report) => void;
}

/** `left`: what comes after it is of no interest, for this item or, outside of loops, at all. */
type End = 'done' | 'left';

class ProgramRun {
  readonly outputs = new Map<string, StepOutput>();
  readonly results = new Map<string, StepResult>();
  readonly #base: Omit<ProgramScope, 'steps' | 'item'>;
  readonly #workers: ProgramWorkers;
  readonly #options: ProgramOptions;
  readonly #versions: StepVersions;

  constructor(
    program: AutomationProgram,
    base: Omit<ProgramScope, 'steps' | 'item'>,
    workers: ProgramWorkers,
    options: ProgramOptions,
  ) {
    this.#versions = stepVersions(program);
    this.#base = base;
    this.#workers = workers;
    this.#options = options;
  }

  async runSteps(steps: readonly AutomationStep[], around: Surroundings): Promise<End> {
    for (const step of steps) {
      this.#options.signal?.throwIfAborted();
      if ((await this.#runStep(step, around)) === 'left') return 'left';
    }
    return 'done';
  }

  #runStep(step: AutomationStep, around: Surroundings): Promise<End> {
    if (unknownKind(step)) throw new Error(`Unknown automation step: ${step.kind}`);
    switch (step.kind) {
      case 'tool':
        return this.#callTool(step, around);
      case 'ai':
        return this.#write(step, around);
      case 'repeat':
        return this.#repeat(step, around);
      case 'filter':
        return this.#filter(step, around);
      case 'check':
        return this.#check(step, around);
    }
  }

  async #callTool(step: ToolStep, around: Surroundings): Promise<End> {
    const earlier = around.carried(step.id, around.place)?.output;
    if (earlier === undefined && this.#hasNothing(step, step.args, around)) return 'left';
    const reply =
      earlier ??
      (await this.#asStep(step, () => {
        const args = resolveValue(step.args, this.#scope(around)) as Record<string, JsonValue>;
        return this.#workers.callTool(step, args);
      }));
    this.outputs.set(step.id, stepOutput(reply));
    // Nothing that was read in Slack is kept.
    const isKept = step.service !== 'slack' || !stepReads(step);
    this.#report(step, around, {
      ...(isKept && cut(reply)),
      // A note's title may hold an address that the step hasn't made.
      url: stepReads(step) || step.service === OWN_SERVICE ? undefined : firstAddress(reply),
      reused: earlier === undefined ? undefined : true,
      whole: reply,
    });
    return 'done';
  }

  async #write(step: AiStep, around: Surroundings): Promise<End> {
    const earlier = around.carried(step.id, around.place)?.output;
    const scope = this.#scope(around);
    const fields = step.fields && Object.keys(step.fields);
    const text =
      earlier ??
      (await this.#asStep(step, () =>
        this.#workers.write({
          instruction: resolveText(step.instruction, scope),
          input: step.input ? resolveText(step.input, scope) : noteText(scope),
          isList: step.output === 'list' && !fields,
          fields,
        }),
      ));
    const output = fields ? stepOutput(text) : { text };
    this.outputs.set(step.id, output);
    this.#report(step, around, {
      ...cut(text),
      empty: wroteNothing(output, fields) || undefined,
      reused: earlier === undefined ? undefined : true,
      whole: text,
    });
    return 'done';
  }

  async #repeat(step: RepeatStep, around: Surroundings): Promise<End> {
    const items = listItems(resolveValue(step.over, this.#scope(around)));
    const earlier = around.carried(step.id, around.place)?.loop;
    if (items.length === 0) {
      const [source] = referencesIn(step.over);
      this.#report(step, around, {
        empty: true,
        loop: { total: 0, done: 0, urls: earlier?.urls ?? [] },
        nothingFrom: source === undefined ? undefined : rootOf(source),
      });
      return 'done';
    }
    const taken = items.slice(0, MAX_REPEAT_ITEMS);
    const keys = itemKeys(taken);
    const finished = new Set(earlier?.finished ?? keys.slice(0, earlier?.done ?? 0));
    let urls = earlier?.urls ?? [];
    const report = (current?: string) => {
      const done = keys.filter((key) => finished.has(key)).length;
      this.#report(step, around, {
        loop: { total: items.length, done, urls, finished: [...finished], ...(current && { current }) },
      });
    };
    const open = keys.filter((key) => !finished.has(key));
    // What was begun comes first, since only the latest results of the steps inside are kept.
    const isBegun = (key: string) => Number(key === earlier?.current);
    open.sort((one, other) => isBegun(other) - isBegun(one));
    for (const key of open) {
      // Written down before the item, so that an attempt that ends within it finds its steps again.
      report(key);
      const before = new Set(this.results.values());
      await this.runSteps(step.steps, {
        ...around,
        item: stepOutput(asText(taken[keys.indexOf(key)])),
        place: [...around.place, key],
      });
      // What was made when the same thing was handled earlier isn't this loop's work.
      const made = [...this.results.values()].filter((one) => !before.has(one) && !one.handledBefore);
      urls = [...new Set([...urls, ...madeUrls(step.steps, made)])];
      finished.add(key);
    }
    report();
    return 'done';
  }

  async #filter(step: FilterStep, around: Surroundings): Promise<End> {
    const earlier = around.carried(step.id, around.place)?.output;
    const holds = earlier
      ? earlier === 'yes'
      : await this.#asStep(step, () => whenHolds(step.when, this.#scope(around), this.#workers));
    this.#report(step, around, { output: holds ? 'yes' : 'no' });
    return holds ? 'done' : 'left';
  }

  async #check(step: CheckStep, around: Surroundings): Promise<End> {
    if (this.#hasNothing(step, step.key, around)) return 'left';
    const { memory } = this.#options;
    const key = resolveText(step.key, this.#scope(around));
    const known = memory?.get(step.id, key);
    // An earlier attempt of this very run may have handled it and failed later on: then the rest is still to be done.
    const isOwn = around.carried(step.id, around.place)?.output === key;
    const isFinished = known !== undefined && !known.unfinished;
    if (isFinished && !isOwn) {
      this.#report(step, around, { handledBefore: known.urls });
      return 'left';
    }
    this.#report(step, around, { ...cut(key), whole: key });

    const depth = around.place.length;
    const begun = ofSameSteps(known?.unfinished ?? [], this.#versions);
    const unfinished = carriedFrom(begun);
    // An attempt that gets less far than the one before must not forget what that one has sent.
    const kept = new Map(begun.map((result) => [result.actionId, result]));
    const remember = (isUnfinished: boolean) => {
      const results = [...kept.values()];
      const urls = madeUrls(step.then, results);
      memory?.save(step.id, key, isUnfinished ? { urls, unfinished: results } : { urls });
    };
    const end = await this.runSteps(step.then, {
      ...around,
      // The key may come up again in another loop, or at another place of it.
      carried: (id, place) => unfinished(id, place.slice(depth)) ?? around.carried(id, place),
      keep: (report) => {
        const result = lastingResult(report);
        kept.set(result.actionId, { ...result, item: result.item?.slice(depth) });
        around.keep(report);
        if (!isFinished) remember(true);
      },
    });
    remember(false);
    return end;
  }

  /** A value that is only a reference to nothing would call a tool for nothing. */
  #hasNothing(step: ToolStep | CheckStep, value: JsonValue, around: Surroundings): boolean {
    const nothingFrom = emptySource(value, this.#scope(around));
    if (nothingFrom === undefined) return false;
    // In a loop an earlier item may have had something.
    if (!this.results.get(step.id)?.ok) this.#report(step, around, { empty: true, nothingFrom });
    return true;
  }

  #scope({ item }: Surroundings): ProgramScope {
    return { ...this.#base, steps: this.outputs, item };
  }

  async #asStep<T>({ id }: AutomationStep, work: () => Promise<T>): Promise<T> {
    try {
      return await work();
    } catch (error) {
      throw error instanceof RunHalted ? error : new ProgramStepError(id, error);
    }
  }

  #report(
    step: AutomationStep,
    { place, keep }: Surroundings,
    { whole, ...told }: Omit<StepResult, 'actionId' | 'ok'> & Pick<Report, 'whole'>,
  ): void {
    const version = this.#versions.get(step.id);
    const known = { actionId: step.id, ok: true, version, ...told, ...(place.length > 0 && { item: place }) };
    const result = Object.fromEntries(
      Object.entries(known).filter(([, value]) => value !== undefined),
    ) as unknown as StepResult;
    this.results.set(step.id, result);
    const report = { step, result, whole };
    keep(report);
    this.#options.onResult?.(report);
  }
}

const cut = (text: string): Pick<StepResult, 'output' | 'isCut'> =>
  text.length > MAX_OUTPUT_CHARS
    ? { output: text.slice(0, MAX_OUTPUT_CHARS), isCut: true }
    : { output: text };

/** Ends before what closes a text around it, in JSON or in markdown. */
const firstAddress = (text: string) => /https?:\/\/[^\s"'<>\\)\]}]+/.exec(text)?.[0];

function wroteNothing({ text, json }: StepOutput, fields: readonly string[] | undefined): boolean {
  if (!fields) return text.trim() === '';
  const written = json as Readonly<Record<string, JsonValue>> | undefined;
  return fields.every((field) => asText(written?.[field]).trim() === '');
}

/** The note, for texts that are written from all of it. */
function noteText({ note }: ProgramScope): string {
  const { title, dateLabel, summary, transcript } = note;
  const parts = [title, dateLabel, summary, transcript && `Transcript:\n${transcript}`];
  return parts.filter(Boolean).join('\n\n');
}
