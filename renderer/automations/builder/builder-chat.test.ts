import { expect, test, vi } from 'vitest';
import type { AccountClient } from '#bridge/client/api.ts';
import type { BuilderMessage, BuilderTurn, ShownBuilderDraft } from '#shared/automations/builder.ts';
import { BuilderChat, type BuilderChatStart } from './builder-chat.ts';
import { asProposal, startingChat, whatIsAsked } from './chat-messages.ts';

/**
 * The label ends up in the one step, so two proposals with the same name and other labels differ
 * in their program alone.
 */
const proposal = (name: string, label = 'Tell') =>
  ({
    name,
    trigger: 'summary.saved',
    summary: '',
    program: { steps: [{ kind: 'ai', id: 's1', label, instruction: 'Tell' }] },
  }) as const;
const user = (text: string): BuilderMessage => ({ role: 'user', text });
const say = (text: string): BuilderTurn => ({
  lookups: [],
  reply: { role: 'assistant', kind: 'text', text },
});

/** A conversation with a core whose answers the test gives. */
function open(start: Partial<BuilderChatStart> = {}) {
  const kept = new Map<string, ShownBuilderDraft>();
  const turns: PromiseWithResolvers<BuilderTurn>[] = [];
  const automations = {
    onBuilderLookups: () => () => {},
    // Each call leaves a pending promise behind, which holds the chat in its turn until a test
    // resolves it.
    buildTurn: () => {
      const turn = Promise.withResolvers<BuilderTurn>();
      turns.push(turn);
      return turn.promise;
    },
    stopTurn: async () => {},
    listBuilderDrafts: async () => [...kept.values()],
    saveBuilderDraft: async (draft: ShownBuilderDraft) => void kept.set(draft.id, draft),
    deleteBuilderDraft: async (id: string) => void kept.delete(id),
  } as unknown as AccountClient['automations'];
  const chat = new BuilderChat(automations, { context: { scope: { kind: 'personal' } }, ...start });
  // Settles the newest turn, then waits until the chat has cleared its turn. BuilderChat does that
  // after adding the reply, so the messages are complete once this returns.
  const answer = async (turn: BuilderTurn) => {
    turns.at(-1)?.resolve(turn);
    await vi.waitFor(() => expect(chat.getState().turn).toBeUndefined());
  };
  return { chat, kept, turns, answer };
}

test('steps that are changed while the model works stay changed', async () => {
  const { chat, kept, answer } = open();
  chat.send('Tell the class');
  await answer({ lookups: [], reply: asProposal(proposal('Tell')) as BuilderTurn['reply'] });
  chat.send('Is that all?');
  chat.changeProposal(proposal('Tell', 'changed'));
  await answer(say('Yes.'));
  const { messages } = chat.getState();
  expect(messages[1]).toEqual(asProposal(proposal('Tell', 'changed')));
  // Request, changed proposal, second request and answer: the empty lookups add no message of
  // their own.
  expect(messages).toHaveLength(4);
  expect([...kept.values()]).toMatchObject([{ messages }]);
});

test('a request that is taken back stands before what was typed meanwhile, and is not answered later', async () => {
  const { chat, kept, turns } = open({
    editing: { id: 'a1', automation: proposal('Tell') },
  });
  chat.type('Tell Bea');
  chat.send('Tell Bea');
  // The request equals the input, so sending empties the field, and the draft is kept before any
  // answer has come.
  expect([chat.getState().input, kept.size]).toEqual(['', 1]);
  chat.type('and Ann');
  chat.stop();
  // Stopping has raised the chat's turn count, so this late answer belongs to a turn that is over
  // and is dropped.
  turns[0]?.resolve(say('Done.'));
  await turns[0]?.promise;
  expect(chat.getState()).toMatchObject({ input: 'Tell Bea\nand Ann', messages: [{ kind: 'automation' }] });
  // Without the request only the proposal is left, and a chat in which the user has said nothing
  // is not kept.
  expect(kept.size).toBe(0);
});

test('a try that ends after the conversation was left is noted in what that has become', async () => {
  const { chat, kept, answer } = open();
  chat.send('Tell the class, and try it');
  await answer({ lookups: [], reply: { role: 'assistant', kind: 'try' } });
  await chat.keepFor('a1');
  chat.leave();
  const [[id = '', draft] = []] = kept;
  // The kept draft now has a message that this chat object lacks. Writing the object's own
  // messages back would lose it.
  kept.set(id, { ...draft, messages: [...(draft?.messages ?? []), user('Thanks')] } as ShownBuilderDraft);
  chat.noteTry(1, 'run');
  await vi.waitFor(() => expect(kept.get(id)?.messages[1]).toMatchObject({ kind: 'try', runId: 'run' }));
  expect(kept.get(id)).toMatchObject({ automationId: 'a1', messages: [{}, {}, user('Thanks')] });
  kept.clear();
  chat.noteTry(1, 'again');
  // Lets the pending promises run out first; otherwise the check could pass before a wrong save
  // had happened.
  await new Promise(setImmediate);
  expect(kept.size).toBe(0);
});

test('an automation that gets another name keeps the steps that were changed but not saved', () => {
  const { chat } = open({ editing: { id: 'a1', automation: proposal('Tell') } });
  chat.changeProposal(proposal('Tell', 'changed'));
  chat.rename('Tell everybody');
  expect(chat.getState().messages).toEqual([asProposal(proposal('Tell everybody', 'changed'))]);
});

test('a conversation opens with the automation as it is stored by now', () => {
  const messages = [user('Tell'), asProposal(proposal('Old')), user('Thanks')];
  const saved = proposal('New');
  expect(startingChat({ messages }, saved)).toEqual([messages[0], asProposal(saved), messages[2]]);
  expect(startingChat({ messages: [user('Tell')] }, saved)).toEqual([user('Tell'), asProposal(saved)]);
  expect(startingChat(undefined, saved)).toEqual([asProposal(saved)]);
  // The very same array comes back when there is no saved automation to put in.
  expect(startingChat({ messages }, undefined)).toBe(messages);
});

test('what was asked of an earlier proposal is not asked of the next one', () => {
  const register: BuilderMessage = { role: 'assistant', kind: 'register' };
  const tries: BuilderMessage = { role: 'assistant', kind: 'try', note: 'Waves' };
  const messages = [asProposal(proposal('Tell')), register, tries];
  expect(whatIsAsked(messages)).toEqual({ proposal: 0, save: 1, try: { at: 2, note: 'Waves' } });
  // The new proposal stands at 3, so the requests at 1 and 2 lie before it and count as −1.
  expect(whatIsAsked([...messages, asProposal(proposal('Tell'))])).toEqual({
    proposal: 3,
    save: -1,
    try: { at: -1, note: undefined },
  });
});
