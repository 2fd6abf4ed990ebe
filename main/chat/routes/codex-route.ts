/*
 * Has Codex answer in a thread that it keeps between questions, or in a fresh one that is given
 * the earlier chat as text. The input for a fresh thread is prepared even when a known thread is
 * found, and both go to the server in one call. Codex reads notes through the note tools,
 * converted to its own format, and its events are turned into chunks as they come. A thread is
 * remembered without a history when it starts, and with one when the caller runs the function that
 * is returned.
 */
import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import type { ToolSet } from 'ai';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { type CodexAgentTurnParams, getCodexServer } from '#main/models/codex/app-server.ts';
import { getDefaultCodexCwd } from '#main/models/codex/home.ts';
import { assertCodexReady } from '#main/models/codex/status.ts';
import type { CodexDynamicTool } from '#main/models/codex/threads.ts';
import type { CodexTurnEvent } from '#main/models/codex/turn-events.ts';
import { type ChatUiMessage, getMessageText } from '#shared/chat/message.ts';
import { getCodexBaseModelId } from '#shared/models/model-catalog.ts';
import { MAX_CODEX_HISTORY_CHARS, MAX_CODEX_HISTORY_MESSAGES, TOOL_MODEL_SPACE } from '../constants.ts';
import { imagesOf, resolveChatImageFiles } from '../context/images.ts';
import { CODEX_CHAT_INSTRUCTIONS } from '../context/instructions.ts';
import { createNoteAccessTools } from '../reading/note-tools.ts';
import { getUiHistory } from '../sessions/messages.ts';
import { toPlainConversation } from '../turns/history.ts';
import { findCodexThread, rememberCodexThread } from './codex-threads.ts';
import { contextOfQuestion, questionOf } from './question.ts';
import type { AnswerRoute, WriteChunk } from './route.ts';

/**
 * It reads notes that others may have written, and what stands there must not have it send them on: by a search, or with
 * what the user's account is connected to.
 */
const WITHOUT_WAYS_OUT = { web_search: 'disabled', features: { apps: false, plugins: false } };

/** The user's own Codex, which works in a folder on this computer and reads notes with Orvo's tools. */
export const answerWithCodex: AnswerRoute = async (turn, write) => {
  const { session, scope, modelId, messages, hiddenSourceIds, signal } = turn;
  write({ type: 'start-step' });
  await assertCodexReady();
  // Found by identity, so the question has to be the very object in `messages`. With user, answer,
  // user it is last, and a new answer begins; with one more answer behind it, that answer is being
  // continued, and the whole list counts as previous.
  const place = messages.indexOf(questionOf(messages));
  const isNewAnswer = place === messages.length - 1;
  const previous = isNewAnswer ? messages.slice(0, place) : messages;
  // An answer that goes on has never been part of a thread.
  const threadId = isNewAnswer
    ? findCodexThread(session.id, { messages: [...previous], hiddenSourceIds: [...hiddenSourceIds] })
    : undefined;

  const current = messages.slice(place);
  // Builds the question's text with its notes. The session is copied with another note id, and
  // null leaves the open note out.
  const withNotes = async (noteId: string | null) => {
    const context = await contextOfQuestion(
      { scope, messages, session: { ...session, note_id: noteId } },
      TOOL_MODEL_SPACE,
    );
    return toPlainConversation(current, context).question.text;
  };
  const question = await withNotes(session.note_id);
  const pathsOf = async (some: readonly ChatUiMessage[]) =>
    (await resolveChatImageFiles(some)).map(({ path }) => path);
  // A thread that is found gets the short input and the images from the question on. A fresh one
  // gets the earlier messages and the images of the whole chat, as it has seen none of them.
  const used = await getCodexServer().runAgentTurn({
    model: getCodexBaseModelId(modelId),
    threadId,
    ...(await getAgentSandbox()),
    mcpServers: {},
    config: WITHOUT_WAYS_OUT,
    dynamicTools: await toCodexDynamicTools(createNoteAccessTools(scope)),
    // It has seen the note that is open already, and can read what is new in it.
    inputText: threadId ? await withNotes(null) : question,
    freshThreadInputText: buildFreshAgentInput(
      previous,
      question,
      'This is what was said in this chat before:',
    ),
    imagePaths: await pathsOf(current),
    freshThreadImagePaths: await pathsOf(messages),
    baseInstructions: CODEX_CHAT_INSTRUCTIONS,
    effort: 'low',
    // If the turn then fails or is aborted, the null stays, because the line that records the
    // history is never reached.
    onThread: (started) => rememberCodexThread(session.id, started, null),
    onEvent: writeCodexEvents(write),
    abortSignal: signal,
  });
  // The history is read when the caller runs this, not now, so the answer should be stored by then
  // to be part of it.
  return async () => rememberCodexThread(session.id, used.threadId, await getUiHistory(session.id));
};

type AgentSandbox = Pick<CodexAgentTurnParams, 'cwd' | 'sandbox' | 'sandboxPolicy'>;

