/*
 * Lays out the settings rows for stored files, the game, updates, release notes, the support log
 * and deleted notes. Which of the optional rows appear is decided outside React, by `hasGame` and
 * by the services taken from `bootstrap` when the module loads. Rows that need queries or state of
 * their own are separate components. `onClose` is for what leads out of the settings: the game's
 * button uses it here, and the deleted notes get it handed on.
 */
import { useQuery } from '@tanstack/react-query';
import { ExternalLink } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { hasGame } from '#renderer/home/game-web-view.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { useAppUpdate } from '#renderer/updates/app-update-provider.tsx';
import type { SectionProps } from '../sections.ts';
import { SettingsRow, SettingsRows } from '../settings-row.tsx';
import { NoteTrashSection } from './note-trash-section.tsx';
import { SupportLogSection } from './support-log-section.tsx';
import { UpdatesStatus } from './updates-status.tsx';

const { services } = bootstrap;

/** Which Orvo this is, where it keeps things, and what to do when something is gone or doesn't work. */
export function AboutSection({ onClose }: SectionProps) {
  const { t } = useTranslation('common');
  const { navigate } = useNavigation();
  const { openWhatsNew } = useAppUpdate();
  // Until the version has been read, or when reading it fails, `version` is undefined and the
  // update row simply goes without a description.
  const { data: version } = useQuery({ queryKey: ['version'], queryFn: () => api.app.getVersion() });
  const openFolder = () => {
    // Nobody awaits a click handler, so a rejection has to be caught here; it goes to the console.
    api.actions.openStorageFolder().catch((error) => console.error('Failed to open storage folder:', error));
  };
  return (
    <SettingsRows>
      <SettingsRow label={t('savedFiles')} description={t('savedFilesDescription')}>
        <Button variant="outline" size="sm" onClick={openFolder}>
          <ExternalLink aria-hidden />
          {t('openFolder')}
        </Button>
      </SettingsRow>
      {hasGame && (
        <SettingsRow label={t('squareZabbleGame')}>
          <Button
            variant="outline"
            size="sm"
            onClick={() => {
              navigate({ section: 'game' });
              onClose();
            }}
          >
            {t('play')}
          </Button>
        </SettingsRow>
      )}
      <SettingsRow
        label={t('updateSettingsLabel')}
        description={version && t('updateSettingsDescription', { version })}
      >
        {services.has('updates') && <UpdatesStatus />}
      </SettingsRow>
      {services.has('releaseNotes') && (
        <SettingsRow label={t('updateWhatsNew')}>
          <Button variant="outline" size="sm" onClick={openWhatsNew}>
            {t('whatsNewView')}
          </Button>
        </SettingsRow>
      )}
      {services.has('support') && <SupportLogSection />}
      <NoteTrashSection onClose={onClose} />
    </SettingsRows>
  );
}
