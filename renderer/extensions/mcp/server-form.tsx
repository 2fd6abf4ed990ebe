/*
 * Edits a server in a dialog, then saves it and, if asked, connects to it. One draft holds the
 * fields of both kinds; the parts of the form get it as a prop and send back partial changes,
 * which are merged into it. Pasted text takes the same way. On submit the draft becomes the input
 * for the bridge, and saving comes before connecting because connecting needs the id that saving
 * returns. A failure leaves the dialog open with the draft untouched.
 */
import { Plug } from 'lucide-react';
import { type ClipboardEvent, type ReactNode, useId, useRef, useState } from 'react';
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
import { TabSwitcher } from '#renderer/kit/tab-switcher.tsx';
import { TextArea, TextField } from '#renderer/kit/text-field.tsx';
import type { McpServerView } from '#shared/mcp/servers.ts';
import { readPastedServer } from './pasted-server.ts';
import { RowFields } from './row-fields.tsx';
import { type ServerDraft, toDraft, toServerInput } from './server-draft.ts';

/**
 * What the parts of the form share. They hold no copy of the draft, and onChange takes just the
 * fields that differ, such as { url: '…' }.
 */
interface FormPartProps {
  draft: ServerDraft;
  onChange: (change: Partial<ServerDraft>) => void;
}

