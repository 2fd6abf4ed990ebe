/*
 * Shows the form that exports a note to Notion: the page to put it under, the parts of the note to
 * include, and whether to use tabs. useNotionExport holds the choices and does the sending, and
 * PagePicker gets the whole of its result as props. DestinationDialog supplies the frame and the
 * way to connect. Choosing a parent page comes first, as the export button stays disabled without
 * one.
 */
import { useId } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { DialogFooter } from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { ComponentChips } from '../share-choices.tsx';
import { DestinationDialog, type DestinationDialogProps, Problem } from './destination-dialog.tsx';
import { type NotionExport, useNotionExport } from './use-notion-export.ts';

/** Makes a note a page in Notion, under one that the user picks. */
export function NotionDialog(props: DestinationDialogProps) {
  const t = useTextLookup('notion');
  const page = useNotionExport(props);
  // While the export runs, all choices as well as cancel and export are disabled, so what is being
  // sent can't be changed midway. An error of the export appears above the buttons; one from
  // connecting is shown by the frame.
  const { connection, isExporting } = page;
  // Links the label to its switch, so a click on the words toggles it too.
  const tabsSwitch = useId();
  return (
    <DestinationDialog
      {...props}
      service="notion"
      title={t('exportToNotion')}
      place={t('connectedTo', { workspace: page.workspaceName })}
      connection={connection}
      onDisconnect={() => void page.disconnect()}
    >
      <PagePicker {...page} />
      <ComponentChips
        label={t('contents')}
        offered={page.offered}
        selection={page.selection}
        disabled={isExporting}
        onChange={page.setSelection}
      />
      <div className="flex items-center justify-between gap-3 text-sm">
        <label htmlFor={tabsSwitch}>{t('useTabs')}</label>
        <Switch
          id={tabsSwitch}
          checked={page.useTabs}
          disabled={isExporting}
          onCheckedChange={page.setUseTabs}
        />
      </div>
      <Problem text={page.error && t(page.error)} />
      <DialogFooter>
        <Button variant="outline" disabled={isExporting} onClick={() => props.onOpenChange(false)}>
          {t('cancel')}
        </Button>
        <Button disabled={!page.parent || isExporting} onClick={page.send}>
          {isExporting && <Spinner className="size-4" />}
          {t(isExporting ? 'exporting' : 'export')}
        </Button>
      </DialogFooter>
    </DestinationDialog>
  );
}

/**
 * Disabling the fieldset disables the search field and every radio button inside it, so none of
 * them needs the flag itself.
 */
function PagePicker({ query, setQuery, pages, hasFailed, parent, setParent, isExporting }: NotionExport) {
  const t = useTextLookup('notion');
  // At most one notice shows: a failure goes before loading, and loading before an empty result.
  // Pages that are undefined have not arrived yet, while an empty list is an answer. When there
  // are results the value is false and no paragraph is drawn.
  const notice = hasFailed
    ? t('page.loadFailed')
    : !pages
      ? t('page.loading')
      : pages.length === 0 && t('page.empty');
  // The page that the note goes to stays in sight, whatever is looked for next.
  const isFound = pages?.some(({ id }) => id === parent?.id);
  // With A chosen and B and C found, the list is A, B, C. If the search finds B and A, it stays B,
  // A, since adding A again would show it twice under the same React key. While no pages are
  // there, the chosen one stands alone. Comparing ids rather than objects matters because a new
  // search may return the same page as another object.
  const shown = [...(parent && !isFound ? [parent] : []), ...(pages ?? [])];
  return (
    <fieldset className="grid min-w-0 gap-2" disabled={isExporting}>
      <legend className="mb-2 font-medium text-sm">{t('page.label')}</legend>
      <TextField
        value={query}
        placeholder={t('page.searchPlaceholder')}
        aria-label={t('page.searchPlaceholder')}
        onChange={({ target }) => setQuery(target.value)}
      />
      {notice && <p className="text-muted-foreground text-sm">{notice}</p>}
      {shown.length > 0 && (
        <div className="grid max-h-40 gap-0.5 overflow-y-auto">
          {shown.map((page) => (
            <label
              key={page.id}
              className="flex items-center gap-2 rounded-md px-2 py-1.5 text-sm hover:bg-foreground/5 has-checked:bg-primary/10 has-focus-visible:ring-2 has-focus-visible:ring-ring"
            >
              <input
                type="radio"
                name="notion-page"
                className="accent-primary"
                checked={parent?.id === page.id}
                onChange={() => setParent(page)}
              />
              <span className="truncate">{page.title || t('page.untitled')}</span>
            </label>
          ))}
        </div>
      )}
    </fieldset>
  );
}
