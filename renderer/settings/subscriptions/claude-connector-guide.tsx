/*
 * Explains in three steps how to connect Claude to the user's notes, and opens the connector
 * directory outside the app. It keeps no state and doesn't learn whether the user finished the
 * steps, so it looks the same before and after.
 */
import { ExternalLink } from 'lucide-react';
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { AgentAppLogo } from '../agent-apps/agent-app-logo.tsx';

/** Where Claude's users add what it may read. */
const CLAUDE_CONNECTOR_URL = 'https://claude.com/connectors';

/** How Claude gets to the user's notes, wherever they talk with it. */
export function ClaudeConnectorGuide() {
  const { t } = useTranslation('common');
  // Ties the section to its heading through aria-labelledby; a generated id stays unique if the
  // guide is on the page more than once.
  const headingId = useId();
  // A failure to open the directory is only logged: nothing on screen changes, and the button can
  // be pressed again.
  const openDirectory = () => {
    api.app
      .openExternal(CLAUDE_CONNECTOR_URL)
      .catch((error) => console.error('[Settings] The connector directory could not be opened:', error));
  };
  return (
    <section aria-labelledby={headingId} className="grid gap-2 rounded-lg border bg-card p-4 text-sm">
      <h4 id={headingId} className="flex items-center gap-2 font-medium">
        <AgentAppLogo choice="claude" />
        {t('claudeConnectorTitle')}
      </h4>
      <p className="text-muted-foreground text-xs">{t('claudeConnectorDescription')}</p>
      <ol className="grid list-decimal gap-1 pl-5 marker:text-muted-foreground">
        <li>{t('claudeConnectorStepOpen')}</li>
        <li>{t('claudeConnectorStepConnect')}</li>
        <li>{t('claudeConnectorStepApprove')}</li>
      </ol>
      <p className="text-muted-foreground text-xs">{t('claudeConnectorRequirement')}</p>
      <Button variant="outline" className="w-full" onClick={openDirectory}>
        <ExternalLink aria-hidden />
        {t('claudeConnectorDirectoryAction')}
      </Button>
    </section>
  );
}
