/*
 * Puts together the tour's step: the picture with the language chip over it, then badge, title,
 * text and the button that ends the step. The chip is a sibling of `TourStage`, because inside
 * that `aria-hidden` picture screen readers couldn't reach it.
 */
import { ArrowRight } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { StepBody, StepButtons, StepFooter, StepMainButton, StepTitle } from '../stage/step-parts.tsx';
import { StepStage } from '../stage/step-stage.tsx';
import type { StepProps } from '../steps.tsx';
import { LanguageChip } from './language-chip.tsx';
import { TourStage } from './tour-stage.tsx';

/** What Orvo does, told by a picture of itself. */
export function TourStep({ onComplete }: StepProps) {
  // The button calls `onComplete` through an arrow function, so that the click event isn't handed
  // on as an argument.
  const { t } = useTranslation('onboarding');
  return (
    <>
      <StepStage size="full">
        <TourStage />
        <LanguageChip />
      </StepStage>
      <span className="mx-auto mt-4 rounded-full bg-secondary px-2.5 py-0.5 font-medium text-secondary-foreground text-xs">
        {t('tour.badge')}
      </span>
      <StepTitle className="mt-2">{t('tour.title')}</StepTitle>
      <StepBody className="mt-1">{t('tour.body')}</StepBody>
      <StepFooter>
        <StepButtons>
          <StepMainButton onClick={() => onComplete()}>
            {t('tour.start')}
            <ArrowRight aria-hidden />
          </StepMainButton>
        </StepButtons>
      </StepFooter>
    </>
  );
}
