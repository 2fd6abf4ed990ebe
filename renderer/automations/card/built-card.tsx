import { ChevronDown } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import type { AutomationNoteChoice } from '#bridge/contract/automations.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import type { BuilderContext, ProposedAutomation } from '#shared/automations/builder.ts';
import type { AutomationProgram } from '#shared/automations/program.ts';
import type { Automation, AutomationDraft, AutomationRun } from '#shared/automations/runs.ts';
import type { Asked } from '../builder/chat-messages.ts';
import { flowIncomplete } from '../editor/flow-checks.ts';
import { ProgramBlocks } from '../editor/program-blocks.tsx';
import { SaveButton } from './save-button.tsx';
import { TryConversation } from './try-conversation.tsx';
import { useTries, useTryNotes } from './use-tries.ts';

interface BuiltCardProps {
  automation: ProposedAutomation;
  context: BuilderContext;
  /** Tries of what isn't saved yet know of each other by it, and become runs of the automation when it is. */
  tryId: string;
  /** The saved automation that is being changed. */
  editingId: string | undefined;
  /** Whether it is on once it is saved. */
  enabled: boolean;
  onChange: (automation: ProposedAutomation) => void;
  onSaved: (automation: Automation) => void;
  /** Something came at the end of the conversation. */
  onGrow: () => void;
  failedRun?: AutomationRun | undefined;
  /** The end of the conversation, where the card says how tries go. */
  chat: HTMLElement | null;
  /** Where in the conversation the user asked to save or to try what the card shows; −1 for nowhere. */
  saveAsked: Asked['save'];
  tryAsked: Asked['try'];
  onTried: (place: number, runId: string) => void;
}

