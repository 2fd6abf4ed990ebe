import { boolean } from 'valibot';
import { operation, programDomain } from './operation.ts';

/** Why a shortcut was turned off as soon as it was turned on. */
export interface ShortcutTrouble {
  /** The desktop lets no program hear keys that are meant for others. */
  isUnavailable: boolean;
  /** Shortcuts whose keys another program held when they were last tried. */
  taken: string[];
}

export const shortcuts = programDomain<ShortcutsEvents>().operations({
  getTrouble: operation([]).answers<ShortcutTrouble>({ windowOnly: true }),
  /** After the core has tried to hear the keys that were set last; where it can't, it has turned them off again. */
  isRecordingShortcutOn: operation([]).answers<boolean>({ windowOnly: true }),
  /**
   * While the asking window records new keys, no global shortcut works and the keys reach the window. It ends with the
   * window, or when its page is loaded anew.
   */
  setPaused: operation([boolean()]).answers<void>({ windowOnly: true }),
});

export interface ShortcutsEvents {
  troubleChanged: ShortcutTrouble;
}
