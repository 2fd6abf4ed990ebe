import { generateText, streamText } from 'ai';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { createTestProgram } from '#main/foundation/test-program.ts';
import { orvoProvider } from '#main/models/provider.ts';
import { getOrvoRequestOptions } from '#main/models/request-options.ts';
import { connectToModels } from '#main/models/test-models.ts';
import { startCloud } from '#tests/services/cloud.ts';
import { type Benchmark, median } from './benchmark.ts';

const RUNS = 60;
/** A lecture of an hour. */
const prompt = 'And so we come to the next of our questions today. '.repeat(1200);

/** What Orvo adds to a request to a cloud model, beside the same bytes sent by hand; both in turns. */
export const measure: Benchmark = async ({ print }) => {
  console.log = () => {};
  const cloud = await startCloud();
  const program = createTestProgram(cloud.settings);
  await connectToModels(cloud);
  signInForTest(cloud, program.userData);
  const model = () => orvoProvider.languageModel('orvo/vesk');
  const options = { prompt, ...getOrvoRequestOptions({ noteId: 'note', purpose: 'transcript_summary' }) };

  // Has to come before everything that is sent by hand, as it supplies the bytes to copy. It isn't
  // timed, so what only a first request has to do stays out of the results.
  await generateText({ model: model(), ...options });
  const sent = cloud.received('POST', '/ai/chat/completions')[0];
  const body = sent?.body.toString() ?? '';
  // Keeps what identifies and describes the request, such as authorization. Headers like host and
  // content-length are left for fetch to set, which matters below, where the body grows.
  const headers = [...(sent?.headers ?? [])].filter(([name]) =>
    /^(authorization|content-type|x-)/.test(name),
  );
  const bare = (request: string) =>
    fetch(`${cloud.url}/ai/chat/completions`, { method: 'POST', headers, body: request });

  // The plain request also reads its answer to the end and parses it, so that both sides wait for
  // equally much.
  const whole = await inTurns(
    async () => void (await generateText({ model: model(), ...options })),
    async () => void (await (await bare(body)).json()),
  );
  print({
    name: 'Asking a model of the cloud',
    means: 'Until the whole answer is there',
    value: whole.ours,
    unit: 'ms',
    beside: { what: 'the same request by hand', value: whole.bare },
  });

  // The recorded request asked for the answer in one piece. This adds the switch for streaming and
  // leaves the rest as it was.
  const streamed = JSON.stringify({ ...JSON.parse(body), stream: true });
  const firstWord = await inTurns(
    async () => {
      const stream = streamText({ model: model(), ...options });
      // Leaves at the first piece of text; the remaining answer isn't waited for.
      for await (const _word of stream.textStream) return;
    },
    async () => {
      const decoder = new TextDecoder();
      for await (const chunk of (await bare(streamed)).body ?? []) {
        // A piece may come with empty content before the first word. The pattern wants a letter,
        // digit or underscore right after the quote, so such a piece doesn't end the time.
        if (/"content":"\w/.test(decoder.decode(chunk))) return;
      }
    },
  );
  print({
    name: '  its first word',
    means: 'Until the answer begins',
    value: firstWord.ours,
    unit: 'ms',
    beside: { what: 'the same request by hand', value: firstWord.bare },
  });
  program.remove();
  await cloud.stop();
};

async function inTurns(
  ours: () => Promise<void>,
  bare: () => Promise<void>,
): Promise<{ ours: number; bare: number }> {
  const times = { ours: [] as number[], bare: [] as number[] };
  for (let run = 0; run < RUNS; run++) {
    // Alternates the two in each run, so that a slower spell of the machine falls on both.
    for (const [name, request] of Object.entries({ ours, bare }) as ['ours' | 'bare', typeof ours][]) {
      const start = performance.now();
      await request();
      times[name].push(performance.now() - start);
    }
  }
  return { ours: median(times.ours), bare: median(times.bare) };
}
