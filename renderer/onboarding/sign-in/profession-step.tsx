/*
 * Shows the professions as a group of pills, preselects one from the account where it can, and
 * stores the choice before the step ends. The suggestion fetched on mount and the user's own press
 * write the same `selected` state, and `hasPicked` decides between them. The pill for "other"
 * gives way to a text field while `isEditing` is set; what was typed stays in `ownText` after the
 * field is gone. Going on runs through `save`, which reaches `onComplete` whether or not the
 * profile took the answer, while "Later" calls it directly.
 */
import { Check } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { trackDesktopEvent } from '#renderer/foundation/analytics.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { TextField } from '#renderer/kit/text-field.tsx';
import { answerInTime } from '../answer-in-time.ts';
import { StepBody, StepButtons, StepFooter, StepMainButton, StepTitle } from '../stage/step-parts.tsx';
import type { StepProps } from '../steps.tsx';
import {
  CUSTOM_PROFESSION_MAX_LENGTH,
  PROFESSION_OPTIONS,
  type Profession,
  suggestedProfession,
} from './professions.ts';

/** Asks what the user does, and keeps it in the account's profile. */
export function ProfessionStep({ onComplete }: StepProps) {
  const { t } = useTranslation('onboarding');
  const [selected, setSelected] = useState<Profession | null>(null);
  const [schoolEmail, setSchoolEmail] = useState<string | null>(null);
  const [ownText, setOwnText] = useState('');
  const [isEditing, setIsEditing] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  // A ref, not state: the effect below runs once and keeps the values of its first render, but
  // reads the current value through the ref.
  const hasPicked = useRef(false);

  useEffect(() => {
    // One suggestion needs both answers, the profile for the profession and the school flag, the
    // session for the address. If either call rejects, nothing is preselected and the pills work
    // as before.
    Promise.all([api.auth.getProfile(), api.auth.getSession()])
      .then(([answer, { email }]) => {
        const suggestion = suggestedProfession(answer.success ? answer.profile : null, email);
        // The answers may come after the user has pressed a pill. Then the whole suggestion is
        // dropped, the school hint included.
        if (!suggestion || hasPicked.current) return;
        setSelected(suggestion.profession);
        setSchoolEmail(suggestion.schoolEmail);
      })
      .catch((error) => console.error('[ProfessionStep] Failed to read the profile:', error));
  }, []);

  // The field keeps the raw text, the checks use this: " baker " counts as "baker", and spaces
  // alone count as empty.
  const ownProfession = ownText.trim();
  const pick = (profession: Profession) => {
    hasPicked.current = true;
    setSelected(profession);
    // The hint belongs to the suggestion, so it goes with the first press, even on the pill that
    // was suggested.
    setSchoolEmail(null);
    setIsEditing(profession === 'other');
  };
  // Runs on Enter and when the field loses the focus. With an empty text the field stays open;
  // otherwise the pill comes back with the typed text as its label.
  const endEditing = () => {
    if (ownProfession) setIsEditing(false);
  };

  const save = async (profession: Profession) => {
    setIsSaving(true);
    // Both handlers turn the outcome into a boolean, so a refusal and a rejection carry on below
    // alike. Without the second one a failed call would skip `onComplete` and leave the buttons
    // disabled, as `isSaving` isn't reset here.
    const saved = await answerInTime(api.auth.setProfession(profession)).then(
      ({ success }) => success,
      (error) => {
        console.error('[ProfessionStep] Failed to save profession:', error);
        return false;
      },
    );
    // Spreading `false` adds no key, so `profession_other` is present just for "other". The
    // profile gets the bare id.
    void trackDesktopEvent('onboarding_profession_answered', {
      profession,
      ...(profession === 'other' && { profession_other: ownProfession }),
      saved,
    });
    onComplete();
  };
  // Also while the text is being written: the press on the button ends that.
  const canGoOn = selected !== null && (selected !== 'other' || ownProfession !== '');

  return (
    <>
      <div className="my-auto">
        <StepTitle>{t('profession.title')}</StepTitle>
        <StepBody>{t('profession.body')}</StepBody>
        <div className="mt-5 flex flex-wrap justify-center gap-2">
          {PROFESSION_OPTIONS.map(({ id, icon: Icon, labelKey }) => {
            const isSelected = selected === id;
            if (id === 'other' && isEditing)
              return <OwnProfession key={id} text={ownText} onChange={setOwnText} onEnd={endEditing} />;
            return (
              <Button
                key={id}
                variant="outline"
                aria-pressed={isSelected}
                disabled={isSaving}
                className={cn(
                  'h-8 rounded-full px-3',
                  isSelected &&
                    'border-foreground bg-foreground text-background hover:bg-foreground/85 hover:text-background dark:bg-foreground dark:hover:bg-foreground/85',
                )}
                onClick={() => pick(id)}
              >
                {isSelected ? <Check aria-hidden /> : <Icon aria-hidden />}
                {(id === 'other' && ownProfession) || t(labelKey)}
              </Button>
            );
          })}
        </div>
        <p role="status" className="mt-3 min-h-5 text-center text-muted-foreground text-xs">
          {schoolEmail && t('profession.schoolHint', { email: schoolEmail })}
        </p>
      </div>
      <StepFooter className="mt-0">
        <StepButtons>
          <Button
            variant="secondary"
            size="lg"
            disabled={isSaving}
            onClick={() => {
              void trackDesktopEvent('onboarding_profession_skipped');
              onComplete();
            }}
          >
            {t('later')}
          </Button>
          <StepMainButton
            disabled={!canGoOn || isSaving}
            onClick={() => {
              // `canGoOn` has already disabled the button for null; the check narrows the type for
              // `save`.
              if (selected) void save(selected);
            }}
          >
            {t('profession.next')}
          </StepMainButton>
        </StepButtons>
      </StepFooter>
    </>
  );
}

function OwnProfession({
  text,
  onChange,
  onEnd,
}: {
  text: string;
  onChange(text: string): void;
  onEnd(): void;
}) {
  const { t } = useTranslation('onboarding');
  const field = useRef<HTMLInputElement>(null);
  // The pressed pill has been replaced by this field, so the focus has to be moved here for the
  // user to type at once and for `onBlur` to come later.
  useEffect(() => field.current?.focus(), []);
  return (
    <TextField
      ref={field}
      value={text}
      placeholder={t('profession.customPlaceholder')}
      aria-label={t('profession.customPlaceholder')}
      maxLength={CUSTOM_PROFESSION_MAX_LENGTH}
      autoComplete="off"
      className="h-8 w-44 rounded-full"
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={(event) => {
        // While an input method is composing, Enter confirms the characters and must not close the
        // field.
        if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
        // The key would press the button that gets the focus now.
        event.preventDefault();
        onEnd();
      }}
      onBlur={onEnd}
    />
  );
}
