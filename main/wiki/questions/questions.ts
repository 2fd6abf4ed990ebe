/*
 * Runs the agent's turns on the wiki: questions, tidying up, and keeping an answer as a page.
 * `runTurn` is the common path; it takes the single place in `running`, chooses a model, streams
 * events to the asker and frees the place however the turn ends. Questions go on in a thread from
 * `openConversation` and store it afterwards, while turns that write go through `change`, which
 * refuses them during a build and gives them a tool for writing pages instead of a conversation.
 */
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { assertCodexReady } from '#main/models/codex/status.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { WikiQueryEvent, WikiTurnResult } from '#shared/wiki/records.ts';
import { createWikiWriteTool, KnownPages } from '../agent/page-writer.ts';
import { buildArchiveTurnText, buildLintTurnText, buildQueryTurnText } from '../agent/turn-texts.ts';
import { runWikiTurn } from '../agent/wiki-turn.ts';
import { isBuildingWiki } from '../builds/builds.ts';
import { QUERY_TIMEOUT_MS } from '../constants.ts';
import { reconcileWikiModelSelection, selectedWikiEffort, toWikiEffort } from '../model-choice.ts';
import { listWikiModels } from '../status.ts';
import { AnswerStream } from './answer-stream.ts';
import { forgetConversations, forgetThreads, noteThread, openConversation } from './conversations.ts';

/** Asks the agent about the finished wiki, or has it tidy up. One turn at a time, whoever asks. */

export interface WikiAsker {
  tell(event: WikiQueryEvent): void;
  /** Absent: the model that the wiki is built with. */
  readonly modelId?: string | undefined;
  /**
   * Stops the turn from the asker's side; `cancelWikiTurn` and the time limit stop it as well.
   */
  readonly signal?: AbortSignal | undefined;
}

/**
 * One place for the whole program, not one for each account: a turn of one account keeps the
 * others waiting too. The account is noted so that only its own turn gets cancelled.
 */
let running: { readonly accountId: string | null; readonly life: AbortController } | undefined;

const ownerId = () => getAccountOperationContext()?.accountId ?? null;

export const isWikiBusy = (): boolean => running !== undefined;

/** On the wiki's page, where one question follows the other. */
export async function askWiki(question: string, asker: WikiAsker): Promise<WikiTurnResult> {
  const accountId = ownerId();
  // The prefix keeps these keys apart from the chats, which use their session id in the same map.
  // For an account 'u' the key is 'page:u'. No history is given, so edits of a chat play no part
  // here.
  const conversation = openConversation(`page:${accountId ?? ''}`, accountId);
  const result = await runTurn(
    {
      text: buildQueryTurnText(question),
      freshText: buildQueryTurnText(question, true),
      threadId: conversation.threadId,
    },
    asker,
  );
  // After a cancelled turn there is no thread to keep, and the next question goes on from the one
  // known before.
  if (result.threadId) await conversation.keep(result.threadId);
  return result;
}

export const lintWiki = (asker: WikiAsker): Promise<WikiTurnResult> => change(buildLintTurnText(), asker);

/** Keeps an answer as a page. */
export const archiveWikiAnswer = (
  question: string,
  answer: string,
  asker: WikiAsker,
): Promise<WikiTurnResult> => change(buildArchiveTurnText(question, answer), asker);

/** The running account's turn; those of others go on. */
export function cancelWikiTurn(): void {
  // With nothing running the left side is undefined, which never equals an id or null, so the call
  // does nothing.
  if (running?.accountId === ownerId()) running.life.abort();
}

/** The account is being left. */
export function endQuestions(accountId: string): void {
  // This only signals the turn to stop. Forgetting the conversations also raises the count of
  // changes, so a turn that still completes can't store its thread for an account that was left.
  if (running?.accountId === accountId) running.life.abort();
  forgetConversations(accountId);
}

/**
 * Being async, it reports a running build as a rejected promise, as `runTurn` does with its own
 * errors.
 */
