/** The runtime of the model on this device and nothing else, for the benchmark: a prompt comes, its times go back. */
import { getLlama, LlamaChatSession } from 'node-llama-cpp';

const [modelPath = '', threadCount, maxTokens] = process.argv.slice(2);
const threads = Number(threadCount);
const llama = await getLlama({ build: 'never', gpu: false, maxThreads: threads });
const model = await llama.loadModel({ modelPath });
const context = await model.createContext({ threads });
const session = new LlamaChatSession({ contextSequence: context.getSequence() });

process.on('message', async (prompt: string) => {
  session.setChatHistory([]);
  const start = performance.now();
  const times: number[] = [];
  await session.prompt(prompt, {
    maxTokens: Number(maxTokens),
    onTextChunk: () => times.push(performance.now() - start),
  });
  process.send?.(times);
});
process.on('disconnect', () => process.exit());
process.send?.('ready');
