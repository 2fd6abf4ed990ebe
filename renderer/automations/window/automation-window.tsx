/*
 * Chooses between making a new automation and showing an existing one, by the kind of the view.
 * For a new one it also waits for the user and, where a draft was asked for, for that draft, since
 * the builder gets both its request and its draft from here. Saving or finishing closes the
 * window.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { type AutomationView, useAutomationsNav } from '#renderer/foundation/navigation/automations-nav.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { DialogDescription, DialogTitle } from '#renderer/kit/dialog.tsx';
import type { ShownBuilderDraft } from '#shared/automations/builder.ts';
import { AutomationBuilder } from '../builder/automation-builder.tsx';
import { AutomationDetail } from '../detail/automation-detail.tsx';
import { SignInToMake } from '../list/sign-in-to-make.tsx';
import { useAutomationsData } from '../reads/use-automations-data.ts';

/** What the automation window shows. It stays empty for what there is no longer. */
export function AutomationWindow({ view }: { view: AutomationView }) {
  const { t } = useTranslation('common');
  const { replaceWith } = useAutomationsNav();
  const data = useAutomationsData();
  const close = () => replaceWith();
  if (view.kind === 'new') {
    return (
      <>
        <header className="border-b py-3 pr-12 pl-5">
          <DialogTitle>{t('automationNew')}</DialogTitle>
          <DialogDescription className="sr-only">{t('automationBuilderFlowHint')}</DialogDescription>
        </header>
        <NewAutomation
          key={JSON.stringify([view.request, view.draftId])}
          view={view}
          drafts={data.drafts}
          onSaved={close}
        />
      </>
    );
  }
  // Undefined for a deleted automation, and possibly before the data has loaded. Both cases leave
  // just a hidden title, which the dialog needs for screen readers.
  const automation = data.automations.find(({ id }) => id === view.id);
  // The conversation about it goes on from what was kept of it.
  if (!automation || !data.isLoaded)
    return <DialogTitle className="sr-only">{t('settingsAutomations')}</DialogTitle>;
  // The key makes a switch to another automation start with fresh state.
  return <AutomationDetail key={view.id} automation={automation} data={data} onDone={close} />;
}

/**
 * Keyed by request and draft id where it is drawn, so the draft held in its state never carries
 * over to another request or draft.
 */
function NewAutomation({
  view: { request, draftId, context },
  drafts,
  onSaved,
}: {
  view: AutomationView & { kind: 'new' };
  drafts: readonly ShownBuilderDraft[];
  onSaved: () => void;
}) {
  const { user, isLoading } = useUser();
  const found = drafts.find(({ id }) => id === draftId);
  // One whose only request is taken back is no longer kept, but goes on here.
  const [draft, setDraft] = useState(found);
  // Drafts may arrive after the first render. This takes over the first match during rendering and
  // then keeps it, even when the list changes or no longer has it.
  if (found && !draft) setDraft(found);
  if (isLoading) return null;
  if (!user) {
    return (
      <div className="p-5">
        <SignInToMake />
      </div>
    );
  }
  // Without a draft id there must be a request to begin with; with one, the builder waits until
  // the draft is there.
  if (draftId === undefined ? request === undefined : !draft) return null;
  return (
    <AutomationBuilder
      context={draft?.context ?? context ?? { scope: { kind: 'personal' } }}
      initialRequest={request}
      draft={draft}
      onSaved={onSaved}
    />
  );
}
