/*
 * Lets the user pick the model for extra AI features, with an additional entry that turns them
 * off. The choice is read and written through the 'extra' model preference, and the selector gets
 * the off entry beside its own models. Below the badges, a separate component watches the model
 * catalog and offers a retry when the cloud models couldn't be loaded.
 */
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { Badge } from '#renderer/kit/badge.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { ModelSelector } from '#renderer/models/model-selector.tsx';
import { useModelCatalog } from '#renderer/models/use-model-catalog.ts';
import { useModelPreference } from '#renderer/models/use-model-preference.ts';
import { EXTRA_AI_OFF_MODEL_ID, type ModelDefinition } from '#shared/models/model-catalog.ts';
import { SettingsRow } from '../settings-row.tsx';

/** The model for what is done beside the notes, which may also be none. */
export function ExtraModelRow() {
  const { t } = useTranslation('common');
  const { selectedModelId, defaultModelId, setModelId } = useModelPreference('extra');
  // Off is offered as an ordinary model definition, so choosing it goes through the same
  // setModelId as a real model and needs no flag of its own. The memo keeps the array's identity
  // between renders until the translation function changes, for instance with the language.
  const moreModels = useMemo<ModelDefinition[]>(
    () => [
      {
        id: EXTRA_AI_OFF_MODEL_ID,
        name: t('extraAiOff'),
        description: t('extraAiOffDescription'),
        provider: '',
        tier: 'free',
      },
    ],
    [t],
  );

  return (
    <SettingsRow
      label={t('extraAiFeatures')}
      description={t('extraAiFeaturesDescription')}
      footer={
        <div className="grid gap-1.5">
          <div className="flex flex-wrap items-center gap-1.5 text-muted-foreground">
            {t('extraAiFeaturesInclude')}
            <Badge variant="secondary">{t('translation')}</Badge>
            <Badge variant="secondary">{t('futureFeatures')}</Badge>
          </div>
          <CatalogFailure />
        </div>
      }
    >
      <ModelSelector
        groupId="extra_ai"
        moreModels={moreModels}
        selectedModelId={selectedModelId}
        defaultModelId={defaultModelId}
        onModelChange={setModelId}
        contentProps={{ align: 'end' }}
        className="w-36"
      />
    </SettingsRow>
  );
}

function CatalogFailure() {
  const { t } = useTranslation('common');
  const { catalogState, refreshCatalog } = useModelCatalog();
  const [isRetrying, setIsRetrying] = useState(false);
  const { cloudCatalog, status } = catalogState;
  // Nothing shows without the cloud service or once a cloud catalog is there, even if a later
  // refresh fails. isRetrying keeps the alert in place during a retry: when status goes from
  // 'error' to 'loading', the message would otherwise vanish and come back if the retry failed.
  if (!bootstrap.services.has('cloud') || cloudCatalog || !(status === 'error' || isRetrying)) return null;
  const retry = () => {
    setIsRetrying(true);
    // The catch stands before the finally, so a failed refresh is logged and the button is freed
    // in either case, with no rejection left unhandled.
    refreshCatalog()
      .catch((error) => console.error('[Settings] The models could not be listed:', error))
      .finally(() => setIsRetrying(false));
  };
  return (
    <div role="alert" className="flex items-center gap-2 text-destructive">
      {t('cloudModelsLoadFailed')}
      <Button variant="outline" size="sm" disabled={isRetrying || status === 'loading'} onClick={retry}>
        {t('retry')}
      </Button>
    </div>
  );
}
