import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { api, bootstrap } from '#bridge/client/window.ts';
import {
  keyNameFromKeyboardEvent,
  modifierNameOfKey,
  modifierNamesFromEvent,
  shortcutFromKeyboardEvent,
} from './keys.ts';

/** Between the ends of two taps on a modifier: the desktop hears slower ones as two. */
const DOUBLE_TAP_WINDOW_MS = 400;

const isMac = bootstrap.platform === 'darwin';

interface RecorderOptions {
  /** The new keys, once global shortcuts work again. */
  onRecorded: (shortcut: string) => void;
  /** Why these can't be used; the user may press others. */
  rejectShortcut: (shortcut: string) => string | null;
  /** Tells that a key more is needed. */
  requiresKeyMessage: string;
  /** A modifier alone counts when it is tapped twice. */
  allowModifierDoubleTap?: boolean;
}

export interface ShortcutRecorder {
  /** A press of the pointer anywhere else ends it. */
  button: RefObject<HTMLButtonElement | null>;
  isRecording: boolean;
  /** What is pressed so far. */
  draft: string;
  error: string | null;
  start(): void;
}

/** Takes the keys of a shortcut from the keyboard. Meanwhile no global shortcut works, or they would never get here. */
export function useShortcutRecorder({
  onRecorded,
  rejectShortcut,
  requiresKeyMessage,
  allowModifierDoubleTap = false,
}: RecorderOptions): ShortcutRecorder {
  const button = useRef<HTMLButtonElement>(null);
  const [isRecording, setIsRecording] = useState(false);
  const [draft, setDraft] = useState('');
  const [error, setError] = useState<string | null>(null);

  const begin = () => {
    setDraft('');
    setError(null);
    setIsRecording(true);
  };
  /** Whether it may stay; else it shows with the reason. */
  const accepts = useEffectEvent((shortcut: string) => {
    const reason = rejectShortcut(shortcut);
    setDraft(shortcut);
    setError(reason);
    return reason === null;
  });
  const showIncomplete = useEffectEvent((event: KeyboardEvent) => {
    const key = keyNameFromKeyboardEvent(event);
    setDraft([...modifierNamesFromEvent(event, isMac), ...(key ? [key] : [])].join('+'));
    setError(key || !allowModifierDoubleTap ? requiresKeyMessage : null);
  });
  const finish = useEffectEvent(async (shortcut: string) => {
    setIsRecording(false);
    // Registered during the pause, keys that another program holds would seem to be free.
    await pauseShortcuts(false);
    onRecorded(shortcut);
  });
  const mayTap = useEffectEvent(() => allowModifierDoubleTap);

  useEffect(() => {
    if (!isRecording) return;
    const cancel = () => setIsRecording(false);
    void pauseShortcuts(true);
    let pending: string | null = null;
    let tapCandidate: string | null = null;
    let lastTap: { modifier: string; time: number } | null = null;

    const onKeyDown = (event: KeyboardEvent) => {
      take(event);
      if (event.code === 'Escape' && modifierNamesFromEvent(event, isMac).length === 0) return cancel();
      if (event.repeat) {
        tapCandidate = null;
        return;
      }
      const modifier = modifierNameOfKey(event, isMac);
      const isAlone = modifier !== null && modifierNamesFromEvent(event, isMac).length <= 1;
      tapCandidate = isAlone ? modifier : null;
      if (!isAlone) lastTap = null;

      const shortcut = shortcutFromKeyboardEvent(event, isMac);
      pending = shortcut !== null && accepts(shortcut) ? shortcut : null;
      if (shortcut === null) showIncomplete(event);
    };
    const onKeyUp = (event: KeyboardEvent) => {
      take(event);
      if (pending !== null) return void finish(pending);
      const modifier = modifierNameOfKey(event, isMac);
      if (!mayTap() || modifier === null || modifier !== tapCandidate) return;
      tapCandidate = null;
      const isSecond =
        lastTap?.modifier === modifier && event.timeStamp - lastTap.time <= DOUBLE_TAP_WINDOW_MS;
      if (isSecond && accepts(modifier)) return void finish(modifier);
      lastTap = { modifier, time: event.timeStamp };
    };
    const onPointerDown = ({ target }: PointerEvent) => {
      if (!button.current?.contains(target as Node)) cancel();
    };

    const leaving = new AbortController();
    const { signal } = leaving;
    window.addEventListener('keydown', onKeyDown, { capture: true, signal });
    window.addEventListener('keyup', onKeyUp, { capture: true, signal });
    window.addEventListener('pointerdown', onPointerDown, { capture: true, signal });
    // Whoever goes to another program needs the shortcuts there.
    window.addEventListener('blur', cancel, { signal });
    return () => {
      leaving.abort();
      void pauseShortcuts(false);
    };
  }, [isRecording]);

  return { button, isRecording, draft, error, start: begin };
}

/** Neither the dialog nor the window's menu may hear of the key. */
function take(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

const pauseShortcuts = (isPaused: boolean): Promise<void> =>
  api.shortcuts
    .setPaused(isPaused)
    .catch((error) => console.error('[Settings] The shortcuts could not be paused or resumed:', error));
