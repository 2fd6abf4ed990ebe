/*
 * Turns the conversation into plain texts for the model and settles which option of a question is
 * recommended. What the window shows as buttons, proposals or actions is put into words. Lookups
 * yield null and drop out first, and only then are the two ends looked at, because dropping one
 * can bring an assistant message to the front or the back.
 */
import type { ModelMessage } from 'ai';
import type { BuilderMessage, BuilderOption } from '#shared/automations/builder.ts';

/**
 * The conversation as the model reads it. What was looked up shows in what came of it. Many models take only
 * conversations that the user begins and ends.
 */
export function toModelMessages(messages: readonly BuilderMessage[]): ModelMessage[] {
  const read: ModelMessage[] = messages.flatMap((message) => {
    const content = textOf(message);
    return content === null ? [] : { role: message.role, content };
  });
  // An empty conversation stays empty: there is no first or last message, so neither end gets an
  // addition.
  if (read[0]?.role === 'assistant')
    read.unshift({ role: 'user', content: 'I want to change this automation.' });
  // The window asks for the next answer by itself once the service is connected.
  if (read.at(-1)?.role === 'assistant') read.push({ role: 'user', content: 'Done. Go on.' });
  return read;
}

/**
 * With the value beside it, "general [C0]" lets the model use the id without looking it up again.
 * A missing or empty value leaves the bare label.
 */
const withValue = ({ label, value }: BuilderOption) => (value ? `${label} [${value}]` : label);

const TAKE_RECOMMENDED =
  'Take your recommended answer here and for every question left, without asking them. Propose the automation now, unless a value cannot be found at all.';

function textOf(message: BuilderMessage): string | null {
  if (message.role === 'user') {
    const { text, choice, recommendedFromHere } = message;
    return withValue({ label: text, value: choice }) + (recommendedFromHere ? `\n${TAKE_RECOMMENDED}` : '');
  }
  // There is no default on purpose of the return type: under strict null checks a new kind without
  // a case fails to compile.
  switch (message.kind) {
    case 'text':
      return message.text;
    case 'question': {
      const options = message.options.map((option) => `- ${withValue(option)}`);
      const recommended = message.recommended ? [`(recommended: ${message.recommended})`] : [];
      return [message.question, ...options, ...recommended].join('\n');
    }
    case 'automation':
      return `Proposed automation:\n${JSON.stringify(message.automation)}`;
    case 'try': {
      const note = message.note ? `the past note 「${message.note}」` : 'the recommended past note';
      return `Trying the proposed automation on ${note}: the window runs it as its 실행해 보기 does.`;
    }
    case 'register':
      return 'Registering the proposed automation: the window does it as its 등록 button does.';
    case 'connect':
      return `Asked the user to connect ${message.service}.`;
    case 'lookups':
      return null;
  }
}

/** A question with options always recommends one. */
export function recommendedLabel(
  options: readonly BuilderOption[],
  recommended: string | undefined,
): string | undefined {
  const wanted = recommended?.trim().toLowerCase() ?? '';
  // Nearness works both ways: "random channel" finds "random", and "rand" does too. The empty text
  // is ruled out because every label includes it.
  const isNear = ({ label }: BuilderOption) => {
    const own = label.toLowerCase();
    return wanted !== '' && (own.includes(wanted) || wanted.includes(own));
  };
  // From the surest match to the weakest: with "General talk" before "general", a wanted "general"
  // takes the second, as an exact label goes before a near one. If nothing fits, the first option
  // is taken; without options the result is undefined.
  const found =
    options.find(({ label }) => label.toLowerCase() === wanted) ??
    options.find(({ value }) => value?.toLowerCase() === wanted) ??
    options.find(isNear) ??
    options[0];
  return found?.label;
}
