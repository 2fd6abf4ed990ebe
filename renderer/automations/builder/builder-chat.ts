import type { AccountClient } from '#bridge/client/api.ts';
import type {
  BuilderContext,
  BuilderLookup,
  BuilderMessage,
  ProposedAutomation,
  ShownBuilderDraft,
} from '#shared/automations/builder.ts';
import { isRequest } from '../composer/request-text.ts';
import { asProposal, isProposal, startingChat, withRun } from './chat-messages.ts';

export interface BuilderChatState {
  readonly messages: readonly BuilderMessage[];
  /** What the user is writing. */
  readonly input: string;
  /** The answer that is on its way, and what was looked up for it so far. */
  readonly turn: { readonly startedAt: number; readonly lookups: readonly BuilderLookup[] } | undefined;
  readonly hasFailed: boolean;
  /** The runs of the tries since the conversation was opened. */
  readonly triedIds: readonly string[];
}

export interface BuilderChatStart {
  readonly context: BuilderContext;
  /** The saved automation that is being changed. */
  readonly editing?: { readonly id: string; readonly automation: ProposedAutomation } | undefined;
  /** The conversation that goes on. */
  readonly draft?: ShownBuilderDraft | undefined;
}

type PickedAnswer = Pick<Extract<BuilderMessage, { role: 'user' }>, 'choice' | 'recommendedFromHere'>;

/** The conversation in which an automation is made. It is kept after each change, to go on another time. */
export class BuilderChat {
  /** Stays the same each time that the conversation is opened. */
  readonly id: string;
  readonly context: BuilderContext;
  readonly #automations: AccountClient['automations'];
  /** It is kept as that automation's from then on. */
  #automationId: string | undefined;
  readonly #listeners = new Set<() => void>();
  #editing: ProposedAutomation | undefined;
  #state: BuilderChatState;
  /** Tells the running turn from those that were stopped, whose answers nobody waits for. */
  #turns = 0;
  #hasLeft = false;

  constructor(automations: AccountClient['automations'], { context, editing, draft }: BuilderChatStart) {
    this.#automations = automations;
    this.context = context;
    this.id = draft?.id ?? crypto.randomUUID();
    this.#automationId = editing?.id;
    this.#editing = editing?.automation;
    this.#state = {
      messages: startingChat(draft, editing?.automation),
      input: '',
      turn: undefined,
      hasFailed: false,
      triedIds: [],
    };
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  readonly getState = (): BuilderChatState => this.#state;