async function change(text: string, asker: WikiAsker): Promise<WikiTurnResult> {
  if (isBuildingWiki()) {
    throw new CodedError('wiki_building', 'The wiki is being built. Try again once it is finished.');
  }
  return runTurn({ text, writes: true }, asker);
}

export interface SkillTurn {
  readonly text: string;
  readonly freshText?: string;
  readonly threadId?: string | undefined;
  /** The agent may change pages. Such a turn is part of no conversation. */
  readonly writes?: boolean;
}

/**
 * Nothing is awaited between the check and the taking of `running`, so two calls can't both get
 * through.
 */
export async function runTurn(turn: SkillTurn, asker: WikiAsker): Promise<WikiTurnResult> {
  if (running) throw new CodedError('wiki_busy', 'A wiki query is already running');
  const life = new AbortController();
  running = { accountId: ownerId(), life };
  const stream = new AnswerStream(asker.tell);
  // Whichever comes first ends the turn: a cancel, the time limit, or the asker's own signal.
  const signal = AbortSignal.any([
    life.signal,
    AbortSignal.timeout(QUERY_TIMEOUT_MS),
    ...(asker.signal ? [asker.signal] : []),
  ]);
  // Set only for a thread that this turn has begun, which nothing else will remember if the turn
  // fails.
  let begun: string | undefined;
  let hasChanged = false;
  const onChanged = () => {
    hasChanged = true;
  };
  try {
    // Inside the `try`, so that a Codex that isn't ready still frees the place.
    await assertCodexReady();
    const model = await chooseModel(asker.modelId);
    // The pages are read before the agent starts, and the tool compares with them to spare what
    // others have written since.
    const tools = turn.writes
      ? [createWikiWriteTool({ known: await KnownPages.read(), signal, onChanged })]
      : [];
    const { threadId } = await runWikiTurn({
      ...model,
      threadId: turn.threadId,
      ephemeral: turn.writes,
      inputText: turn.text,
      freshThreadInputText: turn.freshText,
      dynamicTools: tools,
      // Notes a new thread as soon as it has an id, so it can still be deleted after the program
      // has ended. A resumed thread was noted when it began, and a turn that writes is ephemeral.
      onThread(threadId) {
        if (turn.writes || threadId === turn.threadId) return;
        begun = threadId;
        noteThread(threadId);
      },
      onEvent: (event) => stream.push(event),
      abortSignal: signal,
    });
    // Has to come before `answer` is read, because a Codex that marks no final answer shows only
    // now which message was the last.
    stream.finish();
    return { answer: stream.answer, cancelled: false, hasChanged, ...(!turn.writes && { threadId }) };
  } catch (error) {
    // A resumed thread is left alone, as its conversation still points to it.
    if (begun) void forgetThreads([begun]);
    // A stopped turn is a result, not an error: it returns the text so far and whether pages were
    // already changed.
    if (!signal.aborted) throw error;
    return { answer: stream.answer, cancelled: true, hasChanged };
  } finally {
    // Without this, a single failure would have all later turns refused as busy.
    running = undefined;
  }
}

/** With what it is to think: as the user has set it for the wiki's model, as Codex has it for any other. */
async function chooseModel(wanted: string | undefined) {
  const offered = await listWikiModels();
  const { selectedModelId } = reconcileWikiModelSelection(offered);
  const model = wanted ?? selectedModelId;
  if (!model) throw new CodedError('wiki_model_missing', 'Choose a wiki model on the Wiki page first.');
  // The wiki's effort and fast mode were chosen for its own model, so another one gets its usual
  // effort and no service tier.
  if (model !== selectedModelId) {
    const usual = offered.find(({ id }) => id === model)?.defaultReasoningEffort;
    return { model, effort: toWikiEffort(usual) ?? undefined };
  }
  const isFast = settingsStorage.get('wiki', 'selectedFastMode');
  return { model, effort: selectedWikiEffort() ?? undefined, serviceTier: isFast ? 'priority' : undefined };
}
