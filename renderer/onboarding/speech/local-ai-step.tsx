/*
 * Introduces the local model with a drawn menu and a single button, and passes itself over where
 * `machine` allows cloud transcription only. In that case the step draws nothing and ends from an
 * effect. The menu is a picture, not a control: `inert` keeps clicks and the focus out, and its
 * rows depend on whether there is a cloud service.
 */
import { Check } from 'lucide-react';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { machine } from '#renderer/recording/machine.ts';
import { LOCAL_MODEL } from '#shared/models/model-catalog.ts';
import { StepBody, StepButtons, StepFooter, StepMainButton, StepTitle } from '../stage/step-parts.tsx';
import { StepStage } from '../stage/step-stage.tsx';
import type { StepProps } from '../steps.tsx';

/** Tells of the language model that runs on this device. */
export function LocalAiStep({ onComplete }: StepProps) {
  const { t } = useTranslation('onboarding');
  const isMissing = machine.isCloudTranscriptionOnly;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    // Called from an effect because the parent may change its state in `onComplete`, which must
    // not happen while this renders. The empty dependency list keeps later renders from ending the
    // step again.
    if (isMissing) onComplete();
  }, []);
  // Has to stay below the hooks, which React needs in the same order on each render.
  if (isMissing) return null;
  return (
    <>
      <StepStage size="full">
        <div className="grid h-full place-items-center">
          <ModelMenuPicture />
        </div>
      </StepStage>
      <StepTitle>{t('localAi.title')}</StepTitle>
      <StepBody>{t('localAi.body')}</StepBody>
      <StepFooter>
        <StepButtons>
          <StepMainButton onClick={() => onComplete()}>{t('localAi.next')}</StepMainButton>
        </StepButtons>
      </StepFooter>
    </>
  );
}

/** The menu of models, with the local one picked. Those of the cloud are in it where there is one. */
export function ModelMenuPicture() {
  const { t } = useTranslation('transcript');
  const cloudModels = [
    { name: 'Auto', description: t('modelPicker.autoDescription') },
    { name: 'Vesk', description: t('modelPicker.proDescription') },
  ];
  const local = { name: LOCAL_MODEL.name, description: t('modelPicker.localDescription'), isLocal: true };
  // The local row comes last: three rows with the cloud, one without.
  const rows = [...(bootstrap.services.has('cloud') ? cloudModels : []), local];
  return (
    <div
      inert
      className="w-[300px] rounded-xl border border-(--stage-hair) bg-(--stage-card) p-1.5 shadow-lg"
    >
      {rows.map(({ name, description, ...row }) => {
        // Asks whether the key is there, not what it holds. The cloud rows must leave `isLocal`
        // out; even `isLocal: false` would give them the badge and the check mark.
        const isLocal = 'isLocal' in row;
        return (
          <div
            key={name}
            className={cn(
              'flex items-center gap-2 rounded-lg px-2.5 py-2 leading-snug',
              isLocal && 'bg-(--stage-paper)',
            )}
          >
            <span className="min-w-0 flex-1">
              <span className="flex items-center gap-1.5 text-[13px]">
                {name}
                {isLocal && (
                  <span className="rounded border border-(--stage-hair) px-1 text-(--stage-soft) text-[9px]">
                    LOCAL
                  </span>
                )}
              </span>
              <span className="block text-(--stage-soft) text-[10.5px]">{description}</span>
            </span>
            {isLocal && <Check className="size-4 shrink-0" />}
          </div>
        );
      })}
    </div>
  );
}
