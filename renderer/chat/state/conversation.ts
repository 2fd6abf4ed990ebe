import { Chat } from '@ai-sdk/react';
import { replaceEqualDeep } from '@tanstack/react-query';
import { lastAssistantMessageIsCompleteWithApprovalResponses } from 'ai';
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import { classifyAnalyticsError } from '#shared/analytics-error.ts';
import {
  type ChatImage,
  type ChatMessagePart,
  type ChatUiMessage,
  getMessageAttachments,
  getMessageText,
  isToolPart,
  type NoteAttachment,
} from '#shared/chat/message.ts';
import { type FailureDetails, failureDetails } from '#shared/coded-error.ts';
import { ConversationView } from './conversation-view.ts';
import { BridgeChatTransport, type ChatApi, type TurnOptions } from './transport.ts';

/** Asks for the rest of an answer that was cut off. The chat shows no such question. */
const CONTINUE_PROMPT =
  'Continue from exactly where the interrupted response stopped. Do not repeat content that was already provided.';

/** What a user can put into a question. */
export interface Question {
  text: string;
  images: readonly ChatImage[];
  notes: readonly NoteAttachment[];
}

export interface AnswerFailureDetails extends FailureDetails {
  /** That was asked. */
  readonly modelId?: string | undefined;
}

export interface ConversationState {
  /** Whether its stored messages have been read. */
  readonly phase: 'loading' | 'ready' | 'failed';
  /** Why the last answer failed, until the user has dealt with it. */
  readonly failure?: AnswerFailureDetails | undefined;
  /** The last answer failed, whether or not the user still sees why: its question may stand nowhere else than here. */
  readonly hasFailed?: boolean;
}

interface Answer {
  readonly modelId: string;
  readonly startedAt: number;
  isStopped: boolean;
  /** What was there when the question was asked again. */
  readonly before: ChatUiMessage[] | undefined;
}

/**
 * One chat as this window has it. It lives on without a screen, so an answer is written to its end, whatever the user
 * looks at meanwhile.
 */
export class Conversation {
  readonly sessionId: string;
  readonly chat: Chat<ChatUiMessage>;
  readonly view = new ConversationView();
  readonly #api: ChatApi;
  readonly #transport: BridgeChatTransport;
  readonly #onActivity: () => void;
  readonly #listeners = new Set<() => void>();
  #state: ConversationState = { phase: 'loading' };
  #answer: Answer | undefined;
  /** How many answers have begun here: what was read before one is old after it. */
  #answers = 0;
  #isTakingBack = false;

  constructor(api: ChatApi, sessionId: string, onActivity: () => void = () => {}) {
    this.sessionId = sessionId;
    this.#api = api;
    this.#onActivity = onActivity;
    this.#transport = new BridgeChatTransport(api, sessionId, (turn) => {
      // An answer that goes on after the user's yes or no.
      if (!this.#answer) this.#begin(turn);
    });
    this.chat = new Chat<ChatUiMessage>({
      id: sessionId,
      generateId: () => crypto.randomUUID(),
      transport: this.#transport,
      // The answer goes on once every card of it has its yes or no.
      sendAutomaticallyWhen: lastAssistantMessageIsCompleteWithApprovalResponses,
      onError: (error) => this.#failed(error),
      onFinish: ({ isError }) => this.#ended(isError),
    });
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  readonly getState = (): ConversationState => this.#state;

  get isAnswering(): boolean {
    return this.#answer !== undefined;
  }

  /** A screen shows it, or an answer is on its way. */
  get isInUse(): boolean {
    return this.isAnswering || this.#listeners.size > 0;
  }

