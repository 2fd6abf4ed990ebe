/*
 * Shows whether a needed service is connected and lets the user connect it. The query of connected
 * services decides what is shown, not the result of the connect call: starting only sets the card
 * waiting, and a later read that contains the service turns it into the connected line. While it
 * waits, each return to the window reads again.
 */
import { useQuery } from '@tanstack/react-query';
import { Check } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { ServiceMark } from '#renderer/kit/service-mark.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { type McpService, PROGRAM_MCP_SERVICES } from '#shared/automations/services.ts';
import { connectedServicesRead } from '../reads/automation-reads.ts';
import { useConnectService } from '../services/use-connect-service.tsx';

/** A service that the automation needs. `onConnected` hears once when it was connected while the card stood there. */
export function ConnectCard({
  service,
  isActive,
  onConnected,
}: {
  service: McpService;
  isActive: boolean;
  onConnected: () => void;
}) {
  const { t } = useTranslation('common');
  const { connect, keyDialog } = useConnectService();
  const { data: connected, isFetchedAfterMount, refetch } = useQuery(connectedServicesRead(useAccountId()));
  const [isWaiting, setWaiting] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const isConnected = connected?.includes(service) ?? false;
  const name = { service: PROGRAM_MCP_SERVICES[service].name };

  // Whether the last fresh read lacked the service. It starts as false, so a service that was
  // connected before the card appeared is not reported.
  const wasMissing = useRef(false);
  // Reads isActive and onConnected as they are when the effect runs, without making the effect run
  // again when they change.
  const tell = useEffectEvent(() => isActive && onConnected());
  useEffect(() => {
    // An old answer says nothing of how it is now.
    if (!isFetchedAfterMount) return;
    // The comparison has to come before the ref is overwritten. Missing and then connected goes
    // from true to a call and back to false, so rendering again doesn't report it twice.
    if (isConnected && wasMissing.current) tell();
    wasMissing.current = !isConnected;
    if (isConnected) setWaiting(false);
  }, [isConnected, isFetchedAfterMount]);

  useEffect(() => {
    // The listener exists only while the card waits, so coming back to the window at other times
    // reads nothing here.
    if (!isWaiting) return;
    // Whoever is back may have refused in the browser, or closed its page: the button is there again.
    const endWaiting = () => void refetch().finally(() => setWaiting(false));
    window.addEventListener('focus', endWaiting);
    return () => window.removeEventListener('focus', endWaiting);
  }, [isWaiting, refetch]);

  const start = async () => {
    setFailed(false);
    setWaiting(true);
    try {
      // A falsy result brings the button back without an error. Otherwise the card goes on waiting
      // until a read shows the service or the window gets the focus.
      if (!(await connect(service))) setWaiting(false);
    } catch (error) {
      console.error(`Connecting ${service} failed:`, error);
      // Unlike a falsy result, a thrown error also shows the failure line, which stays until the
      // next start.
      setWaiting(false);
      setFailed(true);
    }
  };

  if (isConnected) {
    return (
      <p className="flex items-center gap-1.5 text-muted-foreground text-sm">
        <Check aria-hidden className="size-4 text-success" />
        {t('automationBuilderConnected', name)}
      </p>
    );
  }
  // The dialog of useConnectService is rendered in this branch alone, so it goes away with the
  // button once the service is connected.
  return (
    <div className="flex flex-col gap-2 rounded-xl border bg-card p-3 text-sm">
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <ServiceMark service={service} className="size-5" />
        <p className="min-w-0 flex-1">{t('automationBuilderConnectNeed', name)}</p>
        {isWaiting ? (
          <p role="status" className="flex items-center gap-2 text-muted-foreground text-xs">
            <Spinner className="size-4" />
            {t('automationBuilderConnectWaiting', name)}
          </p>
        ) : (
          <Button size="sm" disabled={!isActive} onClick={() => void start()}>
            {t('automationBuilderConnect', name)}
          </Button>
        )}
      </div>
      {hasFailed && (
        <p role="alert" className="text-destructive text-xs">
          {t('automationBuilderConnectFailed', name)}
        </p>
      )}
      {keyDialog}
    </div>
  );
}
