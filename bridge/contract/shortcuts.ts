import { boolean } from 'valibot';
import { operation, programDomain } from './operation.ts';

export const shortcuts = programDomain().operations({
  /**
   * While the asking window records new keys, no global shortcut works and the keys reach the window. It ends with the
   * window, or when its page is loaded anew.
   */
  setPaused: operation([boolean()]).answers<void>({ windowOnly: true }),
});
