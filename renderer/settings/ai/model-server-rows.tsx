/*
 * Lets the user enter the address and key of an OpenAI-compatible server. Each row keeps what is
 * being typed as a local draft and stores it only when the field is left, Enter is pressed or the
 * row goes away. Storing is followed by a refresh of the model catalog, whose endpoint error comes
 * back through useModelCatalog and appears under the address.
 */
import { useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { TextField } from '#renderer/kit/text-field.tsx';
import { useModelCatalog } from '#renderer/models/use-model-catalog.ts';
import { SettingsRow } from '../settings-row.tsx';

/** A server of the user's own, whose models then stand beside the others. */
export function ModelServerRows() {
  const { t } = useTranslation('common');
  const [address] = useSettingsStorage('settings', 'openAiCompatibleApiUrl', '');
  const { catalogState } = useModelCatalog();
  // A blank address hides an endpoint error that the catalog may still hold, as there is then no
  // server to complain about.
  const error = address.trim() !== '' && catalogState.endpointError;
  return (
    <>
      <ServerRow
        setting="openAiCompatibleApiUrl"
        label={t('openAiCompatibleApiUrl')}
        description={t('openAiCompatibleApiUrlDescription')}
        placeholder="http://localhost:11434/v1"
        error={error ? t('openAiCompatibleApiError', { error }) : null}
      />
      <ServerRow
        setting="openAiCompatibleApiKey"
        label={t('openAiCompatibleApiKey')}
        description={t('openAiCompatibleApiKeyDescription')}
        placeholder="sk-…"
        isSecret
        error={null}
      />
    </>
  );
}

function ServerRow({
  setting,
  label,
  description,
  placeholder,
  error,
  isSecret = false,
}: {
  setting: 'openAiCompatibleApiUrl' | 'openAiCompatibleApiKey';
  label: string;
  description: string;
  placeholder: string;
  error: string | null;
  isSecret?: boolean;
}) {
  const id = useId();
  // The field shows the draft if there is one and this stored value otherwise. An emptied field
  // has the draft '', which is not null, so it stays empty instead of jumping back.
  const [stored, store] = useSettingsStorage('settings', setting, '');
  /** Null while nothing is typed. */
  const [draft, setDraft] = useState<string | null>(null);

  // Ends an edit, from whichever of the ways out comes first.
  const leave = (typed: string | null) => {
    // Without an edit there is nothing to store or refresh. This also covers Enter followed by a
    // blur: the first call sets the draft to null, so the second stops here.
    if (typed === null) return;
    // Spaces around a pasted value are dropped, and a field that was cleared is stored as ''.
    store(typed.trim());
    setDraft(null);
    // The core takes one message after the other, so it asks the server that was just stored.
    api.modelCatalog
      .refresh()
      .catch((error) => console.error('[Settings] The models of the server could not be listed:', error));
  };
  // The field goes without being left when the dialog closes.
  const atEnd = useRef(() => {});
  // Renewed on each render, so the cleanup below finds the latest draft. With the empty dependency
  // list, a direct call to leave there would see the draft of the first render, which is null, and
  // lose what was typed.
  atEnd.current = () => leave(draft);
  useEffect(() => () => atEnd.current(), []);

  return (
    <SettingsRow
      label={<label htmlFor={id}>{label}</label>}
      description={<span id={`${id}-description`}>{description}</span>}
      footer={
        error && (
          <p id={`${id}-error`} role="alert" className="break-words text-destructive">
            {error}
          </p>
        )
      }
    >
      <TextField
        id={id}
        type={isSecret ? 'password' : 'url'}
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder}
        aria-invalid={error !== null}
        aria-describedby={error ? `${id}-error` : `${id}-description`}
        className="w-56"
        value={draft ?? stored}
        onChange={({ target }) => setDraft(target.value)}
        onBlur={() => leave(draft)}
        onKeyDown={(event) => {
          // Enter stores the value while the focus stays in the field.
          if (event.key === 'Enter') leave(draft);
        }}
      />
    </SettingsRow>
  );
}
