/*
 * Shows a workspace's shared summary templates and keywords in a dialog, and sends each change
 * through one function. The dialog holds either the list with the keywords under it, or the editor
 * in their place, depending on whether the edited state is undefined, null for a new template, or
 * a template. Rows and editors get the same busy flag and the same change function, which answers
 * true or false and never throws. They use that answer to close or to drop typed text, so a failed
 * change leaves the user's input standing.
 */
import { type FormEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TeamSummarySettingsOperation } from '#bridge/contract/workspaces.ts';
import { Badge } from '#renderer/kit/badge.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { Checkbox } from '#renderer/kit/checkbox.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { TextArea, TextField } from '#renderer/kit/text-field.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { type SummaryTemplate, TEAM_SUMMARY_LIMITS } from '#shared/notes/team-summary-settings.ts';
import { useTeamSummarySettings } from './use-team-summary-settings.ts';
import type { WorkspaceMembership } from './workspace-navigation.ts';

/** Answers whether the cloud has taken it; why it hasn't is told to the user. */
type Change = (operation: TeamSummarySettingsOperation) => Promise<boolean>;

/** The summary templates and keywords that all members of a workspace share. */
export function WorkspacePromptDialog({
  membership: { accountId, workspace },
  onClose,
}: {
  membership: WorkspaceMembership;
  onClose: () => void;
}) {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  // What is listed comes from these settings alone. No change is written into local state here, so
  // a new name or default shows once the hook hands out other settings.
  const { settings, change } = useTeamSummarySettings(accountId, workspace);
  /** Null: a new one. */
  const [edited, setEdited] = useState<SummaryTemplate | null>();
  // One flag for the whole dialog: while any change runs, the rows, both editors and the button
  // for a new template are held back, and the dialog can't be closed.
  const [isBusy, setBusy] = useState(false);

  // Wraps the hook's change, which throws on failure, into one that tells the user and answers
  // false. Callers can therefore await it, or ignore it with void, without catching anything.
  const run: Change = async (operation) => {
    setBusy(true);
    try {
      await change(operation);
      return true;
    } catch (error) {
      console.error('Failed to change the summary settings of a workspace:', error);
      // A conflict is known only by that word in the error's text, in lower case. Anything else
      // gets the general message about saving.
      const isConflict = String(error).includes('conflict');
      showErrorToast(t(isConflict ? 'teamTemplates.errorConflict' : 'teamTemplates.errorSaveFailed'));
      return false;
    } finally {
      // Runs after either return and before the caller goes on, so the buttons are free again by
      // the time an editor closes or stays.
      setBusy(false);
    }
  };
  // Missing keywords become an empty string, which the keywords editor needs for comparing with
  // what is typed. If no template has the default's id, no row shows the badge.
  const { templates, defaultTemplateId, keywords = '' } = settings;
  return (
    <Dialog open onOpenChange={(open) => !open && !isBusy && onClose()}>
      <DialogContent className="max-w-[560px]">
        <DialogHeader>
          <DialogTitle>{tCommon('workspacePrompts.title')}</DialogTitle>
          <DialogDescription>
            {tCommon('workspacePrompts.description', { name: workspace.name ?? '' })}
          </DialogDescription>
        </DialogHeader>
        {edited !== undefined ? (
          <TemplateEditor
            template={edited}
            isDefault={edited !== null && edited.id === defaultTemplateId}
            isBusy={isBusy}
            change={run}
            onClose={() => setEdited(undefined)}
          />
        ) : (
          <>
            {templates.length === 0 && (
              <div className="grid gap-1 rounded-lg border border-dashed p-4 text-sm">
                <p className="font-medium">{t('teamTemplates.emptyTitle')}</p>
                <p className="text-muted-foreground">{t('teamTemplates.emptyDescription')}</p>
              </div>
            )}
            <ul className="grid grid-cols-1 gap-2">
              {templates.map((template) => (
                <TemplateRow
                  key={template.id}
                  template={template}
                  isDefault={template.id === defaultTemplateId}
                  isBusy={isBusy}
                  change={run}
                  onEdit={() => setEdited(template)}
                />
              ))}
            </ul>
            <Button
              variant="outline"
              className="justify-self-start"
              disabled={isBusy || templates.length >= TEAM_SUMMARY_LIMITS.maxTemplates}
              onClick={() => setEdited(null)}
            >
              {t(templates.length === 0 ? 'teamTemplates.createFirst' : 'teamTemplates.newTemplate')}
            </Button>
            <KeywordsEditor keywords={keywords} isBusy={isBusy} change={run} />
          </>
        )}
      </DialogContent>
    </Dialog>
  );
}

