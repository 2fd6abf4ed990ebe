import type { OverrideEditor } from 'platejs/react';
import { isInCode } from '../code/typed-code.ts';
import { getCurrentMs } from '../recording-timeline.ts';
import { tryConvertTimestampBeforeCaret } from './recording-timestamps.ts';

/**
 * A blank after a time turns it into a timestamp, which brings a blank of its own. Only while there is a recording
 * to point at: elsewhere 10:30 is the time of day.
 */
export const convertTypedTimestamps: OverrideEditor = ({ editor, tf: { insertText } }) => ({
  transforms: {
    insertText(text, options) {
      const isTyped = text === ' ' && !options?.at && getCurrentMs() !== undefined;
      if (isTyped && !isInCode(editor) && tryConvertTimestampBeforeCaret(editor)) return;
      insertText(text, options);
    },
  },
});
