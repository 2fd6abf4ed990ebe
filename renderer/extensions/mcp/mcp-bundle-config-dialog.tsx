/*
 * Lets the user fill in a bundle's settings and save them, with or without connecting the server
 * afterwards. The loaded config says which fields there are; from it a draft is made for each, and
 * the controls edit these drafts, not the config. Saving converts the drafts back to typed values
 * in one go, which is also where a malformed number comes to light. A failed load closes the
 * dialog, whereas a failed save leaves it open with the drafts intact.
 */
import { FolderOpen, Plug } from 'lucide-react';
import { useEffect, useEffectEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import { TextArea, TextField } from '#renderer/kit/text-field.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import type { McpBundleConfig, McpBundleField } from '#shared/mcp/servers.ts';
import { draftsToInput, type FieldDraft, initialDraft } from './bundle-drafts.ts';

/** The values that the author of a bundle asks for. */
export function McpBundleConfigDialog({
  serverId,
  onClose,
  onSaved,
}: {
  serverId: string;
  onClose: () => void;
  onSaved: () => void;
}) {
  const { t } = useTranslation('layout');
  // Undefined until the load succeeds; this alone brings up the spinner and keeps both save
  // buttons disabled.
  const [config, setConfig] = useState<McpBundleConfig>();
  // What is in the controls, by field key. Text stays as typed, even where a number is wanted,
  // until it is saved.
  const [drafts, setDrafts] = useState<Readonly<Record<string, FieldDraft>>>({});
  const [isBusy, setBusy] = useState(false);
  // As an effect event it sees the latest onClose and t without being a dependency of the effect.
  // Otherwise a parent passing a new onClose at each draw would cause a reload that overwrites
  // what the user has typed.
  const giveUp = useEffectEvent((error: unknown) => {
    console.error('Failed to load MCP bundle config:', error);
    showErrorToast(t('plugins.mcpBundleConfigLoadFailed'));
    onClose();
  });
  useEffect(() => {
    // Belongs to one run of the effect. The cleanup sets it, so an answer that comes after the
    // dialog has closed or serverId has changed is ignored, be it a config or an error.
    let isGone = false;
    api.mcp.bundles.getConfig(serverId).then(
      (loaded) => {
        if (isGone) return;
        setConfig(loaded);
        const fields = Object.entries(loaded.fields);
        // Is set together with the config, so that both reach the same draw. Fields without drafts
        // would fall back to '', and a boolean setting would be drawn as a text field.
        setDrafts(Object.fromEntries(fields.map(([key, field]) => [key, initialDraft(field, loaded, key)])));
      },
      (error) => isGone || giveUp(error),
    );
    return () => {
      isGone = true;
    };
  }, [serverId]);

  // Stores first, then enables, then connects. A failure stops the steps that follow but doesn't
  // undo those before it: if connecting fails, the values are already stored.
  const save = async (connects: boolean) => {
    if (!config) return;
    setBusy(true);
    try {
      // The conversion throws before anything is sent. With "12a" in a number field titled
      // "Depth", the user sees '"Depth" must be a number' and nothing is stored.
      await api.mcp.bundles.configure(serverId, draftsToInput(config, drafts));
      if (connects) {
        await api.mcp.setEnabled(serverId, true);
        await api.mcp.connect(serverId);
      }
      onSaved();
      onClose();
    } catch (error) {
      console.error('Failed to save MCP bundle config:', error);
      // An error with an empty message, or something thrown that is no Error, falls through to the
      // general words.
      showErrorToast((error instanceof Error && error.message) || t('plugins.mcpSaveFailed'));
      // Is reset after a failure only. After a success the dialog is on its way out, and the
      // buttons stay disabled until then.
      setBusy(false);
    }
  };

  const isWaiting = isBusy || !config;
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent className="grid-rows-[auto_1fr_auto]">
        <DialogHeader>
          <DialogTitle>
            {t('plugins.mcpBundleConfigTitle', { name: config?.displayName || config?.bundleName || '' })}
          </DialogTitle>
          <DialogDescription>{t('plugins.mcpBundleConfigDescription')}</DialogDescription>
        </DialogHeader>
        <div className="grid min-h-0 gap-4 overflow-y-auto">
          {!config && <Spinner className="size-5 justify-self-center" />}
          {config && Object.keys(config.fields).length === 0 && (
            <p className="text-muted-foreground text-sm">{t('plugins.mcpBundleConfigEmpty')}</p>
          )}
          {Object.entries(config?.fields ?? {}).map(([key, field]) => (
            <Setting
              key={key}
              name={key}
              field={field}
              isStored={config?.configuredSecrets.includes(key) ?? false}
              draft={drafts[key] ?? ''}
              onChange={(draft) => setDrafts({ ...drafts, [key]: draft })}
            />
          ))}
        </div>
        <DialogFooter>
          <Button variant="ghost" onClick={onClose}>
            {t('plugins.mcpCancel')}
          </Button>
          <Button variant="outline" disabled={isWaiting} onClick={() => void save(false)}>
            {t('plugins.mcpSaveOnly')}
          </Button>
          <Button disabled={isWaiting} onClick={() => void save(true)}>
            {isBusy ? <Spinner /> : <Plug aria-hidden />}
            {t('plugins.mcpConnectServer')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Picks its control by the draft first and the field second: a boolean draft gets a switch, a
 * field for several values a text area with one value per line, and anything else a single line. A
 * secret's draft starts empty, so the placeholder is what tells that a value is stored.
 */
function Setting({
  name,
  field,
  isStored,
  draft,
  onChange,
}: {
  name: string;
  field: McpBundleField;
  /** It is a secret that has a value. */
  isStored: boolean;
  draft: FieldDraft;
  onChange: (draft: FieldDraft) => void;
}) {
  const { t } = useTranslation('layout');
  const id = useId();
  // Shared by the text area and the single-line field. The event is typed by the one part that is
  // used, so that it fits both.
  const common = {
    id,
    value: String(draft),
    onChange: ({ target }: { target: { value: string } }) => onChange(target.value),
  };
  const choose = async (kind: 'directory' | 'file') => {
    const paths = await api.mcp.bundles.choosePaths(kind, field.multiple === true);
    // Picked paths are added to a field for several values and replace the content of any other.
    // With "/a" in the field and "/b" picked, the first gives "/a" and "/b" on two lines, the
    // second just "/b". The filter drops the false or empty string that stands in front when there
    // is nothing to keep. Without a result the draft stays as it is.
    if (paths) onChange([field.multiple && String(draft).trim(), ...paths].filter(Boolean).join('\n'));
  };
  return (
    <div className="grid gap-1.5">
      <div className="flex items-center justify-between gap-2">
        <label htmlFor={id} className="font-medium text-sm">
          {field.title || name}
          {field.required && ' *'}
        </label>
        {(field.type === 'directory' || field.type === 'file') && (
          <Button
            variant="outline"
            size="sm"
            aria-label={`${t('plugins.mcpBundleChoose')}: ${field.title || name}`}
            onClick={() => void choose(field.type as 'directory' | 'file')}
          >
            <FolderOpen aria-hidden />
            {t('plugins.mcpBundleChoose')}
          </Button>
        )}
      </div>
      {typeof draft === 'boolean' ? (
        <Switch id={id} checked={draft} onCheckedChange={onChange} />
      ) : field.multiple ? (
        <TextArea {...common} rows={3} placeholder={t('plugins.mcpBundleMultiplePlaceholder')} />
      ) : (
        <TextField
          {...common}
          type={field.sensitive ? 'password' : 'text'}
          // A field for numbers alone would pass what is no number for nothing.
          inputMode={field.type === 'number' ? 'decimal' : undefined}
          autoComplete="off"
          placeholder={isStored ? t('plugins.mcpBundleSecretConfigured') : undefined}
        />
      )}
      {field.description && <p className="text-muted-foreground text-xs">{field.description}</p>}
    </div>
  );
}
