/*
 * Lets a user build or change an automation by conversation, with the proposed steps shown beside
 * it. One chat object, made when the screen appears, owns the messages, the typed input and the
 * running turn; the components read its state through a subscription and call its methods to
 * change it. The latest proposal among the messages becomes the card at the right, and changes
 * made on that card go back into the chat. What the card has to say to the conversation is placed
 * into an element at the end of the log.
 */
import { useQuery } from '@tanstack/react-query';
import {
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { useTranslation } from 'react-i18next';
import { useTurnSeconds } from '#renderer/chat/steps/use-turn-seconds.ts';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { isComposing } from '#renderer/kit/composing.ts';
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '#renderer/kit/resizable.tsx';
import { StatusShimmer } from '#renderer/kit/status-shimmer.tsx';
import type { BuilderContext, ProposedAutomation, ShownBuilderDraft } from '#shared/automations/builder.ts';
import type { Automation, AutomationRun } from '#shared/automations/runs.ts';
import { BuiltCard } from '../card/built-card.tsx';
import { AutomationComposer } from '../composer/automation-composer.tsx';
import { isRequest } from '../composer/request-text.ts';
import { runsRead } from '../reads/automation-reads.ts';
import { BuilderChat, type BuilderChatState } from './builder-chat.ts';
import { BuilderLookups } from './builder-lookups.tsx';
import { ChatMessage } from './chat-message.tsx';
import { isKind, isProposal, whatIsAsked } from './chat-messages.ts';

/** A saved automation that is being changed, and whether it is on once it is saved. */
export interface EditedAutomation {
  id: string;
  /**
   * Handed on to the card. For an automation that is still being made, the card gets true instead.
   */
  enabled: boolean;
  automation: ProposedAutomation;
}

interface AutomationBuilderProps {
  context: BuilderContext;
  /**
   * Absent when a new automation is made. Only its name is followed while the screen is open; the
   * chat takes the rest once, at the start.
   */
  editing?: EditedAutomation;
  /**
   * Read once, when the chat is opened; a later value has no effect.
   */
  initialRequest?: string | undefined;
  draft?: ShownBuilderDraft | undefined;
  onSaved: (automation: Automation) => void;
  /** The last run of the saved automation, when it stopped short. */
  failedRun?: AutomationRun | undefined;
  /** Shown under the steps. */
  flowBelow?: ReactNode;
}

/** Where an automation is made, or changed: at the left one says what should happen, at the right stand its steps. */
export function AutomationBuilder({
  context,
  editing,
  initialRequest,
  draft,
  onSaved,
  failedRun,
  flowBelow,
}: AutomationBuilderProps) {
  const { t } = useTranslation('common');
  const { automations } = useAccountDataApi();
  // The initializer runs only on mount, so another context, automation or draft doesn't reach this
  // chat. To switch to another one the component has to be mounted anew, for instance with another
  // key.
  const [chat] = useState(() => new BuilderChat(automations, { context, editing, draft }));
  // Both are passed as bare functions, so they have to work without a receiver. React also needs
  // getState to return the same object while nothing has changed, or it would render without end.
  const state = useSyncExternalStore(chat.subscribe, chat.getState);
  const field = useRef<HTMLTextAreaElement>(null);
  // What the steps say to the conversation stands at its end.
  const [tryPlace, setTryPlace] = useState<HTMLElement | null>(null);
  const log = useRef<HTMLDivElement>(null);
  // Waits a frame so that what was just added has its height before the log scrolls. It returns
  // nothing, since it also serves as an effect, where a returned value would be taken for a
  // cleanup.
  const showEnd = useCallback(() => {
    requestAnimationFrame(() => log.current?.scrollTo({ top: log.current.scrollHeight, behavior: 'smooth' }));
  }, []);

  // An effect event reads the current request without making it a dependency, so another request
  // doesn't leave and reopen the chat.
  const open = useEffectEvent(() => chat.open(initialRequest));
  useEffect(() => {
    open();
    return () => chat.leave();
  }, [chat]);
  // Taken out as a string so that the effect below runs for another name, not for each new editing
  // object with the same one.
  const name = editing?.automation.name;
  useEffect(() => {
    if (name !== undefined) chat.rename(name);
  }, [chat, name]);
  useEffect(() => {
    // The dialog around it first takes the focus itself.
    const frame = requestAnimationFrame(() => field.current?.focus());
    // Keeps a screen that closes within that first frame from still asking for the focus.
    return () => cancelAnimationFrame(frame);
  }, []);
  const { messages, turn } = state;
  // A turn exists just while an answer is being worked on; the waiting texts, the composer and the
  // Escape key all go by it.
  const isBusy = turn !== undefined;
  const lookupCount = turn?.lookups.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them adds something at the end
  useEffect(showEnd, [messages.length, isBusy, lookupCount]);
  const panel = useStopOnEscape(isBusy, () => chat.stop());
  // biome-ignore lint/correctness/useExhaustiveDependencies: answers that were pressed are gone with the next message
  useEffect(() => {
    // True when the focused element is the panel or something around it. When a pressed answer
    // button vanishes, the focus falls to the body, which contains the panel, so the reply field
    // gets it. Somebody typing in a field of a step keeps the focus, as that field doesn't contain
    // the panel.
    const isFree = document.activeElement?.contains(panel.current);
    if (isFree) field.current?.focus();
  }, [messages.length]);

  const asked = whatIsAsked(messages);
  // The latest proposal by its place among the messages. Unless one stands there, the right side
  // shows only the waiting text.
  const proposal = messages[asked.proposal];
  return (
    <div ref={panel} className="flex min-h-0 flex-1">
      <ResizablePanelGroup direction="horizontal" autoSaveId="automation-builder">
        <ResizablePanel defaultSize={50} minSize={30} className="flex flex-col">
          <div ref={log} role="log" className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-5 py-4">
            <Messages chat={chat} state={state} latest={asked.proposal} isEditing={editing !== undefined} />
            <div ref={setTryPlace} className="flex flex-col gap-3 empty:hidden" />
            {turn && <Working turn={turn} />}
            {state.hasFailed && (
              <div role="alert" className="flex items-center gap-3 text-destructive text-sm">
                {t('automationBuilderFailed')}
                <Button size="sm" variant="outline" onClick={() => void chat.answer()}>
                  {t('automationRetry')}
                </Button>
              </div>
            )}
          </div>
          <div className="px-5 pb-4">
            <Reply chat={chat} state={state} fieldRef={field} isEditing={editing !== undefined} />
          </div>
        </ResizablePanel>
        <ResizableHandle withHandle />
        <ResizablePanel
          defaultSize={50}
          minSize={30}
          className="flex flex-col gap-5 overflow-y-auto! px-5 py-4"
        >
          {isProposal(proposal) ? (
            <>
              <BuiltCard
                automation={proposal.automation}
                context={chat.context}
                tryId={chat.id}
                editingId={editing?.id}
                enabled={editing?.enabled ?? true}
                failedRun={failedRun}
                chat={tryPlace}
                saveAsked={asked.save}
                tryAsked={asked.try}
                onTried={(place, runId) => chat.noteTry(place, runId)}
                onChange={(automation) => chat.changeProposal(automation)}
                onGrow={showEnd}
                onSaved={async (saved) => {
                  // A new automation has an id only now, so the chat is tied to it here, before
                  // the caller hears of the save. An edited one was known to the chat from the
                  // start.
                  if (!editing) await chat.keepFor(saved.id);
                  onSaved(saved);
                }}
              />
              {flowBelow}
            </>
          ) : (
            <div className="flex min-h-40 flex-1 items-center justify-center rounded-xl border border-dashed p-6 text-center text-muted-foreground text-sm">
              {isBusy ? (
                <StatusShimmer>{t('automationBuilderFlowPending')}</StatusShimmer>
              ) : (
                t('automationBuilderFlowPending')
              )}
            </div>
          )}
        </ResizablePanel>
      </ResizablePanelGroup>
    </div>
  );
}

function Messages({
  chat,
  state: { messages, turn, triedIds },
  latest,
  isEditing,
}: {
  chat: BuilderChat;
  state: BuilderChatState;
  /** The place of the latest proposal. */
  latest: number;
  isEditing: boolean;
}) {
  // Until the runs have been read the list is empty, and earlier tries show without their run.
  const { data: runs = [] } = useQuery(runsRead(useAccountId()));
  // Finds the run for a message about an earlier try. With triedIds holding "r2", a try of "r1" is
  // looked up and one of "r2" gets undefined, as does a run that isn't in the list.
  const runOf = (message: (typeof messages)[number]) =>
    // Those of now show at the end.
    isKind('try')(message) && message.runId && !triedIds.includes(message.runId)
      ? runs.find(({ id }) => id === message.runId)
      : undefined;
  // A message that is hidden gives false but keeps its place, so the places still match the latest
  // proposal, the keys and the check for the last one.
  return messages.map(
    (message, place) =>
      // The first is then the automation itself.
      !(isEditing && place === 0 && isProposal(message)) && (
        <ChatMessage
          // biome-ignore lint/suspicious/noArrayIndexKey: messages only ever come and go at the end
          key={place}
          message={message}
          chat={chat}
          isLast={place === messages.length - 1}
          isBusy={turn !== undefined}
          isProposal={place === latest}
          run={runOf(message)}
        />
      ),
  );
}

function Working({ turn: { startedAt, lookups } }: { turn: NonNullable<BuilderChatState['turn']> }) {
  const { t } = useTranslation('chat');
  // Has to stand above the early return, since hooks must be called in the same order in every
  // render.
  const seconds = useTurnSeconds({ askedAt: startedAt });
  if (lookups.length === 0) return <StatusShimmer className="text-sm">{t('thinking')}</StatusShimmer>;
  return <BuilderLookups lookups={lookups} seconds={seconds} isWorking />;
}

/**
 * The typed text lives in the chat, not in the field, so each keystroke goes through the chat and
 * comes back as input. The history holds the user's own messages, oldest first.
 */
function Reply({
  chat,
  state: { messages, input, turn },
  fieldRef,
  isEditing,
}: {
  chat: BuilderChat;
  state: BuilderChatState;
  fieldRef: RefObject<HTMLTextAreaElement | null>;
  isEditing: boolean;
}) {
  const { t } = useTranslation('common');
  // While editing, the first message is the automation itself. With just that one nothing has been
  // said yet, so the placeholder asks for a change rather than a reply.
  const isFirst = isEditing && messages.length === 1;
  return (
    <AutomationComposer
      fieldRef={fieldRef}
      value={input}
      canSubmit={isRequest(input)}
      isBusy={turn !== undefined}
      placeholder={t(isFirst ? 'automationBuilderEditPlaceholder' : 'automationBuilderReplyPlaceholder')}
      history={messages.flatMap((message) => (message.role === 'user' ? [message.text] : []))}
      onChange={(text) => chat.type(text)}
      onSubmit={(text) => chat.send(text)}
      onStop={() => chat.stop()}
    />
  );
}

/** Escape in the screen, or where no part of it has the focus; not in a menu over it. */
function useStopOnEscape(isBusy: boolean, stop: () => void): RefObject<HTMLDivElement | null> {
  const screen = useRef<HTMLDivElement>(null);
  // As an effect event it sees the latest stop, though the listener is only attached again when
  // isBusy changes.
  const press = useEffectEvent((event: KeyboardEvent) => {
    const { target, key } = event;
    // Escape during composition belongs to the input method. The check for a node also narrows the
    // target, as an event on window can have the window itself as its target.
    if (key !== 'Escape' || isComposing(event) || !(target instanceof Node) || !screen.current) return;
    // A text that is being changed, and a step that is being dragged, end by it themselves.
    if (target instanceof Element && target.closest('[data-own-escape]')) return;
    // The first test covers a focus inside the screen, the second one on something around it, such
    // as the body when nothing has the focus. A menu rendered beside the screen passes neither, so
    // Escape there doesn't stop the turn.
    if (screen.current.contains(target) || target.contains(screen.current)) stop();
  });
  useEffect(() => {
    // With no turn running there is nothing to stop, and no listener is attached.
    if (!isBusy) return;
    // One function for both adding and removing; the browser only removes the very function it was
    // given.
    const listen = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, [isBusy]);
  return screen;
}
