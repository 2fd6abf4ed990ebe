import type { JsonValue, ToolStep } from '#shared/automations/program.ts';
import { isPlainObject } from '#shared/plain-object.ts';

/** A channel or page that the user picks by name, while the step keeps its id. */
export interface Place {
  readonly value: string;
  readonly label: string;
}

/** The arguments that hold the id of one. */
const PLACE_ARGUMENTS: Readonly<Record<string, readonly string[]>> = {
  slack: ['channel', 'channel_id'],
  notion: ['parent', 'page_id', 'parent_page_id'],
};

export const holdsPlace = ({ service }: Pick<ToolStep, 'service'>, argument: string): boolean =>
  Object.hasOwn(PLACE_ARGUMENTS, service) && PLACE_ARGUMENTS[service]?.includes(argument) === true;

/** Notion takes a parent as an object around its id. */
export function placeId(value: JsonValue | undefined): string {
  const id = isPlainObject(value) ? value.page_id : value;
  return typeof id === 'string' ? id : '';
}

/** A step that is named after its place gets the new one's name. */
export function withPlace(step: ToolStep, argument: string, { value, label }: Place): ToolStep {
  const held = step.args[argument];
  const earlier = step.argLabels?.[argument];
  return {
    ...step,
    args: { ...step.args, [argument]: isPlainObject(held) ? { ...held, page_id: value } : value },
    argLabels: { ...step.argLabels, [argument]: label },
    label: earlier ? renamed(step.label, earlier, label) : step.label,
  };
}

export interface NameMatch {
  readonly at: number;
  readonly length: number;
}

/** Where a name says a word, whatever its capitals. */
export function placeInName(name: string, word: string): NameMatch | undefined {
  if (word === '') return undefined;
  const found = new RegExp(RegExp.escape(word), 'iu').exec(name);
  return found ? { at: found.index, length: found[0].length } : undefined;
}

export function renamed(name: string, word: string, other: string): string {
  const match = placeInName(name, word);
  return match ? name.slice(0, match.at) + other + name.slice(match.at + match.length) : name;
}
