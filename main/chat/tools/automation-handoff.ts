/*
 * Gives the model one tool whose result is a text on how to word its reply; calling it changes
 * nothing else. Each call looks up the account of the current operation, maps it to one of two
 * keys and answers the text under that key. Both texts start with the same passage on the button,
 * so a change there reaches both.
 */
import type { ToolSet } from 'ai';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import {
  automationHandoffSchema,
  OPEN_AUTOMATION_BUILDER_TOOL_NAME,
} from '#shared/chat/automation-handoff.ts';
import { toolInput } from './tool-input.ts';

const SHOWN =
  "Orvo shows a button above your reply; nothing has opened. Tell the user, briefly and in their language, to press that button to finish in Orvo's automation builder: describe it as a button to press, never as something open or opened.";
const SET_TIME =
  'If they asked for a set time of day, add that Orvo runs automations after a recording or a summary instead, and the builder will offer that.';

const ANSWERS = {
  room: `${SHOWN} Nothing is set up until the user registers it there: do not say the automation was made. ${SET_TIME}`,
  signedOut: `${SHOWN} The user is signed out, and automations need an Orvo account: the builder asks them to sign in first. Say so, and do not say it will be set up when they press the button.`,
};

/**
 * No context at all and a context without an accountId both count as signed out.
 */
const automationRoom = () => (getAccountOperationContext()?.accountId ? 'room' : 'signedOut');

/** Opens nothing itself: the chat shows a button for it, and the model is told what to say about that. */
export const automationHandoffTools = {
  [OPEN_AUTOMATION_BUILDER_TOOL_NAME]: {
    description:
      'Hand a request for an automation over to Orvo’s automation builder. Use this whenever the user wants something to happen by itself from now on, such as after each recording or summary. You cannot set up automations yourself.',
    inputSchema: toolInput(automationHandoffSchema),
    // Asked anew at each call, so one tool object serves users before and after they sign in.
    execute: async () => ANSWERS[automationRoom()],
  },
} satisfies ToolSet;