  /** Sends the first request, or has the last one answered whose answer never came. */
  open(request?: string): void {
    this.#hasLeft = false;
    if (request) this.send(request);
    else if (this.#state.messages.at(-1)?.role === 'user') void this.answer();
  }

  /** Nobody is there any more to read an answer. What was asked is answered when the conversation is opened again. */
  leave(): void {
    this.#hasLeft = true;
    if (this.#state.turn) this.#endTurn();
  }

  type(input: string): void {
    this.#set({ input });
  }

  send(text: string, picked?: PickedAnswer): void {
    const request = text.trim();
    const { turn, input, messages } = this.#state;
    if (turn || !isRequest(request)) return;
    // Whoever picks an answer keeps what they were writing.
    if (input.trim() === request) this.#set({ input: '' });
    this.#say([...messages, { role: 'user', text: request, ...picked }]);
    void this.answer();
  }

  /** Has the conversation answered as it is. */
  async answer(): Promise<void> {
    const turn = ++this.#turns;
    const startedAt = Date.now();
    const isOver = () => turn !== this.#turns;
    this.#set({ turn: { startedAt, lookups: [] }, hasFailed: false });
    const stopHearing = this.#automations.onBuilderLookups((lookups) => {
      if (!isOver()) this.#set({ turn: { startedAt, lookups } });
    });
    try {
      const { lookups, reply } = await this.#automations.buildTurn([...this.#state.messages], {
        ...this.context,
        ...(this.#editing && { editing: this.#editing }),
      });
      if (isOver()) return;
      const seconds = (Date.now() - startedAt) / 1000;
      const looked: BuilderMessage[] =
        lookups.length > 0 ? [{ role: 'assistant', kind: 'lookups', lookups, seconds }] : [];
      // The steps may have been changed meanwhile.
      this.#say([...this.#state.messages, ...looked, reply]);
    } catch (error) {
      if (isOver()) return;
      console.error('The automation builder failed:', error);
      this.#set({ hasFailed: true });
    } finally {
      stopHearing();
      if (!isOver()) this.#set({ turn: undefined });
    }
  }

  /** Gives the user the request back that was being answered. */
  stop(): void {
    const { turn, messages, input } = this.#state;
    if (!turn) return;
    this.#endTurn();
    const last = messages.at(-1);
    if (last?.role !== 'user') return;
    this.#set({ input: [last.text, input].filter(Boolean).join('\n') });
    this.#say(messages.slice(0, -1));
    // Else the request would be sent again when the conversation is opened the next time.
    if (!this.#hasRequest) {
      this.#automations
        .deleteBuilderDraft(this.id)
        .catch((error) => console.error('Deleting an emptied chat about an automation failed:', error));
    }
  }

  /** The user has changed what was proposed last. */
  changeProposal(automation: ProposedAutomation): void {
    const { messages } = this.#state;
    const place = messages.findLastIndex(isProposal);
    if (place >= 0) this.#say(messages.with(place, asProposal(automation)));
  }

  /** The saved automation has got another name: saving its steps keeps it. */
  rename(name: string): void {
    if (!this.#editing || this.#editing.name === name) return;
    this.#editing = { ...this.#editing, name };
    const proposal = this.#state.messages.findLast(isProposal);
    if (proposal) this.changeProposal({ ...proposal.automation, name });
  }

  /** A try that was asked for in the conversation has run. */
  noteTry(place: number, runId: string): void {
    const { messages, triedIds } = this.#state;
    if (this.#hasLeft) {
      this.#noteLateTry(place, runId).catch((error) =>
        console.error('Keeping a try of an automation failed:', error),
      );
      return;
    }
    this.#set({ triedIds: [...triedIds, runId] });
    const noted = withRun(messages, place, runId);
    if (noted) this.#say(noted);
  }

  /** The conversation may have gone on since, or be deleted. */
  async #noteLateTry(place: number, runId: string): Promise<void> {
    const kept = (await this.#automations.listBuilderDrafts()).find(({ id }) => id === this.id);
    const messages = kept && withRun(kept.messages, place, runId);
    if (messages) await this.#automations.saveBuilderDraft({ ...kept, messages });
  }

  /** The conversation opens again with the automation that it has made. */
  async keepFor(automationId: string): Promise<void> {
    // A try that still runs is noted later.
    this.#automationId = automationId;
    try {
      await this.#keep();
    } catch (error) {
      console.error('Keeping the making chat failed:', error);
    }
  }

  get #hasRequest(): boolean {
    return this.#state.messages.some(({ role }) => role === 'user');
  }

  #endTurn(): void {
    this.#turns++;
    this.#set({ turn: undefined });
    this.#automations
      .stopTurn()
      .catch((error) => console.error('Stopping the automation builder failed:', error));
  }

  #say(messages: readonly BuilderMessage[]): void {
    this.#set({ messages });
    if (!this.#hasRequest) return;
    this.#keep().catch((error) => console.error('Keeping the chat about an automation failed:', error));
  }

  #keep(): Promise<void> {
    const { messages } = this.#state;
    return this.#automations.saveBuilderDraft({
      id: this.id,
      context: this.context,
      messages,
      automationId: this.#automationId,
    });
  }

  #set(change: Partial<BuilderChatState>): void {
    this.#state = { ...this.#state, ...change };
    for (const tell of this.#listeners) tell();
  }
}
