import type { BuilderMessage, ProposedAutomation, ShownBuilderDraft } from '#shared/automations/builder.ts';

/** The conversation in which an automation is made, as the screens beside it read it. */

type AssistantMessage = Extract<BuilderMessage, { role: 'assistant' }>;
export type MessageOf<Kind extends AssistantMessage['kind']> = Extract<AssistantMessage, { kind: Kind }>;

export const isKind =
  <Kind extends AssistantMessage['kind']>(kind: Kind) =>
  (message: BuilderMessage | undefined): message is MessageOf<Kind> =>
    message?.role === 'assistant' && message.kind === kind;

export const isProposal = isKind('automation');

export const asProposal = (automation: ProposedAutomation): BuilderMessage => ({
  role: 'assistant',
  kind: 'automation',
  automation,
});

/** What the screen beside the conversation has to know of it. Places are −1 for what isn't there. */
export interface Asked {
  /** Where the automation was proposed last. */
  proposal: number;
  /** Where the user last asked to save, or to try, that one. */
  save: number;
  try: { at: number; note: string | undefined };
}

export function whatIsAsked(messages: readonly BuilderMessage[]): Asked {
  const proposal = messages.findLastIndex(isProposal);
  const lastOf = (kind: AssistantMessage['kind']) => {
    const place = messages.findLastIndex(isKind(kind));
    return place > proposal ? place : -1;
  };
  const at = lastOf('try');
  const request = messages[at];
  return {
    proposal,
    save: lastOf('register'),
    try: { at, note: isKind('try')(request) ? request.note : undefined },
  };
}

/** Nothing where no try was asked for. */
export function withRun(
  messages: readonly BuilderMessage[],
  place: number,
  runId: string,
): readonly BuilderMessage[] | undefined {
  const request = messages[place];
  return isKind('try')(request) ? messages.with(place, { ...request, runId }) : undefined;
}

const isSameAutomation = (one: ProposedAutomation, other: ProposedAutomation): boolean =>
  one.name === other.name &&
  one.trigger === other.trigger &&
  JSON.stringify(one.program) === JSON.stringify(other.program);

/** A conversation goes on where it ended, but with the automation as it is stored by now. */
export function startingChat(
  draft: Pick<ShownBuilderDraft, 'messages'> | undefined,
  saved: ProposedAutomation | undefined,
): readonly BuilderMessage[] {
  const messages = draft?.messages ?? [];
  if (!saved) return messages;
  const place = messages.findLastIndex(isProposal);
  const last = messages[place];
  if (!isProposal(last)) return [...messages, asProposal(saved)];
  return isSameAutomation(last.automation, saved) ? messages : messages.with(place, asProposal(saved));
}
