/*
 * Shows the request as the title of a card and, where the automations feature is available, a
 * button that hands the text on as it is to start a new automation. Without the feature the card
 * has no button. It keeps no state, so the button stays after a press.
 */
import { Zap } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useAutomationsNav } from '#renderer/foundation/navigation/automations-nav.ts';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { Button } from '#renderer/kit/button.tsx';
import { ActionCard } from './action-card.tsx';

/** What the user wants to happen by itself from now on, to be made in the automation window. */
export function AutomationHandoffCard({ request }: { request: string }) {
  const { t } = useTranslation(['chat', 'common']);
  const { open } = useAutomationsNav();
  return (
    <ActionCard
      icon={<Zap aria-hidden className="size-4 text-warning" />}
      service={t('common:settingsAutomations')}
      title={request}
      actions={
        availableFeatures.automations && (
          <Button size="sm" onClick={({ currentTarget }) => open({ kind: 'new', request }, currentTarget)}>
            {t('automationCreate')}
          </Button>
        )
      }
    />
  );
}
