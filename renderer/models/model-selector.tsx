/*
 * Shows the current model on a button and opens a menu to pick another, with switches for quality
 * where the catalogue has them. The requested id, from the owner or from local state, is resolved
 * against the models there are now, and if another one takes its place the owner is told. A pick
 * goes straight to the owner, except for a local model, which is first checked for installation
 * and may open the download dialog. Models of connected subscriptions move into submenus unless
 * they would be the sole content of the menu.
 */
import { Bot, ChevronDown, Sparkle } from 'lucide-react';
import {
  type ComponentProps,
  type ReactElement,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import {
  AUTO_MODEL_ID,
  hasOrvoCloudV2Catalog,
  isExtraAiOff,
  isLocalModelId,
  type ModelCatalogGroupId,
  type ModelDefinition,
  VESK_MODEL_ID,
} from '#shared/models/model-catalog.ts';
import { selectedModelName } from '#shared/texts/model-texts.ts';
import { GemmaLocalDownloadDialog } from './gemma-local-download-dialog.tsx';
import {
  findAwayModel,
  groupModels,
  isConnectedModelId,
  resolveModelChoice,
  withoutReplacedModels,
} from './model-choice.ts';
import { ModelRow } from './model-row.tsx';
import { QualityOption, useAiSettings } from './quality-options.tsx';
import { canAnswer, useModelCatalog } from './use-model-catalog.ts';
import { useOwnConnections } from './use-own-connections.ts';

/** The user's other subscriptions, each with a menu of its own. */
const SECTIONS = {
  codex: { label: 'ChatGPT', Icon: Bot },
  claude: { label: 'Claude', Icon: Sparkle },
} as const;

/** For as long as no catalogue names them. */
const SHORT_NAMES: Readonly<Record<string, string>> = { [AUTO_MODEL_ID]: 'Auto', [VESK_MODEL_ID]: 'Vesk' };

interface ModelSelectorProps {
  disabled?: boolean;
  /** With `onModelChange` the choice is the owner's; without, the selector keeps it. */
  selectedModelId?: string | undefined;
  /**
   * May return a promise; if it fails, the error is logged and the menu carries on.
   */
  onModelChange?: (modelId: string) => unknown;
  /**
   * Used when nothing is requested or the requested model is gone. If it isn't listed itself, the
   * first model is taken.
   */
  defaultModelId?: string | undefined;
  className?: string;
  variant?: 'default' | 'ghost';
  groupId?: ModelCatalogGroupId;
  /** In place of the group's. */
  models?: readonly ModelDefinition[];
  /** Behind the group's, such as the choice of none. */
  moreModels?: readonly ModelDefinition[];
  /**
   * The element becomes the menu's trigger through `asChild`, so it has to accept the ref and the
   * props that are passed to it. It gets the name as plain text and as a label with its badges.
   */
  renderTrigger?: (displayName: string, displayLabel: ReactNode) => ReactElement;
  contentProps?: ComponentProps<typeof DropdownMenuContent>;
  showDetailedSummary?: boolean;
  /** An option that is switched changes the width of the button, and the menu would follow it. */
  preserveMenuPositionOnToggle?: boolean;
  /** With `onOpenChange` the owner can open the menu, too. */
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
}

/** Chooses a language model, and how hard it works. */
export function ModelSelector({
  disabled = false,
  selectedModelId,
  onModelChange,
  defaultModelId,
  className,
  variant = 'default',
  groupId = 'general',
  models: givenModels,
  moreModels,
  renderTrigger,
  contentProps,
  showDetailedSummary = false,
  preserveMenuPositionOnToggle = false,
  open = false,
  onOpenChange,
}: ModelSelectorProps) {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const lookup = useTextLookup('transcript');
  const { catalogState, getModelsForGroup, refreshCatalog } = useModelCatalog();
  const { settings, toggle } = useAiSettings();
  const connections = useOwnConnections();
  const [ownChoice, setOwnChoice] = useState('');
  // It is `onModelChange` that decides who owns the choice: a `selectedModelId` without it is
  // ignored.
  const requested = onModelChange ? selectedModelId : ownChoice;
  const source = givenModels ?? getModelsForGroup(groupId);
  const models = useMemo(() => {
    // A list given by the owner is taken as it is, so no absent model is added to it. Otherwise
    // the chosen one is put behind the group's models, or it would be resolved to the default.
    const away = givenModels ? undefined : findAwayModel(requested, { models: source, groupId, connections });
    return withoutReplacedModels([...source, ...(away ? [away] : []), ...(moreModels ?? [])]);
  }, [source, givenModels, moreModels, requested, groupId, connections]);
  // Until the cloud catalogue is there, a requested model that isn't listed may still turn up and
  // must not be replaced.
  const isComplete = givenModels !== undefined || catalogState.cloudCatalog !== null;

  const resolvedId = resolveModelChoice(requested, { models, defaultModelId, isComplete });
  // Empty if the model can't answer, so that no row is checked and nothing is reported in its
  // place. A model that is off because extra AI is switched off still shows as the choice.
  const currentId = canAnswer(resolvedId) || isExtraAiOff(resolvedId) ? resolvedId : '';
  // Catches both a throw and a rejection of the owner's handler, as the callers don't wait for the
  // result.
  const report = useEffectEvent(async (modelId: string) => {
    try {
      await onModelChange?.(modelId);
    } catch (error) {
      console.error('Failed to update deprecated model selection:', error);
    }
  });
  // A model that is gone: its owner has to know what is used in its place.
  const isReplaced = Boolean(requested) && currentId !== '' && currentId !== requested && isComplete;
  // With "orvo/auto" requested and Vesk in the list, `currentId` is Vesk's id and the owner is
  // told to store it. Once the owner passes that id back, `isReplaced` is false and the effect
  // rests. The dependencies keep other renders from reporting the same replacement again.
  useEffect(() => {
    if (isReplaced) void report(currentId);
  }, [isReplaced, currentId]);

  const choose = (modelId: string) => {
    // Set even where the owner keeps the choice; `requested` then doesn't read it.
    setOwnChoice(modelId);
    void report(modelId);
  };
  const download = useLocalModelDownload(choose);
  // A local model isn't chosen at once: until it is known to be installed, the earlier choice
  // stays.
  const choosePossible = (modelId: string) => {
    if (isLocalModelId(modelId)) void download.chooseWhenInstalled(modelId);
    else choose(modelId);
  };

  // Looks at `source` and not at `models`, so neither an absent model that was added nor the extra
  // entries can bring the quality options up.
  const hasQualityOptions =
    (groupId === 'general' || groupId === 'chat') &&
    hasOrvoCloudV2Catalog(catalogState.cloudCatalog) &&
    source.some(({ id }) => !isConnectedModelId(id));
  const isVesk = currentId === VESK_MODEL_ID;
  // The stored setting counts for Vesk alone. With another model the switch shows as off, though
  // the setting itself isn't changed here.
  const isMax = hasQualityOptions && isVesk && settings.maxMode === true;
  const isDetailed = hasQualityOptions && isVesk && showDetailedSummary && settings.detailedSummary === true;

  // Falls back from the listed name to the short one and then to the id itself. An empty id with
  // no entry gives an empty name, and the label then asks to select a model.
  const nameOf = (id: string) => models.find((model) => model.id === id)?.name ?? SHORT_NAMES[id] ?? id;
  const name = nameOf(currentId);
  const displayName = selectedModelName(name, { maxMode: isMax, detailedSummary: isDetailed }, lookup);
  const displayLabel = (
    <span className="flex min-w-0 items-center gap-1">
      <span className="truncate">{name || tCommon('selectModel')}</span>
      {isMax && (
        <span className="rounded-full bg-primary/12 px-1.5 py-px font-semibold text-[10px] text-primary leading-4">
          MAX
        </span>
      )}
      {isDetailed && (
        <span className="whitespace-nowrap text-muted-foreground">· {t('modelPicker.detailedShort')}</span>
      )}
    </span>
  );

  const [isOpenedHere, setIsOpenedHere] = useState(false);
  // Either side can open the menu, but it takes both to close it: an owner that passes `open` as
  // true has to set it to false when `onOpenChange` says so.
  const isOpen = open || isOpenedHere;
  const trigger = useRef<HTMLButtonElement>(null);
  const shift = useTriggerShift(trigger, isOpen && preserveMenuPositionOnToggle, displayName);
  const { orvo, ...connected } = groupModels(models);
  const others = (['codex', 'claude'] as const).filter((key) => connected[key].length > 0);
  // Submenus are worth it only beside something else. Codex models alone are listed directly;
  // codex and claude models without any of Orvo's still get a submenu each.
  const isFlat = others.length === 0 || (others.length === 1 && orvo.length === 0);

  return (
    <>
      <DropdownMenu
        open={isOpen}
        onOpenChange={(next) => {
          setIsOpenedHere(next);
          onOpenChange?.(next);
          // Each opening asks for a newer catalogue. The menu doesn't wait for it, and a failure
          // leaves the list as it is.
          if (next) refreshCatalog().catch((error) => console.error('[ModelSelector]', error));
        }}
      >
        <DropdownMenuTrigger asChild ref={trigger} disabled={disabled}>
          {renderTrigger?.(displayName, displayLabel) ?? (
            <Button
              variant={variant === 'ghost' ? 'ghost' : 'outline'}
              size="sm"
              aria-label={`${tCommon('selectModel')}${displayName && `: ${displayName}`}`}
              className={cn(
                'h-7 justify-between gap-1 rounded-full px-2.5 text-xs has-[>svg]:px-2.5',
                className ?? 'w-full',
              )}
            >
              {displayLabel}
              <ChevronDown className="size-3 opacity-50" aria-hidden />
            </Button>
          )}
        </DropdownMenuTrigger>
        <DropdownMenuContent
          align="start"
          {...contentProps}
          className={cn('w-[200px]', contentProps?.className)}
          style={{ ...contentProps?.style, translate: `${-shift}px` }}
        >
          {hasQualityOptions && (
            <>
              <QualityOption
                option="maxMode"
                checked={isMax}
                isAvailable={isVesk}
                modelName={nameOf(VESK_MODEL_ID)}
                onToggle={toggle}
              />
              {showDetailedSummary && (
                <QualityOption
                  option="detailedSummary"
                  checked={isDetailed}
                  isAvailable={isVesk}
                  modelName={nameOf(VESK_MODEL_ID)}
                  onToggle={toggle}
                />
              )}
              <DropdownMenuSeparator />
            </>
          )}
          <DropdownMenuRadioGroup value={currentId} onValueChange={choosePossible}>
            {(isFlat ? models : orvo).map((model) => (
              <ModelRow key={model.id} model={model} />
            ))}
            {!isFlat && orvo.length > 0 && <DropdownMenuSeparator />}
          </DropdownMenuRadioGroup>
          {!isFlat &&
            others.map((key) => {
              const { label, Icon } = SECTIONS[key];
              return (
                <DropdownMenuSub key={key}>
                  <DropdownMenuSubTrigger>
                    <Icon className="size-4" />
                    {label}
                  </DropdownMenuSubTrigger>
                  <DropdownMenuSubContent className="w-[200px]">
                    <DropdownMenuRadioGroup value={currentId} onValueChange={choosePossible}>
                      {connected[key].map((model) => (
                        <ModelRow key={model.id} model={model} />
                      ))}
                    </DropdownMenuRadioGroup>
                  </DropdownMenuSubContent>
                </DropdownMenuSub>
              );
            })}
        </DropdownMenuContent>
      </DropdownMenu>
      <GemmaLocalDownloadDialog {...download.dialog} onDownloadComplete={choose} />
    </>
  );
}

/** The model on this device may have to be downloaded before it can be used. */
function useLocalModelDownload(choose: (modelId: string) => void) {
  // Remembers which model the dialog is about. It stays set after the dialog closes, so the dialog
  // keeps its name while it goes away.
  const [modelId, setModelId] = useState<string>();
  const [open, setOpen] = useState(false);
  return {
    dialog: { open, onOpenChange: setOpen, modelId },
    async chooseWhenInstalled(wantedId: string) {
      try {
        // An installed model is chosen without the dialog. If the check itself fails, nothing is
        // chosen and no dialog opens.
        if (await api.models.isInstalled(wantedId)) return choose(wantedId);
        setModelId(wantedId);
        setOpen(true);
      } catch (error) {
        console.error('Failed to check model installation:', error);
      }
    },
  };
}

/** How far the trigger's right edge has moved since its menu was opened. */
function useTriggerShift(
  trigger: { current: HTMLElement | null },
  isWatched: boolean,
  displayName: string,
): number {
  // The edge as it was when watching began; undefined while the menu is closed, so each opening
  // measures afresh.
  const right = useRef<number>(undefined);
  const [shift, setShift] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another name has another width
  useLayoutEffect(() => {
    // Measured in a layout effect, after the new name is in the button but before the browser
    // paints, so that the menu isn't seen to jump.
    const now = isWatched ? trigger.current?.getBoundingClientRect().right : undefined;
    right.current = now === undefined ? undefined : (right.current ?? now);
    // If the edge was at 300 on opening and a longer name moves it to 340, the shift is 40 and the
    // menu is translated by -40px. Back at 300 it is 0 again, since the first edge is kept.
    setShift(now === undefined || right.current === undefined ? 0 : now - right.current);
  }, [isWatched, displayName]);
  return shift;
}
