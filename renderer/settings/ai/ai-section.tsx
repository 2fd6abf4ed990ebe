/*
 * Lays out the AI settings as rows, some of which depend on the machine and on the services the
 * app was started with. Each row reads and writes its own stored settings, so the section itself
 * passes nothing down. The summary row warns when its switch is on but no usable model is chosen.
 * The cloud row joins two separate flags into one switch, or shows plain text where the cloud is
 * the machine's only way to transcribe.
 */
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { Badge } from '#renderer/kit/badge.tsx';
import { useModelAvailability } from '#renderer/models/model-provider.tsx';
import { canAnswer } from '#renderer/models/use-model-catalog.ts';
import { useModelPreference } from '#renderer/models/use-model-preference.ts';
import { machine } from '#renderer/recording/machine.ts';
import { useCloudTranscriptionSwitch } from '#renderer/recording/use-cloud-transcription-switch.ts';
import {
  changeTranscriptionSettings,
  useTranscriptionSettings,
} from '#renderer/recording/use-transcription-settings.ts';
import { isLocalModelId } from '#shared/models/model-catalog.ts';
import { SettingsRow, SettingsRows, SettingsSwitchRow } from '../settings-row.tsx';
import { ExtraModelRow } from './extra-model-row.tsx';
import { ModelServerRows } from './model-server-rows.tsx';
import { SpeechModelRow } from './speech-model-row.tsx';

/** Which models work for the user, and what they do by themselves. */
export function AiSection() {
  // The speech model row is left out on machines that transcribe only in the cloud. Such a machine
  // still gets the cloud row, as long as the cloud service is there.
  return (
    <SettingsRows>
      <ExtraModelRow />
      <SummaryRow />
      {!machine.isCloudTranscriptionOnly && <SpeechModelRow />}
      {bootstrap.services.has('cloud') && <CloudTranscriptionRow />}
      <ModelServerRows />
    </SettingsRows>
  );
}

function SummaryRow() {
  const { t } = useTranslation('common');
  const [summarizes, setSummarizes] = useSettingsStorage('settings', 'autoSummarizeAfterRecording', false);
  const { modelId } = useModelPreference('summary');
  const { isModelTypeInstalled } = useModelAvailability();
  // A local model counts only once the llm type is installed, while other models need just
  // canAnswer. So a chosen local model that isn't installed gives false, and the footer asks for a
  // model if summaries are on.
  const hasModel = canAnswer(modelId) && (!isLocalModelId(modelId) || isModelTypeInstalled('llm'));
  return (
    <SettingsSwitchRow
      label={t('autoSummarizeAfterRecording')}
      description={t('autoSummarizeAfterRecordingDescription')}
      // Otherwise recordings would end without a summary, and without a word.
      footer={summarizes && !hasModel && <p role="status">{t('modelRequired')}</p>}
      checked={summarizes}
      onCheckedChange={setSummarizes}
    />
  );
}

function CloudTranscriptionRow() {
  const { t } = useTranslation('common');
  const { t: tTranscript } = useTranslation('transcript');
  const [isOn, setIsOn] = useSettingsStorage('settings', 'cloudTranscriptionEnabled', false);
  const { useTranscriptionApi } = useTranscriptionSettings();
  // Turning on goes through this hook, and both flags are written in its callback rather than in
  // the switch handler. The switch therefore stays off until the hook runs the callback. Both must
  // be written, because the switch shows on only when both are true. Turning off writes isOn
  // alone, which is enough to make the pair false.
  const switchCloud = useCloudTranscriptionSwitch(() => {
    setIsOn(true);
    changeTranscriptionSettings({ useTranscriptionApi: true });
  });
  const label = (
    <span className="flex items-center gap-2">
      {t('cloudTranscription')}
      <Badge variant="secondary">{t('beta')}</Badge>
    </span>
  );
  // Placed after the hooks, since React needs them called in the same order on each render.
  if (machine.isCloudTranscriptionOnly) {
    return (
      <SettingsRow label={label} description={tTranscript('cloudTranscriptionIntelMacOnly')}>
        <span className="text-muted-foreground text-sm">{tTranscript('cloudTranscriptionAlwaysOn')}</span>
      </SettingsRow>
    );
  }
  return (
    <SettingsSwitchRow
      label={label}
      description={tTranscript('cloudTranscriptionDescription')}
      // Whoever turned it off where recordings begin finds it off here.
      checked={isOn && useTranscriptionApi}
      onCheckedChange={(next) => (next ? switchCloud(true) : setIsOn(false))}
    />
  );
}
