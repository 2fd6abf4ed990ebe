import { type ChangeEvent, type KeyboardEvent, useRef, useState } from 'react';
import { isComposing } from '#renderer/kit/composing.ts';
import { MAX_SPEAKER_NAME_LENGTH } from '#shared/transcript/speaker-settings.ts';

/**
 * For a text field with the name of a person. What was typed counts once the field is left, also with Enter; Escape takes
 * it back. Afterwards the stored name shows again, unless `onLeave` answers false: then what was typed waits for another try.
 */
export function useNameField(
  name: string,
  /** Gets the name without blanks around it; the stored one after Escape. */
  onLeave: (typed: string) => Promise<boolean | undefined>,
) {
  const [draft, setDraft] = useState<string | null>(null);
  const [isSaving, setSaving] = useState(false);
  const isCancelled = useRef(false);
  const typed = draft ?? name;

  const leave = async () => {
    const text = isCancelled.current ? name : typed;
    isCancelled.current = false;
    setSaving(true);
    const isTaken = await onLeave(text.trim());
    setSaving(false);
    if (isTaken !== false) setDraft(null);
  };
  return {
    typed,
    field: {
      value: typed,
      disabled: isSaving,
      maxLength: MAX_SPEAKER_NAME_LENGTH,
      spellCheck: false,
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) => setDraft(target.value),
      onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
        if (isComposing(event.nativeEvent) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        isCancelled.current = event.key === 'Escape';
        event.currentTarget.blur();
      },
      onBlur: () => void leave(),
    },
  };
}
