import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { assertCodexReady } from '#main/models/codex/status.ts';
import { deleteCodexThreads } from '#main/models/codex/thread-removal.ts';
import type { WikiQueryEvent, WikiTurnResult } from '#shared/wiki/records.ts';
import { createWikiWriteTool, KnownPages } from '../agent/page-writer.ts';
import { buildArchiveTurnText, buildLintTurnText, buildQueryTurnText } from '../agent/turn-texts.ts';
import { runWikiTurn } from '../agent/wiki-turn.ts';
import { isBuildingWiki } from '../builds/builds.ts';
import { QUERY_TIMEOUT_MS } from '../constants.ts';
import { selectedWikiEffort } from '../model-choice.ts';
import { AnswerStream } from './answer-stream.ts';

/** Asks the agent about the finished wiki, or has it tidy up. One turn at a time, whoever asks. */

type TellQuery = (event: WikiQueryEvent) => void;

let running: { readonly accountId: string | null; readonly life: AbortController } | undefined;

/** The conversations with the wikis' agents, by account. They know the pages as they were. */
const threads = new Map<string | null, string>();

const ownerId = () => getAccountOperationContext()?.accountId ?? null;

export const isWikiBusy = (): boolean => running !== undefined;

export async function askWiki(question: string, tell: TellQuery): Promise<WikiTurnResult> {
  const accountId = ownerId();
  const before = threads.get(accountId);
  const result = await runTurn(
    { text: buildQueryTurnText(question), freshText: buildQueryTurnText(question, true), threadId: before },
    tell,
  );
  // The pages may have changed meanwhile, and the conversation have been forgotten for that.
  if (result.threadId && threads.get(accountId) === before) threads.set(accountId, result.threadId);
  else if (result.threadId) await deleteCodexThreads([result.threadId]);
  return result;
}

export const lintWiki = (tell: TellQuery): Promise<WikiTurnResult> => change(buildLintTurnText(), tell);

/** Keeps an answer as a page. */
export const archiveWikiAnswer = (
  question: string,
  answer: string,
  tell: TellQuery,
): Promise<WikiTurnResult> => change(buildArchiveTurnText(question, answer), tell);

/** The running account's turn; those of others go on. */
export function cancelWikiTurn(): void {
  if (running?.accountId === ownerId()) running.life.abort();
}

/** The account is being left. */
export function endQuestions(accountId: string): void {
  if (running?.accountId === accountId) running.life.abort();
  forgetQuestions(accountId);
}

/** The next question begins anew, since the pages have changed. A turn that runs goes on. */
export function forgetQuestions(accountId: string | null): void {
  const threadId = threads.get(accountId);
  threads.delete(accountId);
  if (threadId) void deleteCodexThreads([threadId]);
}

async function change(text: string, tell: TellQuery): Promise<WikiTurnResult> {
  if (isBuildingWiki()) throw new Error('The wiki is being built. Try again once it is finished.');
  const result = await runTurn({ text, writes: true }, tell);
  // It never gets into the conversation.
  if (result.threadId) await deleteCodexThreads([result.threadId]);
  return result;
}

interface SkillTurn {
  readonly text: string;
  readonly freshText?: string;
  readonly threadId?: string | undefined;
  readonly writes?: boolean;
}

async function runTurn(turn: SkillTurn, tell: TellQuery): Promise<WikiTurnResult> {
  if (running) throw new Error('A wiki query is already running');
  const life = new AbortController();
  const own = { accountId: ownerId(), life };
  running = own;
  const stream = new AnswerStream(tell);
  const signal = AbortSignal.any([life.signal, AbortSignal.timeout(QUERY_TIMEOUT_MS)]);
  let hasChanged = false;
  try {
    await assertCodexReady();
    const model = settingsStorage.get('wiki', 'selectedModelId');
    if (!model) throw new Error('Choose a wiki model on the Wiki page first.');
    const tools = turn.writes
      ? [
          createWikiWriteTool({
            known: await KnownPages.read(),
            signal,
            onChanged: () => {
              hasChanged = true;
            },
          }),
        ]
      : [];
    const { threadId } = await runWikiTurn({
      model,
      threadId: turn.threadId,
      inputText: turn.text,
      freshThreadInputText: turn.freshText,
      effort: selectedWikiEffort() ?? undefined,
      serviceTier: settingsStorage.get('wiki', 'selectedFastMode') ? 'priority' : undefined,
      dynamicTools: tools,
      onEvent: (event) => stream.push(event),
      abortSignal: signal,
    });
    stream.finish();
    return { answer: stream.answer, cancelled: false, hasChanged, threadId };
  } catch (error) {
    if (!signal.aborted) throw error;
    return { answer: stream.answer, cancelled: true, hasChanged };
  } finally {
    running = undefined;
  }
}
