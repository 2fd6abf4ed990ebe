import * as v from 'valibot';
import { operation, programDomain } from './operation.ts';

const destination = v.object({ accountId: v.nullable(v.pipe(v.string(), v.minLength(1))) });

/** The small window that offers to record a meeting. Only what it says itself counts. */
export const meetingAlert = programDomain().operations({
  /** How far the alert came, and which of its buttons was pressed: tells why one was left unanswered. */
  reportStage: operation([
    v.picklist(['renderer_ready', 'pointer_close', 'pointer_confirm', 'pointer_menu']),
  ]).answers<void>({ windowOnly: true }),
  /** Records the meeting; without a destination the main window chooses one. */
  confirm: operation([v.nullish(destination)]).answers<void>({ windowOnly: true }),
  cancel: operation([v.optional(v.picklist(['dismiss', 'timeout']))]).answers<void>({
    windowOnly: true,
  }),
  /** The window grows with its list of languages. */
  setListOpen: operation([v.boolean()]).answers<void>({ windowOnly: true }),
  /** While the user is busy with it, the alert stays. */
  hold: operation([v.boolean()]).answers<void>({ windowOnly: true }),
  openSettings: operation([]).answers<void>({ windowOnly: true }),
});