/** Where Codex works, and what it may touch there, as the user has set it. */
export async function getAgentSandbox(): Promise<AgentSandbox> {
  const { cwd: chosen, fullAccess } = settingsStorage.get('settings', 'codex');
  // An empty string counts as not chosen, too.
  const cwd = chosen || getDefaultCodexCwd();
  // With `recursive`, a folder that exists already is no error, and missing parents are created.
  await mkdir(cwd, { recursive: true });
  // Only a literal true lifts the sandbox; an absent or odd value leads to the restricted one.
  if (fullAccess === true) {
    return { cwd, sandbox: 'danger-full-access', sandboxPolicy: { type: 'dangerFullAccess' } };
  }
  // Writing is limited to the working folder: the temporary folders, which this mode would
  // otherwise include, are left out, and commands get no network.
  const sandboxPolicy = {
    type: 'workspaceWrite',
    writableRoots: [cwd],
    networkAccess: false,
    excludeTmpdirEnvVar: true,
    excludeSlashTmp: true,
  };
  return { cwd, sandbox: 'workspace-write', sandboxPolicy };
}

/**
 * Converts tools of the AI SDK into the form Codex takes, in the same order and under the same
 * names.
 */
export async function toCodexDynamicTools(tools: ToolSet): Promise<CodexDynamicTool[]> {
  const { asSchema } = await import('ai');
  return Promise.all(
    Object.entries(tools).map(async ([name, tool]) => {
      // The schema may come as a promise, hence the await. Its `$schema` key is dropped and the
      // rest is passed on.
      const { $schema: _, ...inputSchema } = await asSchema(tool.inputSchema).jsonSchema;
      return {
        name,
        description: typeof tool.description === 'string' ? tool.description : '',
        inputSchema,
        execute(input: unknown, toolCallId: string) {
          if (!tool.execute) throw new Error(`Orvo tool is not executable: ${name}`);
          // Codex keeps the conversation itself, so a tool that looks at `messages` finds none
          // here.
          return tool.execute(input as never, { messages: [], toolCallId });
        },
      };
    }),
  );
}

/** For a thread that knows nothing of the chat yet. */
export function buildFreshAgentInput(
  previousMessages: readonly ChatUiMessage[],
  currentInput: string,
  introduction: string,
): string {
  // With no history the input stays bare, without the introduction or empty tags.
  const history = formatPersistedChatHistory(previousMessages);
  if (history === '') return currentInput;
  return [introduction, '<conversation_history>', history, '</conversation_history>', currentInput].join(
    '\n\n',
  );
}

/** The end of it, where it is long. */
export function formatPersistedChatHistory(messages: readonly ChatUiMessage[]): string {
  // The count of messages is cut first, the length afterwards. "Hi" with two images becomes "user:
  // Hi [2 image(s) attached]"; a message with neither text nor images leaves no line.
  const lines = messages.slice(-MAX_CODEX_HISTORY_MESSAGES).flatMap((message) => {
    const images = imagesOf(message).length;
    const content = [getMessageText(message).trim(), images > 0 ? `[${images} image(s) attached]` : ''];
    const text = content.filter(Boolean).join(' ');
    return text ? [`${message.role}: ${text}`] : [];
  });
  // Cutting from the end can begin in the middle of a message and even split a surrogate pair;
  // toWellFormed replaces the lone half, which would not be valid text.
  return lines.join('\n\n').slice(-MAX_CODEX_HISTORY_CHARS).toWellFormed();
}

/** Every message of the agent is shown, whatever it was for. */
function writeCodexEvents(write: WriteChunk): (event: CodexTurnEvent) => void {
  // One id serves all reasoning of the turn, while each text keeps the id of its item.
  const reasoningId = randomUUID();
  const texts = new Set<string>();
  let hasReasoning = false;
  // Opens the text on its first use, so a delta never comes before its start.
  const addText = (id: string, delta: string) => {
    if (!texts.has(id)) write({ type: 'text-start', id });
    texts.add(id);
    if (delta) write({ type: 'text-delta', id, delta });
  };
  return (event) => {
    switch (event.type) {
      // Ignored, as addText writes the start once there is something to show.
      case 'text-start':
        return;
      case 'text-delta':
        return addText(event.itemId, event.delta);
      case 'text-end':
        // A message that came without deltas is written whole here. If there were deltas, its full
        // text is left alone, or it would appear twice.
        if (!texts.has(event.itemId) && event.text) addText(event.itemId, event.text);
        // An item that never opened gets no end either.
        if (texts.has(event.itemId)) write({ type: 'text-end', id: event.itemId });
        return;
      case 'reasoning-delta':
        if (!hasReasoning) write({ type: 'reasoning-start', id: reasoningId });
        hasReasoning = true;
        return write({ type: 'reasoning-delta', id: reasoningId, delta: event.delta });
      // The input arrives complete, so the start and the finished input are written together.
      case 'tool-start': {
        const call = { toolCallId: event.callId, toolName: event.toolName, dynamic: true };
        write({ type: 'tool-input-start', ...call });
        return write({ type: 'tool-input-available', ...call, input: event.input });
      }
      case 'tool-end': {
        const call = { toolCallId: event.callId, dynamic: true };
        // JSON.stringify gives undefined for an undefined output, and the error text has to be a
        // string.
        return write(
          event.isError
            ? { type: 'tool-output-error', ...call, errorText: JSON.stringify(event.output) ?? '' }
            : { type: 'tool-output-available', ...call, output: event.output },
        );
      }
    }
  };
}
