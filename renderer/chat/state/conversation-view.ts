import type { VirtualItem } from '@tanstack/react-virtual';

/** How a chat was left: who comes back finds the same place, and the same steps open. */
export class ConversationView {
  /** Absent: at its end. */
  offset: number | undefined;
  /** The user has just asked something, and wants to see it with its answer. */
  hasAsked = false;
  measurements: VirtualItem[] = [];
  readonly #choices = new Map<string, Map<string, boolean>>();

  choicesOf(messageId: string): Map<string, boolean> {
    let choices = this.#choices.get(messageId);
    if (!choices) {
      choices = new Map();
      this.#choices.set(messageId, choices);
    }
    return choices;
  }
}
