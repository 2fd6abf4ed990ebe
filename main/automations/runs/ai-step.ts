import { getOrvoRequestOptions } from '#main/models/request-options.ts';
import { AUTO_MODEL_ID } from '#shared/models/model-catalog.ts';
import { isPlainObject, parsePlainObject } from '#shared/plain-object.ts';
import { AI_STEP_TIMEOUT_MS } from '../constants.ts';
import { BULLET } from '../program/conditions.ts';
import { orHalted } from '../program/halting.ts';
import type { WriteRequest } from '../program/workers.ts';

const SYSTEM = [
  'You write one piece of text for an automation, following the instruction and using only the given material.',
  'Write in the language of the material, in plain Markdown, with no greeting, preamble or closing remark.',
];

function outputLine({ fields, isList }: WriteRequest): string {
  if (fields) {
    const names = fields.map((field) => `"${field}"`).join(', ');
    return `Reply with only a JSON object with the string fields ${names}, and nothing around it. A field the material has nothing for is "".`;
  }
  return isList
    ? `Write one item per line, each starting with "${BULLET}". If there is nothing to list, write nothing.`
    : 'If the material has nothing for the instruction, write nothing.';
}

export function writeRequestTexts(request: WriteRequest): { system: string; prompt: string } {
  return {
    system: [...SYSTEM, outputLine(request)].join('\n'),
    prompt: `Instruction:\n${request.instruction}\n\nMaterial:\n${request.input}`,
  };
}

/** Has a model write a step's text. A spent quota fails it without a dialog: nobody may be there. */
export async function writeStep(request: WriteRequest, noteId: string, signal: AbortSignal): Promise<string> {
  const [{ generateText }, { orvoProvider }] = await Promise.all([
    import('ai'),
    import('#main/models/provider.ts'),
  ]);
  const abortSignal = AbortSignal.any([signal, AbortSignal.timeout(AI_STEP_TIMEOUT_MS)]);
  // Some models end what they are writing before they hear of it, and all runs wait behind this one.
  const { text } = await orHalted(abortSignal, () =>
    generateText({
      model: orvoProvider.languageModel(AUTO_MODEL_ID),
      ...writeRequestTexts(request),
      abortSignal,
      maxRetries: 0,
      ...getOrvoRequestOptions({ noteId, purpose: 'automation_write', quotaHandling: 'silent' }),
    }),
  );
  if (request.fields) return readFields(text, request.fields);
  return request.isList ? withBullets(text) : text.trim();
}

/** Many models write lists in their own way, and what comes after reads and counts the items by their bullets. */
const withBullets = (text: string): string =>
  text
    .split('\n')
    .map((line) => line.trim().replace(/^[-*•]\s+/, ''))
    .filter(Boolean)
    .map((line) => BULLET + line)
    .join('\n');

/** Models like to say something around it. */
function readFields(text: string, fields: readonly string[]): string {
  const written = parsePlainObject(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1));
  if (!isPlainObject(written)) throw new Error('The AI did not write its fields');
  const textOf = (field: string) => {
    const value = Object.hasOwn(written, field) ? written[field] : undefined;
    return typeof value === 'string' ? value : '';
  };
  return JSON.stringify(Object.fromEntries(fields.map((field) => [field, textOf(field)])));
}