/**
 * Making a template the default is sent at once from the row, with the answer ignored: a failure
 * has been told by then, and the badge follows the settings. Editing is left to the dialog, which
 * swaps the list for the editor.
 */
function TemplateRow({
  template,
  isDefault,
  isBusy,
  change,
  onEdit,
}: {
  template: SummaryTemplate;
  isDefault: boolean;
  isBusy: boolean;
  change: Change;
  onEdit: () => void;
}) {
  const { t } = useTranslation('transcript');
  const { id, name, createdBy } = template;
  // Shared by the row's buttons. The const assertion keeps the variant and size as literal types,
  // where plain strings would be too wide for typed props.
  const button = { variant: 'ghost', size: 'sm', disabled: isBusy } as const;
  return (
    <li className="flex flex-wrap items-center gap-2 rounded-lg border py-2 pr-2 pl-3 text-sm">
      <span className="grid min-w-0 flex-1 grid-cols-1">
        <span className="flex items-center gap-2 font-medium">
          <span className="truncate">{name}</span>
          {isDefault && <Badge variant="secondary">{t('teamTemplates.defaultBadge')}</Badge>}
        </span>
        {createdBy && (
          <span className="truncate text-muted-foreground text-xs">
            {t('teamTemplates.createdBy', { name: createdBy })}
          </span>
        )}
      </span>
      {!isDefault && (
        <Button {...button} onClick={() => void change({ op: 'setDefault', templateId: id })}>
          {t('teamTemplates.setDefault')}
        </Button>
      )}
      <Button {...button} onClick={onEdit}>
        {t('teamTemplates.editTemplate')}
      </Button>
    </li>
  );
}

/**
 * Edits one template, or makes one when it gets null. The fields copy the template when the editor
 * appears and don't follow it later, so a change by somebody else doesn't overwrite what is being
 * typed. The list comes between two edits, so each opening starts with fresh fields.
 */
