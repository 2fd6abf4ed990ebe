/*
 * Keeps the user's choices for the next summary and turns them into one request for `onSummarize`.
 * Each choice has up to two layers: local state, which wins once it is set, and the stored
 * `prompts.summary`, which counts until then and is changed through `store`. A run begins in
 * `handleExecute` or in the prompt dialog, passes through `executeCustomPrompt` if the user's own
 * prompt is used, and ends in `request`, which leaves out whatever wasn't chosen.
 */
import { useRef, useState } from 'react';
import type { SummaryRequest } from '#bridge/contract/note-components.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { useAiSettings } from '#renderer/models/quality-options.tsx';
import {
  type CustomSummaryPrompt,
  isDetailedSummaryRequested,
  resolveSummaryOutputLanguage,
  stickyCustomSummaryPrompt,
} from '#shared/notes/summary-choices.ts';
import {
  getCustomPromptHistory,
  removeCustomPromptHistoryItem,
  upsertCustomPromptHistory,
} from './custom-prompts.ts';

/** What the user has chosen for one summary. */
export type SummaryOptions = Omit<SummaryRequest, 'noteId'>;

/** Null stands for a choice that was taken back, undefined for none: then what is stored counts. */
type Choice<T> = T | null | undefined;

/**
 * How the next summary is to be made. What outlives the window is stored, and is where every screen begins; what is
 * chosen here stays, whatever is stored later.
 */
export function useSummaryActionsController({
  modelId,
  contexts,
  onSummarize,
}: {
  modelId: string;
  contexts: SummaryOptions['contexts'];
  onSummarize: (options: SummaryOptions) => void;
}) {
  const [prompts, setPrompts] = useSettingsStorage('customPrompts', 'prompts', {});
  const stored = prompts.summary;
  // `change` gets what is stored at that moment, not what this render saw. If it returns
  // undefined, the `summary` key is dropped, and the prompts of other kinds stay.
  const store = (change: (summary: CustomSummaryPrompt | undefined) => CustomSummaryPrompt | undefined) =>
    setPrompts(({ summary, ...others }) => {
      const changed = change(summary);
      return changed ? { ...others, summary: changed } : others;
    });
  const { settings } = useAiSettings();

  const [additionalInstruction, setAdditionalInstruction] = useState('');
  const [isInstructionVisible, setIsInstructionVisible] = useState(false);
  // Undefined until the user switches. After that even `false` beats the stored mode, since `??`
  // passes over undefined alone.
  const [chosenMode, setChosenMode] = useState<boolean>();
  const isCustomMode = chosenMode ?? stickyCustomSummaryPrompt(stored) !== undefined;
  const [isDialogOpen, setIsDialogOpen] = useState(false);
  // The mode to go back to if the dialog is closed without a summary. Nothing on screen depends on
  // it, so a ref will do.
  const modeBeforeDialog = useRef(false);
  const [typedPrompt, setTypedPrompt] = useState<string>();
  // A field that the user has emptied is '' and stays empty; with `||` the stored prompt would
  // come back while it is being deleted.
  const customPromptText = typedPrompt ?? stored?.text ?? '';
  const [chosenLanguage, setChosenLanguage] = useState<Choice<string>>();
  // With "French" stored, undefined gives "French", null gives no language, and "German" gives
  // "German".
  const outputLanguage = resolveSummaryOutputLanguage(
    chosenLanguage === undefined ? stored?.outputLanguage : (chosenLanguage ?? undefined),
  );
  const [isLanguageInputVisible, setIsLanguageInputVisible] = useState(false);
  const [languageInputValue, setLanguageInputValue] = useState('');

  const leaveCustomMode = () => {
    setChosenMode(false);
    store((summary) => ({ ...summary, text: summary?.text ?? '', useCustomMode: false }));
  };
  const setIsCustomMode = (isCustom: boolean) => {
    setIsDialogOpen(isCustom);
    if (!isCustom) return leaveCustomMode();
    // This is the mode from before the switch: true if the user's own prompt was already in use.
    // The switch to custom isn't stored until a prompt is run.
    modeBeforeDialog.current = isCustomMode;
    setChosenMode(true);
  };

  const request = (customPrompt?: string): SummaryOptions => {
    // An instruction goes along only while its field is visible, and never with a custom prompt.
    // Hidden text is kept in state but not sent.
    const instruction = isInstructionVisible && !customPrompt && additionalInstruction.trim();
    return {
      contexts,
      ...(customPrompt && { customPrompt }),
      ...(instruction && { additionalInstruction: instruction }),
      ...(outputLanguage && { outputLanguage }),
      ...(isDetailedSummaryRequested(settings.detailedSummary, modelId) && { detailed: true }),
    };
  };
  const executeCustomPrompt = (): boolean => {
    const prompt = customPromptText.trim();
    if (!prompt) return false;
    setTypedPrompt(prompt);
    store((summary) => ({
      ...upsertCustomPromptHistory(summary, prompt, outputLanguage),
      useCustomMode: true,
    }));
    // The prompt is handed over directly, because the state set above is seen only in the next
    // render.
    onSummarize(request(prompt));
    // Should the dialog report its closing after this, custom mode is kept instead of being left.
    modeBeforeDialog.current = true;
    setChosenMode(true);
    setIsDialogOpen(false);
    return true;
  };

  return {
    additionalInstruction,
    setAdditionalInstruction,
    isInstructionVisible,
    setIsInstructionVisible,

    isCustomMode,
    setIsCustomMode,
    isCustomPromptDialogOpen: isDialogOpen,
    /** Closed without a summary, the dialog leaves everything as it was. */
    handleCustomPromptDialogOpenChange(open: boolean) {
      if (open) return setIsCustomMode(true);
      setIsDialogOpen(false);
      // `leaveCustomMode` also writes to the store, so it is called only if the mode was off
      // before.
      if (modeBeforeDialog.current) setChosenMode(true);
      else leaveCustomMode();
    },

    customPromptText,
    updateCustomPrompt: setTypedPrompt,
    customPromptHistory: getCustomPromptHistory(stored),
    deleteCustomPromptHistoryItem(id: string) {
      store((summary) => removeCustomPromptHistoryItem(summary, id));
    },

    outputLanguage,
    isLanguageInputVisible,
    setLanguageInputValue,
    handleLanguagePopoverOpenChange(open: boolean) {
      if (open) setLanguageInputValue(outputLanguage ?? '');
      setIsLanguageInputVisible(open);
    },
    handleLanguageInputConfirm() {
      const language = resolveSummaryOutputLanguage(languageInputValue);
      // Null, not undefined: otherwise the stored language would count again after the user has
      // cleared the field.
      setChosenLanguage(language ?? null);
      setIsLanguageInputVisible(false);
      // Later summaries begin with the usual prompt again, until one is made with the user's own; this one doesn't.
      setChosenMode(isCustomMode);
      // Built anew instead of spread, so that `useCustomMode` falls away, and the old language too
      // if none was given. `||` lets the typed prompt replace an empty stored one.
      store((summary) => ({
        text: summary?.text || customPromptText,
        ...(summary?.history && { history: summary.history }),
        ...(language && { outputLanguage: language }),
      }));
    },

    handleExecute() {
      // With a blank prompt nothing is sent, and the mode stays as it is.
      if (isCustomMode) executeCustomPrompt();
      else onSummarize(request());
    },
    handleCustomPromptExecute: executeCustomPrompt,
  };
}
