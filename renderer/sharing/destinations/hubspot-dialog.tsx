/*
 * Shows the form that files a note in HubSpot: the records it belongs to, decisions, action items,
 * what to include, and earlier attempts. All of the form's data lives in useHubSpotSync; the parts
 * here get values and callbacks from it and keep nothing themselves but ids for labels. An edit
 * goes up through a callback and comes back down as new props. DestinationDialog wraps the form
 * and shows it once the service is connected.
 */
import { Building2, ExternalLink, Plus, User, Wallet, X } from 'lucide-react';
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Checkbox } from '#renderer/kit/checkbox.tsx';
import { DialogFooter } from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import { TextArea, TextField } from '#renderer/kit/text-field.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import type { HubSpotRecord, HubSpotSync } from '#shared/sharing/integrations.ts';
import { formatDateFull } from '#shared/texts/dates.ts';
import { DestinationDialog, type DestinationDialogProps } from './destination-dialog.tsx';
import { type EditedActionItem, useHubSpotSync } from './use-hubspot-sync.ts';

/** Files a note as a meeting with the people, companies and deals that it was about. */
export function HubSpotDialog(props: DestinationDialogProps) {
  const { t } = useTranslation('hubspot');
  // Called here and not in the parts, so that search, form, history and the sync button all work
  // on one and the same state. It runs while the service isn't connected too, because the frame
  // needs its connection.
  const meeting = useHubSpotSync(props);
  // While a sync runs, cancel, sync and each retry button are disabled, so no second run can be
  // started from these buttons. The two include switches hand setSettings just the entry that
  // changed, for instance { includeSummary: false }.
  const { connection, settings, isSyncing } = meeting;
  // Ties the label to the text area. An id from useId is unique per instance, so it can't clash
  // with another field on the page.
  const decisionsField = useId();
  return (
    <DestinationDialog
      {...props}
      service="hubspot"
      title={t('syncToHubSpot')}
      place={t('connected')}
      connection={connection}
      onDisconnect={() => void meeting.disconnect()}
    >
      <Records {...meeting} />
      <div className="grid gap-2">
        <label htmlFor={decisionsField} className="font-medium text-sm">
          {t('decisions.label')}
        </label>
        <TextArea
          id={decisionsField}
          rows={3}
          value={meeting.decisions}
          placeholder={t('decisions.placeholder')}
          onChange={({ target }) => meeting.setDecisions(target.value)}
        />
      </div>
      <ActionItems items={meeting.actionItems} onChange={meeting.setActionItems} />
      {(['includeSummary', 'includeTranscript'] as const).map((name) => (
        <div key={name} className="flex items-center justify-between gap-3 text-sm">
          <span>{t(name)}</span>
          <Switch
            aria-label={t(name)}
            checked={settings[name]}
            onCheckedChange={(isOn) => meeting.setSettings({ [name]: isOn })}
          />
        </div>
      ))}
      <History syncs={meeting.history} disabled={isSyncing} onRetry={meeting.retry} />
      <DialogFooter>
        <Button variant="outline" disabled={isSyncing} onClick={() => props.onOpenChange(false)}>
          {t('cancel')}
        </Button>
        <Button disabled={isSyncing} onClick={meeting.sync}>
          {isSyncing && <Spinner className="size-4" />}
          {t(isSyncing ? 'sync.working' : 'sync.button')}
        </Button>
      </DialogFooter>
    </DestinationDialog>
  );
}

/**
 * Receives everything that the hook returns, spread as props. The type is taken from the hook
 * itself, so a field that is renamed there shows up here as a compile error.
 */
function Records(meeting: ReturnType<typeof useHubSpotSync>) {
  const { t } = useTranslation('hubspot');
  const { isSearching } = meeting;
  // Keeps a fixed order of groups whatever order the records come in, and drops empty ones so that
  // no heading stands alone. With one deal and no contacts or companies, just the deals heading
  // appears. The literal names also complete the text keys, as in 'records.deals'.
  const groups = (['contacts', 'companies', 'deals'] as const)
    .map((name) => ({ name, records: meeting.recordsIn(name) }))
    .filter(({ records }) => records.length > 0);
  return (
    <fieldset className="grid min-w-0 gap-2">
      <legend className="mb-2 font-medium text-sm">{t('records.label')}</legend>
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load the page anew. Being a
          // form, it also searches on Enter, and the disabled submit button holds back Enter as
          // well while a search is running.
          event.preventDefault();
          meeting.search();
        }}
      >
        <TextField
          value={meeting.query}
          placeholder={t('records.searchPlaceholder')}
          aria-label={t('records.searchPlaceholder')}
          onChange={({ target }) => meeting.setQuery(target.value)}
        />
        <Button type="submit" variant="outline" disabled={isSearching}>
          {t(isSearching ? 'records.searching' : 'records.search')}
        </Button>
      </form>
      {meeting.hasFoundNothing && <p className="text-muted-foreground text-sm">{t('records.empty')}</p>}
      {groups.length > 0 && (
        <div className="grid max-h-48 gap-0.5 overflow-y-auto">
          {groups.map(({ name, records }) => (
            <div key={name}>
              <p className="px-2 py-1 text-muted-foreground text-xs">{t(`records.${name}`)}</p>
              {records.map((record) => (
                <RecordResult
                  key={record.id}
                  record={record}
                  checked={meeting.isSelected(record)}
                  onCheckedChange={(isChecked) => meeting.toggleRecord(record, isChecked)}
                />
              ))}
            </div>
          ))}
        </div>
      )}
    </fieldset>
  );
}