  /** Settles once its stored messages are there, and fails when they can't be read. */
  async opened(): Promise<void> {
    if (this.#state.phase !== 'ready') await this.refresh();
    if (this.#state.phase !== 'ready') throw new Error('The chat could not be read');
  }

  /** Reads what is stored; others may have written into the chat. */
  async refresh(): Promise<void> {
    const answers = this.#answers;
    try {
      const stored = await this.#api.getUiMessages(this.sessionId);
      // What an answer changes is read once it is stored.
      if (this.isAnswering || answers !== this.#answers) return;
      this.#takeIn(stored);
      this.#set({ phase: 'ready' });
    } catch (error) {
      console.error('[Chat] A chat could not be read:', error);
      if (this.#state.phase === 'loading') this.#set({ phase: 'failed' });
    }
  }

  /** The question stands in the chat when this returns; the answer follows. False while another one is being written. */
  ask({ text, images, notes }: Question, turn: TurnOptions = {}): boolean {
    if (this.isAnswering) return false;
    const words = text.trim();
    void trackProductEvent('chat_message_sent', {
      model: turn.modelId || 'unknown',
      mention_count: notes.length,
      input_characters: words.length,
    });
    const parts: ChatMessagePart[] = [
      ...images.map((data) => ({ type: 'data-image' as const, data })),
      ...(words === '' ? [] : [{ type: 'text' as const, text: words }]),
      ...notes.map((data) => ({ type: 'data-note-attachment' as const, id: `note-${data.noteId}`, data })),
    ];
    this.#send(parts, turn, notes.length > 0 ? { attachments: [...notes] } : {});
    return true;
  }

  /** Has the wiki keep an answer. The chat shows `text` as what the user has asked for. */
  archive(text: string, answerId: string, turn: TurnOptions): void {
    this.#send([{ type: 'text', text }], turn, { wikiAction: 'archive', wikiAnswerId: answerId });
  }

  /** Has the last answer, which was cut off, written to its end. */
  goOn(turn: TurnOptions): void {
    const last = this.chat.lastMessage;
    if (last?.role !== 'assistant') this.answerAgain(turn);
    else {
      const resumeOfMessageId = last.metadata?.dbId ?? last.id;
      this.#send([{ type: 'text', text: CONTINUE_PROMPT }], turn, { resumeOfMessageId });
    }
  }

  #send(parts: ChatMessagePart[], turn: TurnOptions, more: ChatUiMessage['metadata']): void {
    if (this.isAnswering) return;
    this.view.hasAsked = true;
    this.#begin(turn);
    const { modelId, maxMode = false } = turn;
    const metadata: ChatUiMessage['metadata'] = {
      ...more,
      createdAt: new Date().toISOString(),
      ...(modelId && { modelId }),
      maxMode,
    };
    this.chat.messages = this.chat.messages.map(withoutWaitingCalls);
    void this.chat.sendMessage({ parts, metadata }, { body: { ...turn, maxMode } });
  }

  /** Asks the last question once more. The old answer comes back when there is none to take its place. */
  answerAgain(turn: TurnOptions): void {
    const { messages } = this.chat;
    const place = messages.findLastIndex(({ role }) => role === 'user');
    const question = messages[place];
    if (this.isAnswering || !question) return;
    void trackProductEvent('chat_response_regenerated', {
      model: turn.modelId || 'unknown',
      after_error: this.#state.failure !== undefined,
    });
    // It may be stopped this time.
    const { hasFailed: _, ...about } = question.metadata ?? {};
    this.#begin(turn, messages.with(place, { ...question, metadata: about }));
    const { modelId, maxMode = false } = turn;
    const metadata = {
      ...about,
      createdAt: new Date().toISOString(),
      ...(modelId && { modelId }),
      maxMode,
    };
    this.chat.messages = [...messages.slice(0, place), { ...question, metadata }];
    void this.chat.regenerate({ body: { ...turn, maxMode } });
  }

  /** The user's yes or no to a call that waits for it. */
  answerApproval(approvalId: string, approved: boolean, turn: TurnOptions): void {
    void this.chat.addToolApprovalResponse({ id: approvalId, approved, options: { body: { ...turn } } });
  }

  async stop(): Promise<void> {
    if (this.#answer) this.#answer.isStopped = true;
    // It may have ended this very moment.
    if (!(await this.#transport.stop())) await this.chat.stop();
  }

  /** Takes the last question out of the chat, with what there is of an answer to it. A second press meanwhile does nothing. */
  async takeBack(): Promise<Question | undefined> {
    if (this.#isTakingBack) return undefined;
    this.#isTakingBack = true;
    try {
      return await this.#takeBackLast();
    } finally {
      this.#isTakingBack = false;
    }
  }

  async #takeBackLast(): Promise<Question | undefined> {
    const { messages } = this.chat;
    const place = findInterruptedQuestion(messages);
    const question = messages[place];
    if (this.isAnswering || !question) return undefined;
    const answerId = messages[place + 1]?.metadata?.dbId;
    // A question that failed at once was never stored, and an older one mustn't go in its place.
    if (answerId || (await this.#countStoredQuestions()) === countQuestions(messages)) {
      await this.#api.deleteLastAbortedMessages(this.sessionId, answerId);
    }
    this.chat.messages = messages.slice(0, place);
    this.#set({ failure: undefined });
    return {
      text: getMessageText(question),
      images: question.parts.flatMap((part) => (part.type === 'data-image' ? part.data : [])),
      notes: getMessageAttachments(question),
    };
  }

  dismissFailure(): void {
    this.#set({ failure: undefined });
  }

  async #countStoredQuestions(): Promise<number> {
    return countQuestions(await this.#api.getUiMessages(this.sessionId));
  }

  #begin({ modelId }: TurnOptions, before?: ChatUiMessage[]): void {
    this.#answers++;
    this.#answer = { modelId: modelId || 'unknown', startedAt: performance.now(), isStopped: false, before };
    this.#set({ failure: undefined, hasFailed: false });
    this.#onActivity();
  }

  #failed(error: Error): void {
    const failure = this.#transport.failure ?? failureDetails(error);
    console.error('[Chat] An answer failed:', failure.error);
    this.#set({ failure: { ...failure, modelId: this.#answer?.modelId }, hasFailed: true });
  }

  #ended(isError: boolean): void {
    const answer = this.#answer;
    this.#answer = undefined;
    const { messages } = this.chat;
    const last = messages.at(-1);
    const isAnswer = last?.role === 'assistant';
    if (answer?.before && !(isAnswer && last.parts.some(isWordOrCall))) this.chat.messages = answer.before;
    // The core stores no answer without content either.
    else if (isAnswer && !last.parts.some(isContent)) this.chat.messages = messages.slice(0, -1);
    if (answer) this.#track(answer, isError, isAnswer ? last : undefined);
    this.#onActivity();
    // Of calls that were under way only the core knows what came of them, and which answers the wiki has kept.
    if (isError || last?.metadata?.wikiAction) void this.refresh();
  }

  #track(
    { modelId, startedAt, isStopped }: Answer,
    isError: boolean,
    message: ChatUiMessage | undefined,
  ): void {
    const about = { model: modelId, latency_ms: Math.max(0, Math.round(performance.now() - startedAt)) };
    if (isError) {
      const kind = classifyAnalyticsError(this.#state.failure?.error);
      const quota_exceeded = kind === 'rate_limit';
      void trackProductEvent('chat_response_failed', { ...about, error_kind: kind, quota_exceeded });
      return;
    }
    const output_characters = message ? getMessageText(message).length : 0;
    if (isStopped) void trackProductEvent('chat_response_cancelled', { ...about, output_characters });
    else {
      const tool_call_count = message?.parts.filter(isToolPart).length ?? 0;
      void trackProductEvent('chat_response_completed', { ...about, output_characters, tool_call_count });
    }
  }

  /** A message keeps the id under which it is drawn: the stored one has another. */
  #takeIn(stored: readonly ChatUiMessage[]): void {
    const shown = this.chat.messages;
    const messages = stored.map((message, place) => {
      const own = shown[place];
      return own && isSameMessage(own, message) ? replaceEqualDeep(own, { ...message, id: own.id }) : message;
    });
    const unsaved = this.#state.hasFailed && shown.length > stored.length ? shown.slice(stored.length) : [];
    if (unsaved[0]?.role === 'user' && !unsaved[0].metadata?.dbId) messages.push(...unsaved);
    const isSame =
      messages.length === shown.length && messages.every((message, place) => message === shown[place]);
    if (!isSame) this.chat.messages = messages;
  }

  #set(change: Partial<ConversationState>): void {
    this.#state = { ...this.#state, ...change };
    for (const listener of this.#listeners) listener();
  }
}

const isWordOrCall = (part: ChatMessagePart) =>
  (part.type === 'text' && part.text.trim() !== '') || isToolPart(part);

const isContent = (part: ChatMessagePart) =>
  isWordOrCall(part) || (part.type === 'reasoning' && part.text.trim() !== '');

const countQuestions = (messages: readonly ChatUiMessage[]) =>
  messages.filter(({ role }) => role === 'user').length;

function isSameMessage(one: ChatUiMessage, other: ChatUiMessage): boolean {
  if (one.role !== other.role) return false;
  const [id, otherId] = [one.metadata?.dbId, other.metadata?.dbId];
  return id && otherId ? id === otherId : getMessageText(one) === getMessageText(other);
}

/** Who asks something else has said no to what still waited for a yes. The core takes it so, too. */
function withoutWaitingCalls(message: ChatUiMessage): ChatUiMessage {
  const isWaiting = (part: ChatMessagePart) => isToolPart(part) && part.state === 'approval-requested';
  if (!message.parts.some(isWaiting)) return message;
  const parts = message.parts.map((part) => {
    if (!isToolPart(part) || part.state !== 'approval-requested') return part;
    const approval = { ...part.approval, approved: false as const };
    return { ...part, state: 'output-denied' as const, approval };
  });
  return { ...message, parts };
}

/** The place of a question that can be taken back: nothing has answered it, or only a part of an answer. Else -1. */
export function findInterruptedQuestion(messages: readonly ChatUiMessage[]): number {
  const last = messages.at(-1);
  const place = last?.role === 'user' ? messages.length - 1 : messages.length - 2;
  const question = messages[place];
  const isInterrupted = last?.role === 'user' || last?.metadata?.isAborted === true;
  const isOwn = question?.role === 'user' && question.metadata?.resumeOfMessageId === undefined;
  return isInterrupted && isOwn ? place : -1;
}