/** Adds a server, or changes one. It stays open until the server works, with everything that was typed. */
export function McpServerForm({
  server,
  onClose,
  onChanged,
}: {
  /**
   * Undefined when a server is being added.
   */
  server: McpServerView | undefined;
  onClose: () => void;
  /**
   * Called after a failure too, so it doesn't mean that the server works.
   */
  onChanged: () => void;
}) {
  const { t } = useTranslation('layout');
  // Read from the prop on the first render alone. If the server changes while the form is open,
  // what was typed is not overwritten.
  const [draft, setDraft] = useState(() => toDraft(server));
  /** From the first save on it is that server which changes. */
  const [savedId, setSavedId] = useState(server?.id);
  // Tells which button shows the spinner; either value disables both. It is not reset after a
  // success, as the form closes then.
  const [busy, setBusy] = useState<'save' | 'connect'>();
  const [failure, setFailure] = useState<{ title: string; text: string }>();
  // A ref, because submit goes on after its awaits with the values of an older render and would
  // not see a change of state.
  const isClosed = useRef(false);
  // For closing by the user. It marks the form as closed first, so that a submit still under way
  // doesn't call onClose a second time. A failed disconnect is ignored, as there is no form left
  // to show it in.
  const close = () => {
    isClosed.current = true;
    // A first start may take minutes: nobody is waiting for it any more.
    if (busy === 'connect' && savedId) void api.mcp.disconnect(savedId).catch(() => {});
    onClose();
  };
  // Merges into the latest draft rather than the one of this render, so that two changes in a row
  // don't undo each other.
  const change = (values: Partial<ServerDraft>) => setDraft((current) => ({ ...current, ...values }));

  // Both buttons end up here, and 'save' stops short of connecting. Errors are caught inside,
  // which is why callers need not await the result.
  const submit = async (action: 'save' | 'connect') => {
    setBusy(action);
    setFailure(undefined);
    // Names the step that is under way, for use in the catch block. It changes once saving has
    // succeeded, so a failed connection isn't reported as a failed save.
    let title: string = t('plugins.mcpSaveFailed');
    try {
      const input = toServerInput(draft);
      const saved = await (savedId ? api.mcp.updateServer(savedId, input) : api.mcp.createServer(input));
      // Must come before connecting. If the connection fails and the user tries again, the id
      // leads to updateServer; without it each attempt would create one more server.
      setSavedId(saved.id);
      title = t('plugins.mcpForm.failed');
      if (action === 'connect') await api.mcp.connect(saved.id);
      onChanged();
      // When the user has closed the form in the meantime, onClose has already been called.
      if (!isClosed.current) onClose();
    } catch (error) {
      console.error('Failed to save MCP server:', error);
      setFailure({ title, text: error instanceof Error ? error.message : String(error) });
      // Enables the buttons again for another attempt.
      setBusy(undefined);
      // The server may have been saved before the connection failed, so the parent has to hear of
      // it here as well.
      onChanged();
    }
  };
  // Text that isn't recognised is pasted as usual. Otherwise the default is prevented, or the raw
  // text would land in the field as well. Pasting "KEY=1 npx -y server" sets the command to npx,
  // the arguments to two lines, "-y" and "server", and the variables to one row, in place of what
  // those fields held. An address pasted into the command field switches the form to the remote
  // kind.
  const takePasted = (event: ClipboardEvent) => {
    const pasted = readPastedServer(event.clipboardData.getData('text/plain'));
    if (!pasted) return;
    event.preventDefault();
    change(pasted);
  };

  const isProgram = draft.kind === 'program';
  // Looks at the field of the chosen kind alone: an address typed earlier doesn't make an empty
  // command valid. Spaces count as empty.
  const isEmpty = (isProgram ? draft.command : draft.url).trim() === '';
  // A click outside is kept from closing the dialog, since that would discard what was typed.
  return (
    <Dialog open onOpenChange={(isOpen) => !isOpen && close()}>
      <DialogContent className="grid-rows-[auto_1fr]" onInteractOutside={(event) => event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>
            {server ? t('plugins.mcpForm.editTitle', { name: server.name }) : t('plugins.mcpForm.addTitle')}
          </DialogTitle>
          <DialogDescription>{t('plugins.mcpForm.description')}</DialogDescription>
        </DialogHeader>
        <form
          className="grid min-h-0 grid-rows-[1fr_auto] gap-4"
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and load a page.
            event.preventDefault();
            // Submitting the form, with the Enter key for instance, means connecting. The
            // conditions are those that disable the buttons.
            if (!isEmpty && !busy) void submit('connect');
          }}
        >
          <div className="-mx-1 grid min-h-0 content-start gap-4 overflow-y-auto px-1">
            <TabSwitcher
              fullWidth
              tabs={[
                { key: 'program', label: t('plugins.mcpStdio') },
                { key: 'remote', label: t('plugins.mcpForm.remote') },
              ]}
              activeTab={draft.kind}
              onTabChange={(kind) => change({ kind: kind as ServerDraft['kind'] })}
            />
            {isProgram ? (
              <ProgramFields draft={draft} onChange={change} onPaste={takePasted} />
            ) : (
              <RemoteFields draft={draft} onChange={change} onPaste={takePasted} />
            )}
            {failure && (
              <div role="alert" className="grid gap-1 text-destructive text-sm">
                <p className="font-medium">{failure.title}</p>
                <p className="max-h-40 select-text overflow-y-auto whitespace-pre-wrap text-xs">
                  {failure.text}
                </p>
              </div>
            )}
          </div>
          <DialogFooter>
            <Button variant="ghost" onClick={close}>
              {t('plugins.mcpCancel')}
            </Button>
            <Button
              variant="outline"
              disabled={isEmpty || busy !== undefined}
              onClick={() => void submit('save')}
            >
              {busy === 'save' && <Spinner />}
              {t('plugins.mcpSaveOnly')}
            </Button>
            <Button type="submit" disabled={isEmpty || busy !== undefined}>
              {busy === 'connect' ? <Spinner /> : <Plug aria-hidden />}
              {t('plugins.mcpConnectServer')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}

/**
 * The paste handler goes to the main field of each kind, the command or the address. Other fields
 * take pasted text as it is.
 */
type PasteProps = FormPartProps & { onPaste: (event: ClipboardEvent) => void };

/**
 * Arguments are typed one a line, so one with spaces needs no quotes: "/My notes" on its own line
 * stays a single argument. With no arguments at all, a whole command line in the command field is
 * split when the draft is turned into input.
 */
function ProgramFields({ draft, onChange, onPaste }: PasteProps) {
  const { t } = useTranslation('layout');
  return (
    <>
      <Labelled label={t('plugins.mcpForm.command')}>
        {(id) => (
          <TextField
            id={id}
            className="font-mono"
            placeholder="npx -y …"
            spellCheck={false}
            value={draft.command}
            onPaste={onPaste}
            onChange={({ target }) => onChange({ command: target.value })}
          />
        )}
      </Labelled>
      <Labelled label={t('plugins.mcpForm.args')}>
        {(id) => (
          <TextArea
            id={id}
            rows={3}
            className="font-mono"
            placeholder={t('plugins.mcpBundleMultiplePlaceholder')}
            spellCheck={false}
            value={draft.argsText}
            onChange={({ target }) => onChange({ argsText: target.value })}
          />
        )}
      </Labelled>
      <RowFields
        title={t('plugins.mcpForm.env')}
        namePlaceholder={t('plugins.mcpForm.variableName')}
        rows={draft.env}
        onChange={(env) => onChange({ env })}
      />
      <More>
        <NameField draft={draft} onChange={onChange} />
        <Labelled label={t('plugins.mcpForm.cwd')}>
          {(id) => (
            <TextField
              id={id}
              className="font-mono"
              spellCheck={false}
              value={draft.cwd}
              onChange={({ target }) => onChange({ cwd: target.value })}
            />
          )}
        </Labelled>
      </More>
    </>
  );
}

/**
 * The order is that of the tabs. Each entry is the value in the draft and also the end of its
 * translation key, so a new one needs a translation too.
 */
const AUTH_MODES = ['none', 'headers', 'oauth'] as const;
const CALLBACK_MODES = ['deepLink', 'loopback'] as const;

/**
 * Header rows are shown in 'headers' mode, scope and callback in 'oauth' mode. Switching modes
 * hides fields but doesn't clear them, so they return with their contents; toServerInput leaves
 * out what doesn't belong to the chosen mode.
 */
function RemoteFields({ draft, onChange, onPaste }: PasteProps) {
  const { t } = useTranslation('layout');
  return (
    <>
      <Labelled label={t('plugins.mcpForm.url')}>
        {(id) => (
          <TextField
            id={id}
            inputMode="url"
            placeholder="https://"
            spellCheck={false}
            value={draft.url}
            onPaste={onPaste}
            onChange={({ target }) => onChange({ url: target.value })}
          />
        )}
      </Labelled>
      <Choice
        label={t('plugins.mcpForm.auth')}
        options={AUTH_MODES.map((key) => ({ key, label: t(`plugins.mcpForm.authMode.${key}`) }))}
        value={draft.authMode}
        onChange={(authMode) => onChange({ authMode: authMode as ServerDraft['authMode'] })}
      />
      {draft.authMode === 'headers' && (
        <RowFields
          title={t('plugins.mcpForm.headers')}
          namePlaceholder={t('plugins.mcpForm.headerName')}
          isSecret
          rows={draft.headers}
          onChange={(headers) => onChange({ headers })}
        />
      )}
      <More>
        <NameField draft={draft} onChange={onChange} />
        {draft.authMode === 'oauth' && (
          <>
            <Labelled label={t('plugins.mcpForm.scope')}>
              {(id) => (
                <TextField
                  id={id}
                  spellCheck={false}
                  value={draft.scope}
                  onChange={({ target }) => onChange({ scope: target.value })}
                />
              )}
            </Labelled>
            <Choice
              label={t('plugins.mcpForm.callback')}
              options={CALLBACK_MODES.map((key) => ({
                key,
                label: t(`plugins.mcpForm.callbackMode.${key}`),
              }))}
              value={draft.callbackMode}
              onChange={(callbackMode) =>
                onChange({ callbackMode: callbackMode as ServerDraft['callbackMode'] })
              }
            />
          </>
        )}
      </More>
    </>
  );
}

/**
 * Used for both kinds. The name is optional: a blank one is left out of the input instead of being
 * sent as an empty string.
 */
function NameField({ draft, onChange }: FormPartProps) {
  const { t } = useTranslation('layout');
  return (
    <Labelled label={t('plugins.mcpForm.name')}>
      {(id) => (
        <TextField
          id={id}
          placeholder={t('plugins.mcpForm.namePlaceholder')}
          value={draft.name}
          onChange={({ target }) => onChange({ name: target.value })}
        />
      )}
    </Labelled>
  );
}

/**
 * Passes the generated id to its child as an argument, since label and field must carry the same
 * one. A child that doesn't use it is left without a label.
 */
function Labelled({ label, children }: { label: string; children: (id: string) => ReactNode }) {
  const id = useId();
  return (
    <div className="grid gap-1.5">
      <label htmlFor={id} className="font-medium text-sm">
        {label}
      </label>
      {children(id)}
    </div>
  );
}

/**
 * A fieldset with a legend names the tabs as a group, as there is no single field for a label to
 * point to. The chosen key comes back as a plain string; callers cast it, which holds because
 * their options are built from the constant lists above.
 */
function Choice({
  label,
  options,
  value,
  onChange,
}: {
  label: string;
  options: { key: string; label: string }[];
  value: string;
  onChange: (key: string) => void;
}) {
  return (
    <fieldset className="grid min-w-0 gap-1.5">
      <legend className="mb-1.5 font-medium text-sm">{label}</legend>
      <TabSwitcher fullWidth tabs={options} activeTab={value} onTabChange={onChange} />
    </fieldset>
  );
}

/** What hardly anybody needs. */
function More({ children }: { children: ReactNode }) {
  const { t } = useTranslation('layout');
  // The browser keeps track of whether this is unfolded, so no state is needed. The fields inside
  // are rendered while it is folded too.
  return (
    <details>
      <summary className="w-fit cursor-pointer rounded-sm text-muted-foreground text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring">
        {t('plugins.mcpForm.more')}
      </summary>
      <div className="grid gap-4 pt-3">{children}</div>
    </details>
  );
}
