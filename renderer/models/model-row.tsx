/*
 * Draws one model as a radio item of the selector's menu, with its name and whatever there is to
 * say about it below. A local model gets a badge and one from a connected subscription a heavier
 * name. The explanation is a fixed text for a few known ids, with an icon whose tooltip lists the
 * featured models; a model with neither shows just its name, unless extra AI is off for it, in
 * which case its own description appears.
 */
import { Info } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { DropdownMenuRadioItem } from '#renderer/kit/dropdown-menu.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import {
  AUTO_MODEL_ID,
  isExtraAiOff,
  isLocalModelId,
  type ModelDefinition,
  VESK_MODEL_ID,
} from '#shared/models/model-catalog.ts';
import { featuredModelsText } from '#shared/texts/model-texts.ts';
import { isConnectedModelId } from './model-choice.ts';

/** What works behind the model that picks the best one by itself. */
const VESK_FEATURED_MODELS = ['GPT 6.1 Sol', 'Opus 5.5'];

/**
 * Returns a translation key and not the text, which the row looks up. Other models get undefined
 * and so no fixed sentence.
 */
function descriptionKey(id: string) {
  if (id === AUTO_MODEL_ID) return 'modelPicker.autoDescription';
  if (id === VESK_MODEL_ID) return 'modelPicker.proDescription';
  return isLocalModelId(id) ? 'modelPicker.localDescription' : undefined;
}

export function ModelRow({ model }: { model: ModelDefinition }) {
  const { t } = useTranslation('transcript');
  const lookup = useTextLookup('transcript');
  const description = descriptionKey(model.id);
  // For this model the fixed list wins over any `featuredModels` that the catalogue gives it.
  const featured = model.id === VESK_MODEL_ID ? VESK_FEATURED_MODELS : (model.featuredModels ?? []);
  // An empty text leaves out the icon, and without a description the whole line goes as well.
  const featuredText = featuredModelsText(featured, lookup);
  return (
    <DropdownMenuRadioItem value={model.id} className="items-start *:data-[state=checked]:top-3">
      <span className="min-w-0">
        <span className={cn('block', isConnectedModelId(model.id) && 'font-medium')}>
          {model.name}
          {isLocalModelId(model.id) && (
            <span aria-hidden className="ml-1.5 rounded border px-1 text-[9px] text-muted-foreground">
              LOCAL
            </span>
          )}
        </span>
        {isExtraAiOff(model.id) && (
          <span className="block text-muted-foreground text-xs leading-snug">{model.description}</span>
        )}
        {(description || featuredText) && (
          <span className="block break-words-whole text-muted-foreground text-xs leading-snug">
            {description && t(description)}
            {featuredText && (
              <Tooltip>
                <TooltipTrigger asChild>
                  <span role="img" aria-label={featuredText} className="ml-1 inline-block align-[-2px]">
                    <Info className="size-3!" aria-hidden />
                  </span>
                </TooltipTrigger>
                <TooltipContent side="right" className="whitespace-pre-line">
                  {featuredText}
                </TooltipContent>
              </Tooltip>
            )}
          </span>
        )}
      </span>
    </DropdownMenuRadioItem>
  );
}
