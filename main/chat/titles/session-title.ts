/*
 * Gives a chat that still bears a default title one that a model makes of its first question.
 * `nameUnnamedSession` picks the question and leaves the rest to a background operation, which
 * checks the title, asks the model, tidies its text and stores it. The caller gets nothing back
 * and needn't wait; a failure on the way leaves the title as it is.
 */
import { runAccountBackgroundOperation } from '#main/database/operation-context.ts';
import { getExtraAiModel } from '#main/models/extra-ai.ts';
import { getOrvoRequestOptions } from '#main/models/request-options.ts';
import { cleanGeneratedTitle } from '#main/note-ai/titles/clean-title.ts';
import { loadTexts } from '#resources/texts/resources.ts';
import { type ChatUiMessage, getMessageText } from '#shared/chat/message.ts';
import type { ChatSession } from '#shared/chat/session.ts';
import { SUPPORTED_UI_LANGUAGES } from '#shared/ui-language.ts';
import { nameSession } from '../sessions/sessions.ts';

const EXAMPLES = [
  ['React에서 상태를 어떻게 관리하는지 설명해줘', 'React 상태 관리'],
  ['How do I implement authentication in Next.js?', 'Next.js Authentication'],
  ['Pythonでデータ分析をする方法を教えてください', 'Pythonデータ分析'],
  ['오늘 강의 내용 정리해줘', '강의 내용 정리'],
  ['What are the best practices for API design?', 'API Design Best Practices'],
];

function buildPrompt(userMessage: string): string {
  return [
    '다음 사용자 메시지를 기반으로 간결하고 명확한 채팅 세션 제목을 생성해주세요.',
    '',
    'IMPORTANT: 사용자 메시지가 어떤 언어로 작성되었든, 반드시 그와 동일한 언어로 세션 제목을 생성해야 합니다. 예를 들어 사용자 메시지가 영어로 작성되었다면 영어로, 한국어로 작성되었다면 한국어로 제목을 생성해야 합니다.',
    '',
    '제목만 출력하고, 다른 설명은 포함하지 마세요. 최대 30자 이내로 작성해주세요.',
    '',
    '예시:',
    ...EXAMPLES.flatMap(([message, title]) => [`사용자 메시지: "${message}"`, `세션 제목: "${title}"`, '']),
    `사용자 메시지: ${userMessage}`,
  ].join('\n');
}

/** Null when there is none: a chat goes on without a title. */
async function generateSessionTitle(userMessage: string, noteId: string | null): Promise<string | null> {
  try {
    const { generateText } = await import('ai');
    const { text } = await generateText({
      model: getExtraAiModel(),
      prompt: buildPrompt(userMessage),
      ...getOrvoRequestOptions({
        noteId: noteId ?? undefined,
        purpose: 'chat_session_title',
        quotaHandling: 'silent',
      }),
    });
    const title = cleanGeneratedTitle(text);
    if (title) console.log(`[ExtraAI] Generated session title: ${title}`);
    // Tidying may leave nothing, and an empty title counts as none.
    return title || null;
  } catch {
    return null;
  }
}

/** What windows call a chat that nobody has named, in whatever language they were when it was made. */
async function isUnnamed({ title }: ChatSession): Promise<boolean> {
  if (title.trim() === '') return true;
  // The title was stored as plain text, so it has to be compared with the defaults of each
  // language. One typed by hand that equals a default counts as unnamed too.
  const texts = await Promise.all(SUPPORTED_UI_LANGUAGES.map((language) => loadTexts(language)));
  return texts.some(({ chat }) => chat.newChat === title || chat.newWikiChat === title);
}

/** Names a chat after its first question in words, beside the answer that has begun. */
export function nameUnnamedSession(session: ChatSession, messages: readonly ChatUiMessage[]): void {
  const questions = messages.filter(({ role }) => role === 'user');
  // Questions without words are passed over: after one with only an attachment, the text of the
  // next is taken.
  const question = questions.map((message) => getMessageText(message).trim()).find(Boolean);
  if (!question) return;
  runAccountBackgroundOperation(async () => {
    if (!(await isUnnamed(session))) return;
    const title = await generateSessionTitle(question, session.note_id);
    // `session.title` is the title from before the request to the model, which takes a while.
    if (title) await nameSession(session.id, session.title, title);
  }).catch((error) => console.error('[Chat] The chat stays without a title:', error));
}
