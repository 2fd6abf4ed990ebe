/*
 * Asks the user to allow a request to a web service, and for a key first if none is saved for it.
 * The saved keys are loaded while the call awaits an answer and matched against the service that
 * the input names. Approving then either answers at once or saves the typed key and answers after
 * that. Once the answer callback is gone, the card just shows the request and its status.
 */
import { useQuery } from '@tanstack/react-query';
import { ExternalLink } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import type { CallApiInput } from '#shared/chat/tools/api-call.ts';
import { resolveApiService } from '#shared/chat/tools/api-services.ts';
import { ActionCard, ActionCardContent, type CardStatus } from './action-card.tsx';

/**
 * Generic in the input, so cards for other kinds of calls can take the same props.
 */
export interface CallCardProps<Input> {
  icon: ReactNode;
  service: string;
  status: CardStatus;
  input: Input;
  /** Absent once the call has got its answer. */
  onResponse: ((approved: boolean) => void) | undefined;
}

/** A request to a web service. What is typed as its key goes to the core and never into the chat. */
export function ApiCallCard({ icon, service, status, input, onResponse }: CallCardProps<CallApiInput>) {
  const { t } = useTranslation('chat');
  const {
    data: saved,
    isPending,
    refetch,
  } = useQuery({
    queryKey: ['saved API services'],
    queryFn: () =>
      api.apiKeys.list().catch((error) => {
        // A failed load counts as no saved keys: the card then asks for one instead of offering no
        // way on.
        console.error('Failed to load saved API keys:', error);
        return [];
      }),
    enabled: onResponse !== undefined,
    // Another card may have saved one just now.
    staleTime: 0,
  });
  // Can be undefined for a service that isn't known; the card then shows the name as given and
  // asks for no key.
  const resolved = resolveApiService(input.service, saved ?? [], input.newService);
  // Waits for the list, so the field doesn't flash up for a service that has its key. With
  // replaceKey a key is asked for even if one is saved. TypeScript also learns from this constant
  // that resolved and onResponse are defined where it is true.
  const isKeyNeeded =
    onResponse !== undefined &&
    resolved !== undefined &&
    saved !== undefined &&
    (input.replaceKey === true || !saved.some(({ id }) => id === resolved.id));
  // Lives only in this component's state and isn't added to the input that the chat holds.
  const [key, setKey] = useState('');
  const [isSaving, setSaving] = useState(false);
  const [hasFailed, setFailed] = useState(false);

  const approve = async () => {
    if (!isKeyNeeded) {
      onResponse?.(true);
      return;
    }
    // Disables both buttons, so the call can't be approved twice or denied while the key is being
    // saved.
    setSaving(true);
    setFailed(false);
    try {
      await api.apiKeys.save(input.service, input.newService, key, resolved.host);
      // Other cards of the answer may call the same service.
      void refetch();
      // Comes after the awaited save, since the approved call needs the key. If saving fails, this
      // is skipped: the call stays unanswered, and the user can try again with what was typed.
      onResponse(true);
    } catch (error) {
      console.error('Failed to save API key:', error);
      setFailed(true);
    }
    // Reached after success and failure alike, as the catch doesn't throw again.
    setSaving(false);
  };

  // Encoded as in an address: { q: 'a b' } is shown as ?q=a+b.
  const query = input.query ? `?${new URLSearchParams(input.query)}` : '';
  return (
    <form
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load a page. Being a form, it
        // also lets Enter in the key field approve.
        event.preventDefault();
        void approve();
      }}
    >
      <ActionCard
        icon={icon}
        service={service}
        status={status}
        title={input.summary}
        detail={
          <code className="break-all font-mono text-xs">
            {`${input.method} ${resolved?.host ?? input.service}${input.path}${query}`}
          </code>
        }
        actions={
          onResponse && (
            <>
              <Button
                type="submit"
                size="sm"
                disabled={isPending || isSaving || (isKeyNeeded && key.trim() === '')}
              >
                {isKeyNeeded ? t('apiCallSaveAndRun') : t('approvalRunIn', { service })}
              </Button>
              <Button size="sm" variant="ghost" disabled={isSaving} onClick={() => onResponse(false)}>
                {t('toolDeny')}
              </Button>
            </>
          )
        }
      >
        {input.body && <ActionCardContent content={input.body} />}
        {isKeyNeeded && (
          <div className="flex flex-col gap-2">
            <p>{t('apiCallKeyNeeded', { name: resolved.name, host: resolved.host })}</p>
            <TextField
              type="password"
              autoComplete="off"
              spellCheck={false}
              value={key}
              onChange={({ target }) => setKey(target.value)}
              placeholder={t('apiCallKeyPlaceholder', { name: resolved.name })}
              aria-label={t('apiCallKeyPlaceholder', { name: resolved.name })}
            />
            {resolved.keyPageUrl && (
              <Button
                size="sm"
                variant="link"
                className="h-auto self-start p-0"
                onClick={() => void api.app.openExternal(resolved.keyPageUrl ?? '')}
              >
                {t('apiCallGetKey')}
                <ExternalLink aria-hidden />
              </Button>
            )}
            {hasFailed && (
              <p role="alert" className="text-destructive">
                {t('apiCallKeySaveFailed')}
              </p>
            )}
          </div>
        )}
      </ActionCard>
    </form>
  );
}