function TemplateEditor({
  template,
  isDefault,
  isBusy,
  change,
  onClose,
}: {
  template: SummaryTemplate | null;
  /**
   * Fixes the checkbox: the default can't be unticked here, only replaced by making another
   * template the default.
   */
  isDefault: boolean;
  isBusy: boolean;
  change: Change;
  onClose: () => void;
}) {
  const { t } = useTranslation('transcript');
  const [name, setName] = useState(template?.name ?? '');
  const [prompt, setPrompt] = useState(template?.prompt ?? '');
  // Starts ticked for the current default, so that saving it sends makeDefault as true although
  // the box can't be pressed.
  const [makeDefault, setMakeDefault] = useState(isDefault);
  const id = useId();
  const { nameMax, promptMax } = TEAM_SUMMARY_LIMITS;

  const save = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Spaces alone count as empty. The save button is disabled under the same conditions, so the
    // two have to change together.
    if (!name.trim() || !prompt.trim() || isBusy) return;
    // The state this edit is based on, taken from the template as it was when the editor opened.
    // One never changed since it was made has only createdAt, so that is sent; a new template has
    // neither, and the key is left out below.
    const baseUpdatedAt = template?.updatedAt ?? template?.createdAt;
    // The texts go out trimmed. For a new template templateId is left out altogether rather than
    // sent as undefined.
    const isSaved = await change({
      op: 'upsertTemplate',
      name: name.trim(),
      prompt: prompt.trim(),
      makeDefault,
      ...(template && { templateId: template.id }),
      ...(baseUpdatedAt && { baseUpdatedAt }),
    });
    // After a failure the editor stays open with everything typed, ready for another try.
    if (isSaved) onClose();
  };
  // Closes only once the deletion went through. A new template has nothing to delete, so nothing
  // is sent for it.
  const remove = async () => {
    if (template && (await change({ op: 'deleteTemplate', templateId: template.id }))) onClose();
  };
  return (
    <form className="grid gap-3 text-sm" onSubmit={save}>
      <label className="grid gap-1.5 font-medium" htmlFor={`${id}-name`}>
        {t('teamTemplates.templateName')}
        <TextField
          id={`${id}-name`}
          value={name}
          maxLength={nameMax}
          placeholder={t('teamTemplates.templateNamePlaceholder')}
          onChange={(event) => setName(event.target.value)}
        />
      </label>
      <label className="grid gap-1.5 font-medium" htmlFor={`${id}-prompt`}>
        {t('teamTemplates.templatePrompt')}
        <TextArea
          id={`${id}-prompt`}
          value={prompt}
          maxLength={promptMax}
          rows={8}
          placeholder={t('teamTemplates.templatePromptPlaceholder')}
          onChange={(event) => setPrompt(event.target.value)}
        />
      </label>
      <p className="text-muted-foreground text-xs">{t('teamTemplates.templatePromptHelp')}</p>
      <label className="flex items-center gap-2" htmlFor={`${id}-default`}>
        <Checkbox
          id={`${id}-default`}
          checked={makeDefault}
          disabled={isDefault}
          onCheckedChange={(checked) => setMakeDefault(checked === true)}
        />
        {t('teamTemplates.makeDefault')}
      </label>
      <DialogFooter>
        {template && (
          <Button variant="ghost" className="mr-auto text-destructive" disabled={isBusy} onClick={remove}>
            {t('teamTemplates.deleteTemplate')}
          </Button>
        )}
        <Button variant="outline" disabled={isBusy} onClick={onClose}>
          {t('teamTemplates.cancel')}
        </Button>
        <Button type="submit" disabled={isBusy || !name.trim() || !prompt.trim()}>
          {t('teamTemplates.save')}
        </Button>
      </DialogFooter>
    </form>
  );
}

/**
 * Shows the shared keywords until somebody types, then the typed text, until a save went through.
 */
function KeywordsEditor({ keywords, isBusy, change }: { keywords: string; isBusy: boolean; change: Change }) {
  const { t } = useTranslation('transcript');
  /** Null: as they were saved last, maybe by somebody else just now. */
  const [typed, setTyped] = useState<string | null>(null);
  // Only null falls back to the saved keywords. A field that was emptied holds an empty string,
  // which counts as typed, so all keywords can be removed.
  const text = typed ?? keywords;
  const id = useId();
  // Sends the trimmed text but compares the untrimmed. If "a, b " is saved and still stands there
  // afterwards, typed becomes null and the field follows the settings again; if it has become "a,
  // b, c" meanwhile, that stays. After a failure nothing is dropped.
  const save = async () => {
    // What is typed while the cloud takes its time stays.
    if (await change({ op: 'setKeywords', keywords: text.trim() }))
      setTyped((now) => (now === text ? null : now));
  };
  return (
    <div className="grid gap-1.5 border-t pt-4 text-sm">
      <label htmlFor={id} className="font-medium">
        {t('teamTemplates.keywords')}
      </label>
      <TextArea
        id={id}
        value={text}
        maxLength={TEAM_SUMMARY_LIMITS.keywordsMax}
        rows={2}
        placeholder={t('teamTemplates.keywordsPlaceholder')}
        onChange={(event) => setTyped(event.target.value)}
      />
      <p className="text-muted-foreground text-xs">{t('teamTemplates.keywordsHelp')}</p>
      <Button
        variant="outline"
        size="sm"
        className="justify-self-end"
        disabled={isBusy || text.trim() === keywords}
        onClick={save}
      >
        {t('teamTemplates.saveKeywords')}
      </Button>
    </div>
  );
}
