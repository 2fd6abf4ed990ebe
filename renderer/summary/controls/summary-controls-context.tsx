/*
 * Gathers everything that decides how a note is summarised into one context, which the buttons,
 * menus and dialogs read. Stored configuration, the actions' state, the team's templates and the
 * run status come from separate hooks and are merged into one object. A request runs from the
 * actions controller to onSummarize here, which checks for a model, adds the template's prompt and
 * starts the generation.
 */
import { createContext, type ReactNode, useContext, useState } from 'react';
import type { SummarySource } from '#shared/texts/summary-texts.ts';
import type { SummaryRunStatus } from '../summary-runs.ts';
import { type SummaryOptions, useSummaryActionsController } from '../use-summary-actions-controller.ts';
import { useSummaryConfig } from '../use-summary-config.ts';
import { useSummaryGeneration } from '../use-summary-generation.ts';
import { useTeamTemplateSummary } from '../use-team-template-summary.ts';

/**
 * The setter is left out because SummaryControls declares it anew, taking a plain boolean.
 */
type Controller = Omit<ReturnType<typeof useSummaryActionsController>, 'setIsCustomMode'>;

export interface SummaryControls extends Controller, ReturnType<typeof useSummaryConfig> {
  noteId: string;
  /** Undefined while no summary is being written. */
  status: SummaryRunStatus | undefined;
  isSummarizing: boolean;
  /** Opens by itself for who asks for a summary without a model to write it. */
  isModelMenuOpen: boolean;
  setIsModelMenuOpen: (isOpen: boolean) => void;
  selectedSources: readonly SummarySource[];
  setIsCustomMode: (isCustom: boolean) => void;
  team: ReturnType<typeof useTeamTemplateSummary>;
  /** Null is the usual summary. */
  selectTemplate: (templateId: string | null) => void;
}

const Context = createContext<SummaryControls | undefined>(undefined);

export function useSummaryControls(): SummaryControls {
  // The context has no default, so a control outside the provider fails at once with a clear
  // message.
  const controls = useContext(Context);
  if (!controls) throw new Error('useSummaryControls must be used within SummaryControlsProvider');
  return controls;
}

/** How a note is summarised, for all controls in it. */
export function SummaryControlsProvider({
  noteId,
  hasSummary = false,
  onSummarize,
  children,
}: {
  noteId: string;
  hasSummary?: boolean;
  /** Called when a summary was asked for. */
  onSummarize?: () => void;
  children: ReactNode;
}) {
  const config = useSummaryConfig(noteId);
  const { status, hasModel, summarize } = useSummaryGeneration(noteId, config.modelId);
  const team = useTeamTemplateSummary();
  const template = team.activeTemplate;
  const [isModelMenuOpen, setIsModelMenuOpen] = useState(false);
  // An empty modelId falls back to the default model too, as || passes over empty strings.
  const controller = useSummaryActionsController({
    modelId: config.modelId || config.defaultModelId,
    contexts: config.contexts,
    async onSummarize(options: SummaryOptions) {
      // Ends here without a model: the menu opens, nothing is started, and the caller's
      // onSummarize isn't called.
      if (!(await hasModel())) return setIsModelMenuOpen(true);
      // A prompt that comes with the request goes before the one of the active template.
      const customPrompt = options.customPrompt ?? template?.prompt;
      // Not awaited, so the caller hears of the request right away and not when the summary is
      // finished.
      void summarize({ ...options, ...(customPrompt && { customPrompt }) }, hasSummary);
      onSummarize?.();
    },
  });
  const controls: SummaryControls = {
    ...config,
    ...controller,
    noteId,
    status,
    isSummarizing: status !== undefined,
    isModelMenuOpen,
    setIsModelMenuOpen,
    selectedSources: config.availableSources.filter((source) => config.contexts[source]),
    team,
    // Custom mode is left first, since it would otherwise hide the chosen template in the menu.
    // This holds for null as well.
    selectTemplate(templateId) {
      controller.setIsCustomMode(false);
      team.selectTemplate(templateId);
    },
  };
  return <Context.Provider value={controls}>{children}</Context.Provider>;
}
