import { DEFAULT_LANGUAGE, matchSupportedLanguage, type SupportedUiLanguage } from '#shared/ui-language.ts';
import { deCoreDialogs } from './common/de-dialogs.ts';
import { enCoreDialogs } from './common/en-dialogs.ts';
import { esCoreDialogs } from './common/es-dialogs.ts';
import { frCoreDialogs } from './common/fr-dialogs.ts';
import { itCoreDialogs } from './common/it-dialogs.ts';
import { jaCoreDialogs } from './common/ja-dialogs.ts';
import { koCoreDialogs } from './common/ko-dialogs.ts';
import { zhHansCoreDialogs } from './common/zh-Hans-dialogs.ts';
import { zhHantCoreDialogs } from './common/zh-Hant-dialogs.ts';
import type { Translation } from './text-table.ts';

type CoreDialogs = Translation<typeof enCoreDialogs>;
type CoreDialog = keyof CoreDialogs;

const dialogs: Readonly<Record<SupportedUiLanguage, CoreDialogs>> = {
  ko: koCoreDialogs,
  en: enCoreDialogs,
  de: deCoreDialogs,
  es: esCoreDialogs,
  fr: frCoreDialogs,
  it: itCoreDialogs,
  ja: jaCoreDialogs,
  'zh-Hans': zhHansCoreDialogs,
  'zh-Hant': zhHantCoreDialogs,
};

/**
 * The texts of a dialog that the core shows itself, without a window's lookup. They need no setting and no
 * database, so a failed start can use them too.
 */
export function coreDialogTexts<Dialog extends CoreDialog>(
  dialog: Dialog,
  language: SupportedUiLanguage,
): CoreDialogs[Dialog] {
  // Laid over English, so that a text missing in the language never leaves a button blank.
  return Object.assign({}, enCoreDialogs[dialog], dialogs[language][dialog]);
}

/** The dialog of a failed start follows the system's language alone: the settings may be what failed. */
export function startupLogDialogTexts(locale: string): CoreDialogs['startupLogs'] {
  return coreDialogTexts('startupLogs', matchSupportedLanguage(locale) ?? DEFAULT_LANGUAGE);
}
