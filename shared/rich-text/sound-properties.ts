import { isContentWithoutText } from './value.ts';

/** What the properties of a text's nodes hold, so that their readers needn't ask. */

type Read = (value: unknown) => unknown;

const readText: Read = (value) => {
  // Half an emoji can't be put into an address.
  if (typeof value === 'string') return value.isWellFormed() ? value : value.toWellFormed();
  return value === null || typeof value === 'object' || value === undefined ? undefined : String(value);
};

const readNumber: Read = (value) => {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  return Number.isFinite(number) ? number : undefined;
};

const readCount: Read = (value) => {
  const number = readNumber(value) as number | undefined;
  return number === undefined || number < 0 ? undefined : Math.floor(number);
};

const readSpan: Read = (value) => readCount(value) || undefined;

const readScalar: Read = (value) => (typeof value === 'string' ? readText(value) : readNumber(value));

const readRecord: Read = (value) =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? value : undefined;

const readSizes: Read = (value) => {
  if (!Array.isArray(value)) return undefined;
  const isSize = (size: unknown) => size === null || Number.isFinite(size);
  return value.every(isSize) ? value : value.map((size) => (isSize(size) ? size : null));
};

/** Runs of text, or one block of them. */
const readCaption: Read = (value) => {
  if (typeof value === 'string') return [{ text: readText(value) }];
  if (!Array.isArray(value)) return undefined;
  const isRun = (node: unknown) =>
    readRecord(node) !== undefined &&
    !('children' in (node as object)) &&
    typeof (node as { text?: unknown }).text === 'string' &&
    (node as { text: string }).text.isWellFormed();
  const isSound = (node: unknown) => {
    const children = (readRecord(node) as { children?: unknown } | undefined)?.children;
    return isRun(node) || (Array.isArray(children) && children.every(isRun));
  };
  return value.every(isSound) ? value : [{ text: lettersWithin(value) }];
};

export function lettersWithin(nodes: readonly unknown[]): string {
  let letters = '';
  const waiting = nodes.toReversed();
  while (waiting.length > 0) {
    const node = waiting.pop();
    if (typeof node !== 'object') letters += readText(node) ?? '';
    else if (Array.isArray(node)) for (const child of node.toReversed()) waiting.push(child);
    else if (node) waiting.push((node as { children?: unknown }).children, (node as { text?: unknown }).text);
  }
  return letters;
}

const PROPERTIES = new Map<string, Read>([
  ...[
    ...['id', 'text', 'url', 'name', 'value', 'key', 'date', 'rawDate', 'lang', 'texExpression'],
    ...['listStyleType', 'align', 'icon', 'mediaType'],
  ].map((name) => [name, readText] as const),
  ...['listStart', 'listRestart', 'listRestartPolite', 'ms'].map((name) => [name, readNumber] as const),
  ...[...['width', 'lineHeight', 'fontSize', 'fontFamily', 'color', 'backgroundColor', 'background']].map(
    (name) => [name, readScalar] as const,
  ),
  ...['aiSuggestion', 'attributes', 'borders'].map((name) => [name, readRecord] as const),
  ['indent', readCount],
  ['colSpan', readSpan],
  ['rowSpan', readSpan],
  ['colSizes', readSizes],
  ['caption', readCaption],
]);

/** Only these kinds are read for them: in one that a newer version knows they may hold anything. */
const OF_CONTENT = new Set([
  ...['name', 'value', 'key', 'date', 'rawDate'],
  ...['texExpression', 'mediaType', 'ms', 'caption'],
]);

/** The same record when each of its properties is of the kind that it should be. */
export function withSoundProperties(record: Record<string, unknown>): Record<string, unknown> {
  let sound: Record<string, unknown> | undefined;
  const isContent = isContentWithoutText(record.type as string);
  for (const name in record) {
    const read = PROPERTIES.get(name);
    if (!read || record[name] === undefined || (!isContent && OF_CONTENT.has(name))) continue;
    const value = read(record[name]);
    if (value === record[name]) continue;
    sound ??= { ...record };
    if (value === undefined) delete sound[name];
    else sound[name] = value;
  }
  return withoutNobodysSuggestion(sound ?? record);
}

const SUGGESTION = 'suggestion';

/** An editor takes away the text of a suggestion that names nobody. */
function withoutNobodysSuggestion(record: Record<string, unknown>): Record<string, unknown> {
  if (!record[SUGGESTION]) return record;
  const isDetail = (name: string) => name.startsWith(`${SUGGESTION}_`);
  const detail = Object.keys(record).findLast(isDetail);
  if (!detail || (record[detail] as { userId?: unknown } | null)?.userId) return record;
  const others = Object.entries(record).filter(([name]) => name !== SUGGESTION && !isDetail(name));
  return Object.fromEntries(others);
}
