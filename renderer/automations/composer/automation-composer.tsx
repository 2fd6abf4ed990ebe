/*
 * Lets a request be typed, dictated, brought back from earlier ones or taken from an example, and
 * then sends it. The text belongs to the caller: each of these ways ends in `onChange`, and the
 * result returns as `value`. Dictation makes the field read-only and rebuilds its text from what
 * stood there when listening began. Keys pass through `press`, where an unfinished composition
 * comes first, then example and recall, and Enter last.
 */
import { ArrowUp, Mic, Square } from 'lucide-react';
import { type KeyboardEvent, type RefObject, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { isComposing } from '#renderer/kit/composing.ts';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { type HeardPlace, insertHeard, MAX_REQUEST_CHARS, recallRequest } from './request-text.ts';
import { type SpeechInput, useSpeechInput } from './use-speech-input.ts';

interface AutomationComposerProps {
  value: string;
  onChange: (text: string) => void;
  /**
   * The caller's verdict on `value`. It isn't asked while speech is on, as the words still to come
   * aren't in `value` yet.
   */
  canSubmit: boolean;
  onSubmit: (text: string) => void;
  /** An answer is on its way. One can write on meanwhile, but not send. */
  isBusy?: boolean;
  /**
   * With it, a stop button takes the place of the send button while busy; without it, the send
   * button stays, disabled and with a spinner.
   */
  onStop?: () => void;
  /** An example request when absent. */
  placeholder?: string;
  isTall?: boolean;
  fieldRef?: RefObject<HTMLTextAreaElement | null>;
  /** Earlier requests, which the arrow keys bring back; the latest last. */
  history?: readonly string[];
}

const NO_HISTORY: readonly string[] = [];

/** Where somebody says what should happen, in writing or aloud. */
export function AutomationComposer({
  value,
  onChange,
  canSubmit,
  onSubmit,
  isBusy = false,
  onStop,
  placeholder,
  isTall = false,
  fieldRef,
  history = NO_HISTORY,
}: AutomationComposerProps) {
  const { t } = useTranslation('common');
  const ownField = useRef<HTMLTextAreaElement>(null);
  const field = fieldRef ?? ownField;
  // Index in `history` of the request brought back last. Typing needn't clear it, as
  // `recallRequest` ignores it once the text differs from that entry.
  const recalled = useRef<number>(undefined);
  const example = useExample();
  // Stays fixed while listening, because each update holds all that was heard so far. With "Tell"
  // before, "every" and then "everybody" give "Tell everybody"; joined to `value` instead, the
  // words would pile up.
  const heardPlace = useRef<HeardPlace>({ before: '', after: '' });
  const sendsWhenHeard = useRef(false);

  // Waits for a frame, since the field still holds the old text when `onChange` returns and
  // drawing the new one could move the caret.
  const putCaret = (place: number) =>
    requestAnimationFrame(() => field.current?.setSelectionRange(place, place));
  const speech = useSpeechInput((heard, isFinal) => {
    const { text, caret } = insertHeard(heardPlace.current, heard);
    onChange(text);
    if (!isFinal) return;
    // Sends the text just built; `value` is still that of the last render.
    if (sendsWhenHeard.current) onSubmit(text);
    putCaret(caret);
  });
  const isSpeaking = speech.phase !== 'idle';

  const listen = () => {
    const { selectionStart, selectionEnd } = field.current ?? {
      selectionStart: value.length,
      selectionEnd: value.length,
    };
    // A selection is left out of both parts, so what is heard replaces it: with "him" selected in
    // "Tell him now", they are "Tell " and " now".
    heardPlace.current = { before: value.slice(0, selectionStart), after: value.slice(selectionEnd) };
    sendsWhenHeard.current = false;
    speech.start();
    // There Enter sends what was said; on the button it would only end the listening.
    field.current?.focus();
  };
  // During dictation this only ends the listening; the speech callback sends once the final text
  // is there. If listening fails, no final text comes and nothing is sent.
  const submit = () => {
    if (!isSpeaking) return onSubmit(value);
    sendsWhenHeard.current = true;
    speech.finish();
  };

  const takeExample = (event: KeyboardEvent): boolean => {
    // Tab is taken only where the example is what the empty field shows. Otherwise it goes on
    // moving the focus.
    if (event.key !== 'Tab' || event.shiftKey || value !== '' || placeholder !== undefined) return false;
    // A dialog would move the focus all the same.
    event.stopPropagation();
    onChange(example);
    return true;
  };
  const recall = ({ key, shiftKey }: KeyboardEvent): boolean => {
    // With Shift, the arrows select text, so they are left to the field.
    const found = shiftKey ? undefined : recallRequest(key, value, history, recalled.current);
    if (!found) return false;
    recalled.current = found.place;
    onChange(found.text);
    putCaret(found.text.length);
    return true;
  };
  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // While an input method is putting a letter together, Enter and the arrows belong to it.
    if (isComposing(event.nativeEvent)) return;
    // Both replace the whole text, so they rest during dictation, whose next update would
    // overwrite them. Preventing the default keeps the focus and the caret from moving as well.
    if (!isSpeaking && (takeExample(event) || recall(event))) return event.preventDefault();
    if (event.key !== 'Enter' || event.shiftKey) return;
    // Also when nothing can be sent: a new line takes Shift+Enter.
    event.preventDefault();
    if (isSpeaking || (canSubmit && !isBusy)) submit();
  };

  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex items-end gap-1 rounded-xl border border-input bg-card p-1.5 shadow-xs transition-shadow focus-within:border-ring focus-within:ring-[3px] focus-within:ring-ring/30">
        <textarea
          ref={field}
          rows={1}
          value={value}
          maxLength={MAX_REQUEST_CHARS}
          readOnly={isSpeaking}
          placeholder={isSpeaking ? t('automationVoiceListening') : (placeholder ?? example)}
          aria-label={placeholder ?? t('automationNew')}
          onChange={({ target }) => onChange(target.value)}
          onKeyDown={press}
          className={cn(
            'field-sizing-content max-h-48 min-w-0 flex-1 resize-none bg-transparent px-1.5 py-1.5 text-sm leading-relaxed outline-none placeholder:text-muted-foreground',
            isTall && 'min-h-20',
          )}
        />
        {speech.isAvailable && <DictateButton speech={speech} isDisabled={isBusy} onStart={listen} />}
        {isBusy && onStop ? (
          <Button
            size="icon-sm"
            className="rounded-full"
            aria-label={t('automationBuilderStop')}
            onClick={onStop}
          >
            <Square aria-hidden className="size-3 fill-current" />
          </Button>
        ) : (
          <Button
            size="icon-sm"
            className="rounded-full disabled:opacity-40"
            aria-label={t('automationPlanSubmit')}
            disabled={isBusy || !(isSpeaking || canSubmit)}
            onClick={submit}
          >
            {isBusy ? <Spinner /> : <ArrowUp aria-hidden />}
          </Button>
        )}
      </div>
      {speech.error && (
        <p role="alert" className="px-1 text-destructive text-xs">
          {t(speech.error === 'mic' ? 'automationVoiceMicError' : 'automationVoiceFailed')}
        </p>
      )}
    </div>
  );
}