/**
 * Keyed by the objectType of a record, which is singular, unlike the plural names of the groups
 * above.
 */
const ICONS = { contact: User, company: Building2, deal: Wallet } as const;

function RecordResult({
  record: { objectType, label, secondaryLabel, url },
  checked,
  onCheckedChange,
}: {
  record: HubSpotRecord;
  checked: boolean;
  /**
   * Gets a plain boolean: whatever the checkbox reports other than true counts as not checked.
   */
  onCheckedChange: (isChecked: boolean) => void;
}) {
  const checkbox = useId();
  // A type without an entry falls back to an icon, since rendering undefined as a component would
  // make React throw.
  const Icon = ICONS[objectType] ?? Wallet;
  return (
    <div className="flex items-center gap-2 rounded-md px-2 hover:bg-foreground/5">
      <Checkbox
        id={checkbox}
        checked={checked}
        onCheckedChange={(state) => onCheckedChange(state === true)}
      />
      <label htmlFor={checkbox} className="flex min-w-0 flex-1 items-center gap-2 py-1.5 text-sm">
        <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <span className="min-w-0">
          <span className="block truncate">{label}</span>
          {secondaryLabel && (
            <span className="block truncate text-muted-foreground text-xs">{secondaryLabel}</span>
          )}
        </span>
      </label>
      {url && (
        <ToolButton label={label} onClick={() => void api.app.openExternal(url)}>
          <ExternalLink aria-hidden />
        </ToolButton>
      )}
    </div>
  );
}

/**
 * Edits the list without holding it: each change builds a new array and hands it to onChange, and
 * the fields show the result when it comes back as items. The array passed in is left untouched.
 */
function ActionItems({
  items,
  onChange,
}: {
  /**
   * The key identifies an item for React as well as for editing and removing. It is drawn at
   * random for an added item, because a title may be empty or occur twice, and a position would
   * shift when an earlier item is removed.
   */
  items: readonly EditedActionItem[];
  onChange: (items: readonly EditedActionItem[]) => void;
}) {
  const { t } = useTranslation('hubspot');
  // Replaces the one item with this key and passes the others on as they are. With items a and b,
  // change('b', { title: 'Call' }) keeps b's due date and leaves a alone. The due date is the text
  // of a date field, such as 2024-05-01, or empty when none is set.
  const change = (key: string, edit: Partial<EditedActionItem>) =>
    onChange(items.map((item) => (item.key === key ? { ...item, ...edit } : item)));
  return (
    <fieldset className="grid min-w-0 gap-2">
      <legend className="mb-2 font-medium text-sm">{t('actionItems.label')}</legend>
      {items.map(({ key, title, dueAt }) => (
        <div key={key} className="flex items-center gap-2">
          <TextField
            value={title}
            placeholder={t('actionItems.titlePlaceholder')}
            aria-label={t('actionItems.titlePlaceholder')}
            onChange={({ target }) => change(key, { title: target.value })}
          />
          <TextField
            type="date"
            className="w-36 shrink-0"
            value={dueAt}
            aria-label={t('actionItems.dueDate')}
            onChange={({ target }) => change(key, { dueAt: target.value })}
          />
          <ToolButton
            label={t('actionItems.remove')}
            onClick={() => onChange(items.filter((item) => item.key !== key))}
          >
            <X aria-hidden />
          </ToolButton>
        </div>
      ))}
      <Button
        variant="ghost"
        size="sm"
        className="justify-self-start"
        onClick={() => onChange([...items, { key: crypto.randomUUID(), title: '', dueAt: '' }])}
      >
        <Plus aria-hidden />
        {t('actionItems.add')}
      </Button>
    </fieldset>
  );
}

/**
 * A status without an entry here is worded as pending. The retry button goes by the status itself,
 * so it appears for 'failed' alone.
 */
const STATES = { done: 'history.done', pending: 'history.pending', failed: 'history.failed' } as const;

/** The meetings that this note was filed as, or should have been. */
function History({
  syncs,
  disabled,
  onRetry,
}: {
  /**
   * Shown in the order in which they arrive; nothing is sorted here.
   */
  syncs: readonly HubSpotSync[];
  disabled: boolean;
  /**
   * Gets the id of the failed attempt, so the retry concerns that one and not what the form holds
   * now.
   */
  onRetry: (syncId: string) => void;
}) {
  const { t } = useTranslation('hubspot');
  // Leaves out the heading too when nothing was filed yet.
  if (syncs.length === 0) return null;
  return (
    <section className="grid gap-1">
      <h3 className="font-medium text-sm">{t('history.title')}</h3>
      {syncs.map(({ id, status, createdAt }) => (
        <div key={id} className="flex h-8 items-center gap-2 text-sm">
          <span className="text-muted-foreground tabular-nums">{formatDateFull(createdAt)}</span>
          <span className="flex-1">{t(STATES[status] ?? 'history.pending')}</span>
          {status === 'failed' && (
            <Button variant="outline" size="sm" disabled={disabled} onClick={() => onRetry(id)}>
              {t('history.retry')}
            </Button>
          )}
        </div>
      ))}
    </section>
  );
}
