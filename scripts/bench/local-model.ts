/*
 * Times streamed answers of the local model twice over: through the program's own model classes,
 * and through a forked script that gets the same model path, thread count and token limit. Both
 * sides are started and awaited first, then asked the same question in each round, one after the
 * other. Each answer is reduced to a list of times, one per piece, and compare prints the medians
 * of the wait for the first piece and of the pace after it.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import path from 'node:path';
import { createTestProgram } from '#main/foundation/test-program.ts';
import { OrvoLocalLanguageModel } from '#main/models/local/language-model.ts';
import { LlamaWorkerService } from '#main/models/local/worker-service.ts';
import { NormalizedOrvoLanguageModel } from '#main/models/normalized-model.ts';
import { LOCAL_MODEL } from '#shared/models/model-catalog.ts';
import { hasSmallModel, installLocalModel, SMALL_MODEL } from '#tests/local-model.ts';
import { type Benchmark, CannotMeasure, median } from './benchmark.ts';

const RUNS = 11;
const TOKENS = 100;
const THREADS = 1;

/** The model on this device as the program asks it, beside its bare runtime; both in turns, with the same questions. */
export const measure: Benchmark = async ({ print }) => {
  if (!hasSmallModel) throw new CannotMeasure(`there is no model at ${SMALL_MODEL}`);
  console.log = () => {};
  const program = createTestProgram();
  installLocalModel(program.userData);
  const service = new LlamaWorkerService({ threads: THREADS });
  const model = new NormalizedOrvoLanguageModel(new OrvoLocalLanguageModel(LOCAL_MODEL.id, service));
  const bare = fork(
    path.resolve(import.meta.dirname, '../bare-language-model.ts'),
    [SMALL_MODEL, String(THREADS), String(TOKENS)],
    { execArgv: [] },
  );
  // The child's first message counts as its sign that it is ready. It has to be used up here, or
  // the first askBare would take it for a list of times.
  await Promise.all([once(bare, 'message'), service.initLlamaContext()]);

  const askOurs = async (text: string) => {
    const start = performance.now();
    // The clock starts before the request is made, so the first time includes all that the program
    // does ahead of the model.
    const times: number[] = [];
    const prompt = [{ role: 'user' as const, content: [{ type: 'text' as const, text }] }];
    const { stream } = await model.doStream({ prompt, maxOutputTokens: TOKENS });
    for await (const { type } of stream) if (type === 'text-delta') times.push(performance.now() - start);
    return times;
  };
  const askBare = async (text: string) => {
    // Replies carry nothing that ties them to a question, so only one question may be under way at
    // a time.
    bare.send(text);
    const [times] = await once(bare, 'message');
    return times as number[];
  };

  const ours: number[][] = [];
  const theirs: number[][] = [];
  for (let run = 0; run < RUNS; run++) {
    // The number stands in front, so that the questions of two rounds part within their first
    // characters and little can be reused from the round before.
    const question = `${run}: sum up what was said. ${'And so we come to the next of our questions. '.repeat(20)}`;
    // Whoever comes second on a busy machine isn't always the same.
    if (run % 2) theirs.push(await askBare(question));
    // Even rounds ask ours first and odd rounds the bare one: of 11 rounds, ours leads in 6 and
    // follows in 5.
    ours.push(await askOurs(question));
    if (run % 2 === 0) theirs.push(await askBare(question));
  }
  compare(print, 'first word', 'Until the answer begins', ours.map(firstToken), theirs.map(firstToken));
  compare(
    print,
    'each word',
    'How long each further piece of the answer takes',
    ours.map(timeOfToken),
    theirs.map(timeOfToken),
  );
  bare.disconnect();
  service.stopLlamaWorker();
  program.remove();
};

const firstToken = ([first = Number.NaN]: number[]) => first;
/**
 * The first piece is left out, as it has its own figure: [200, 230, 260] gives (260 - 200) / 2 =
 * 30 ms. An answer of one piece or none gives NaN.
 */
const timeOfToken = (times: number[]) =>
  ((times.at(-1) ?? Number.NaN) - firstToken(times)) / (times.length - 1);

function compare(
  print: Parameters<Benchmark>[0]['print'],
  what: string,
  means: string,
  ours: number[],
  bare: number[],
) {
  print({
    name: `Model on this computer: ${what}`,
    means,
    value: median(ours),
    unit: 'ms',
    beside: { what: 'the model without Orvo', value: median(bare) },
    atMostTimes: 1.1,
  });
}
