/*
 * Turns the input of a call into a few labelled rows for the approval card. Sharing to Slack has
 * fixed rows for the channel and the message. For other tools the fields become text, empty ones
 * drop out, and the rest are sorted by importance before they are cut.
 */
import { type ChatMessagePart, type ChatToolPart, getToolPartName } from '#shared/chat/message.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';
import { SLACK_SHARE_TOOL_NAME } from '../messages/tool-call.ts';
import type { PreviewRow } from './action-card.tsx';
import { findChannelName } from './slack-channels.ts';

const TITLE_FIELDS = ['title', 'subject', 'name', 'summary'];
const BODY_FIELDS = ['body', 'content', 'text', 'message', 'description', 'markdown'];
/** Whom it reaches comes first, then what it says. */
const ORDER = ['to', 'recipient', 'channel', 'repo', 'owner', 'parent', ...TITLE_FIELDS, ...BODY_FIELDS];
const MAX_ROWS = 6;

/**
 * Unknown fields share the place behind all known ones, and the stable sort leaves them in the
 * order of the input. From { foo, body, to } come the places 16, 10 and 0, so the rows read to,
 * body, foo.
 */
const placeOf = (field: string) => {
  const place = ORDER.indexOf(field);
  return place < 0 ? ORDER.length : place;
};

/** What a call that waits for the user would do, as far as its own words tell it. */
export function approvalPreview(
  part: ChatToolPart,
  parts: readonly ChatMessagePart[],
  channelNames: ReadonlyMap<string, string>,
  t: TextLookup,
): PreviewRow[] {
  const { input } = part;
  if (!isPlainObject(input)) return [];
  if (getToolPartName(part) === SLACK_SHARE_TOOL_NAME) {
    const id = String(input.channelId);
    const name = findChannelName(parts, id) ?? channelNames.get(id);
    return [
      { label: t('approvalChannel'), value: name ? `#${name}` : id },
      { label: t('approvalMessage'), value: String(input.summary ?? '') },
    ];
  }
  // Sorting must come before the cut, or a recipient that is the seventh field would be lost.
  return Object.entries(input)
    .map(([field, value]) => [field, textOf(value)] as const)
    .filter(([, text]) => text.trim() !== '')
    .sort(([one], [other]) => placeOf(one) - placeOf(other))
    .slice(0, MAX_ROWS)
    .map(([field, text]) => ({ label: labelOf(field, t), value: text }));
}

/** Lists, too: most often they say whom the call reaches. */
function textOf(value: unknown): string {
  // Objects and null give empty text and are left out, so ['a', ['b', 2], {}] becomes "a, b, 2".
  if (Array.isArray(value)) return value.map(textOf).filter(Boolean).join(', ');
  return ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : '';
}

function labelOf(field: string, t: TextLookup): string {
  if (TITLE_FIELDS.includes(field)) return t('approvalFieldTitle');
  return BODY_FIELDS.includes(field) ? t('approvalFieldBody') : field;
}