/**
 * Starts listening or ends it, also while it is still starting. In `finishing` it is locked, as
 * the last words are on their way.
 */
function DictateButton({
  speech: { phase, finish },
  isDisabled,
  onStart,
}: {
  speech: SpeechInput;
  isDisabled: boolean;
  onStart: () => void;
}) {
  const { t } = useTranslation('common');
  const isOn = phase !== 'idle';
  return (
    <IconButton
      label={t(isOn ? 'automationVoiceStop' : 'automationVoiceInput')}
      aria-pressed={isOn}
      disabled={phase === 'finishing' || isDisabled}
      onClick={isOn ? finish : onStart}
    >
      {phase === 'finishing' ? (
        <Spinner />
      ) : isOn ? (
        <Square aria-hidden className="size-3 animate-pulse fill-current text-destructive" />
      ) : (
        <Mic aria-hidden />
      )}
    </IconButton>
  );
}

/** One of several, and the same one for as long as the field is there. */
function useExample(): string {
  const { t } = useTranslation('common');
  // Drawn once, on the first render. Keeping the fraction rather than the example lets it fit
  // whatever list the language has: 0.5 of three examples gives index 1. As it stays below 1, the
  // index never reaches the length.
  const [fraction] = useState(Math.random);
  const examples = t('automationPlanExamples').split('\n');
  return examples[Math.floor(fraction * examples.length)] ?? '';
}
