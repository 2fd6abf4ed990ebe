/*
 * Gives the model two tools that prepare an email or a calendar event as a link. Neither opens
 * anything: each builds the link just to measure it, and then answers with what the model should
 * tell the user. A link that is too long makes the call fail, with a message that tells the model
 * how much to cut before it calls again.
 */
import type { ToolSet } from 'ai';
import {
  type CalendarEventDraft,
  COMPOSE_CALENDAR_EVENT_TOOL_NAME,
  COMPOSE_GMAIL_TOOL_NAME,
  calendarEventDraftSchema,
  type GmailDraft,
  gmailComposeUrl,
  gmailDraftSchema,
  googleCalendarUrl,
} from '#shared/chat/tools/drafts.ts';
import { MAX_DRAFT_LINK_LENGTH } from '../constants.ts';
import { toolInput } from '../tools/tool-input.ts';

/** They send and save nothing: the chat shows a button for the draft, and the user goes on from there. */
export const draftTools = {
  [COMPOSE_GMAIL_TOOL_NAME]: {
    description:
      'Prepare an email in Gmail. The chat shows a button that opens Gmail with the recipients, subject and body filled in; the user reviews it and sends it there. Use it to write or send an email when no connected tool can send it. It cannot attach files, and the body must stay under about 1,000 Korean letters (more in English): when the user wants more, keep what matters most and tell them the Gmail link holds only that much.',
    inputSchema: toolInput(gmailDraftSchema),
    async execute(draft: GmailDraft) {
      checkLinkLength(gmailComposeUrl(draft), 'body');
      return 'A button above your reply opens this draft in Gmail. Nothing is sent until the user presses Send there: say so in their language, and do not say the email was sent.';
    },
  },
  [COMPOSE_CALENDAR_EVENT_TOOL_NAME]: {
    description:
      'Prepare an event in Google Calendar. The chat shows a button that opens Google Calendar with the event filled in; the user reviews it and saves it there. Use it to add or schedule an event when no connected tool can create it.',
    inputSchema: toolInput(calendarEventDraftSchema),
    async execute(event: CalendarEventDraft) {
      // The zone of the computer that this process runs on; the draft itself isn't asked for one
      // here.
      const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
      checkLinkLength(googleCalendarUrl(event, timeZone), 'details');
      return 'A button above your reply opens this event in Google Calendar. Nothing is saved until the user presses Save there: say so in their language, and do not say the event was added.';
    },
  },
} satisfies ToolSet;

/**
 * Passes at exactly the limit and throws from one character more. The length is that of the whole
 * encoded link, in which a letter outside ASCII takes several characters, so a short Korean text
 * can be too long.
 */
function checkLinkLength({ length }: string, field: string): void {
  if (length <= MAX_DRAFT_LINK_LENGTH) return;
  // The share of the whole link that is too much, rounded up so that the cut is enough: with a
  // limit of 8000, a link of 12000 gives 34, since 33% less would still leave 8040.
  const cut = Math.ceil(((length - MAX_DRAFT_LINK_LENGTH) * 100) / length);
  throw new Error(
    `Too long to open from a link (${length} of ${MAX_DRAFT_LINK_LENGTH} characters once encoded). Shorten the ${field} by at least ${cut}% and call again, and tell the user it was shortened to fit.`,
  );
}