/** An automation as it stands: its steps, to be changed, tried and saved. */
export function BuiltCard({
  automation,
  context: { scope, noteId },
  tryId,
  editingId,
  enabled,
  onChange,
  onSaved,
  onGrow,
  failedRun,
  chat,
  saveAsked,
  tryAsked,
  onTried,
}: BuiltCardProps) {
  const { t } = useTranslation('common');
  const { name, trigger, program } = automation;
  const { automations } = useAccountDataApi();
  const draft: AutomationDraft = { id: editingId, name, enabled, trigger, scope, program, tryId };
  const tries = useTries(draft);
  const notes = useTryNotes(scope);
  const { run, isTrying } = tries;
  const [isSaving, setSaving] = useState(false);
  const [saveFailed, setSaveFailed] = useState(false);
  const incomplete = flowIncomplete(program, useTextLookup('common'));

  const save = async () => {
    if (isSaving) return;
    setSaving(true);
    setSaveFailed(false);
    try {
      // From then on it is busy until it is closed: nothing is saved twice.
      onSaved(await automations.save({ ...draft, testRunIds: tries.runIds }));
    } catch (error) {
      console.error('Saving the automation failed:', error);
      setSaveFailed(true);
      setSaving(false);
    }
  };
  const recommended = notes?.find(({ id }) => id === noteId) ?? notes?.[0];
  const { wasRefused, missingNote } = useRequests({
    saveAsked,
    tryAsked,
    notes,
    recommended,
    isComplete: !incomplete,
    save: () => void save(),
    tryOn: async (note, place) => {
      const done = await tries.tryOn(note);
      if (done) onTried(place, done.id);
    },
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each of them the conversation grows
  useEffect(() => void onGrow(), [notes, isTrying, run?.status]);

  const saveButton = (
    <SaveButton
      isNew={editingId === undefined}
      isSaving={isSaving}
      isDisabled={incomplete !== undefined}
      onSave={() => void save()}
    />
  );
  const change = (part: Partial<ProposedAutomation>) =>
    // What was said of it in one sentence no longer holds.
    onChange({ ...automation, ...part, summary: '' });
  return (
    <section aria-label={name} className="flex flex-col gap-4 rounded-xl border bg-card p-4">
      <ProgramBlocks
        trigger={trigger}
        program={program}
        run={[run, failedRun].find((one) => one && isSame(one.program, program))}
        onChange={(changed) => change({ program: changed })}
        onTriggerChange={(changed) => change({ trigger: changed })}
      />
      {(tries.hasFailed || saveFailed) && (
        <p role="alert" className="text-destructive text-xs">
          {t(saveFailed ? 'automationPlanTurnOnFailed' : 'automationTestSendFailed')}
        </p>
      )}
      <div className="flex flex-wrap items-center justify-end gap-2">
        {incomplete && <p className="min-w-0 flex-1 text-destructive text-xs">{incomplete}</p>}
        {editingId !== undefined && notes !== undefined && notes.length > 0 && (
          <TryMenu
            notes={notes}
            isTrying={isTrying}
            isDisabled={incomplete !== undefined}
            onTry={(id) => void tries.tryOn(id)}
          />
        )}
        {saveButton}
      </div>
      {chat &&
        createPortal(
          <TryConversation
            notes={notes}
            recommended={recommended?.id}
            run={run}
            isTrying={isTrying}
            isSaved={editingId !== undefined}
            incomplete={incomplete}
            wasRefused={wasRefused}
            missingNote={missingNote}
            saveButton={saveButton}
            onTry={(id) => void tries.tryOn(id)}
          />,
          chat,
        )}
    </section>
  );
}

const isSame = (one: AutomationProgram, other: AutomationProgram): boolean =>
  JSON.stringify(one) === JSON.stringify(other);

/** Does what the user asks for in the conversation, once each: not what was asked before the card was there. */
function useRequests({
  saveAsked,
  tryAsked,
  notes,
  recommended,
  isComplete,
  save,
  tryOn,
}: Pick<BuiltCardProps, 'saveAsked' | 'tryAsked'> & {
  notes: readonly AutomationNoteChoice[] | undefined;
  recommended: AutomationNoteChoice | undefined;
  isComplete: boolean;
  save: () => void;
  tryOn: (noteId: string, place: number) => void;
}) {
  const done = useRef({ save: saveAsked, try: tryAsked.at });
  /** Something was still missing. */
  const [wasRefused, setRefused] = useState(false);
  /** The name of a note that there isn't; empty when none was named. */
  const [missingNote, setMissingNote] = useState<string>();

  const answerSave = useEffectEvent(() => {
    // With a new proposal the place becomes −1, which asks for nothing.
    if (saveAsked <= done.current.save) return;
    done.current.save = saveAsked;
    setRefused(!isComplete);
    if (isComplete) save();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new request counts
  useEffect(() => answerSave(), [saveAsked]);

  const answerTry = useEffectEvent(() => {
    const { at, note: wanted } = tryAsked;
    if (at <= done.current.try || !notes) return;
    done.current.try = at;
    setRefused(!isComplete);
    if (!isComplete) return;
    const note = wanted === undefined ? recommended : notes.find(({ title }) => isMeant(title, wanted));
    setMissingNote(note ? undefined : (wanted ?? ''));
    if (note) tryOn(note.id, at);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new request counts, which may wait for the notes
  useEffect(() => answerTry(), [tryAsked.at, notes]);
  return { wasRefused, missingNote };
}

/** People name notes by a part of their title, or with words around it. */
function isMeant(title: string, wanted: string): boolean {
  const [one, other] = [title.toLowerCase(), wanted.toLowerCase()];
  return one !== '' && (one.includes(other) || other.includes(one));
}

function TryMenu({
  notes,
  isTrying,
  isDisabled,
  onTry,
}: {
  notes: readonly AutomationNoteChoice[];
  isTrying: boolean;
  isDisabled: boolean;
  onTry: (noteId: string) => void;
}) {
  const { t } = useTranslation('common');
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" size="sm" disabled={isTrying || isDisabled}>
          {isTrying && <Spinner />}
          {t('automationTryButton')}
          <ChevronDown aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="max-w-80">
        {notes.map(({ id, title }) => (
          <DropdownMenuItem key={id} onSelect={() => onTry(id)}>
            <span className="truncate">{title || t('untitled')}</span>
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
