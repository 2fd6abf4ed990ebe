/*
 * Takes the events of one Codex turn, passes the answer on piece by piece and collects it in
 * `answer`. A message counts as the answer once its phase is `final_answer`; from then on its
 * deltas are told, while those of other messages are dropped. `finish` has to come after the last
 * event, since only then is it certain that no message was marked.
 */
import type { CodexTurnEvent } from '#main/models/codex/turn-events.ts';
import type { WikiQueryEvent } from '#shared/wiki/records.ts';
import { codexEventToWikiActivity } from '../agent/activity.ts';

/** Tells the answer apart from what the agent says while it works. */
export class AnswerStream {
  answer = '';
  readonly #tell: (event: WikiQueryEvent) => void;
  readonly #phases = new Map<string, string | undefined>();
  #answerId: string | undefined;
  /** Of a Codex that doesn't say which message is the answer. */
  #lastMessage = '';

  constructor(tell: (event: WikiQueryEvent) => void) {
    this.#tell = tell;
  }

  push(event: CodexTurnEvent): void {
    switch (event.type) {
      case 'text-start':
        this.#phases.set(event.itemId, event.phase);
        if (event.phase === 'final_answer') this.#begin(event.itemId);
        return;
      case 'text-delta':
        if (event.itemId !== this.#answerId) return;
        this.answer += event.delta;
        this.#tell({ type: 'delta', text: event.delta });
        return;
      case 'text-end': {
        // The end may lack the phase that the start has given.
        const phase = event.phase ?? this.#phases.get(event.itemId);
        if (phase === 'final_answer') {
          this.#begin(event.itemId);
          // The complete text replaces the collected deltas. It isn't told again, or the window
          // would show it twice.
          this.answer = event.text;
        } else if (phase !== 'commentary' && event.text !== '') this.#lastMessage = event.text;
        return;
      }
      default: {
        const activity = codexEventToWikiActivity(event);
        if (activity?.status !== 'running') return;
        this.#tell({ type: 'activity', label: activity.body ?? activity.title });
      }
    }
  }

  finish(): void {
    if (this.#answerId !== undefined || this.#lastMessage === '') return;
    this.answer = this.#lastMessage;
    // Nothing of this message was told before, so it goes out whole, as a single delta.
    this.#tell({ type: 'delta', text: this.answer });
  }

  #begin(itemId: string): void {
    this.#answerId = itemId;
    this.answer = '';
  }
}
