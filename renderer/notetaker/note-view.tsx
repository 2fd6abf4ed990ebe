/*
 * Shows one note: its shared text, the templates offered while it is empty, and the notetaker's
 * panel. `useMeetingNotesCollab` supplies the connection and the editor reports back when it is
 * ready and whether it is empty; those two reports decide when timestamps can be inserted and
 * templates appear. Choosing a template replaces the text through the editor itself. The panel
 * keeps its own state in a separate component and receives from the view only the review mode that
 * the note was opened with.
 */
import type { PlateEditor } from 'platejs/react';
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { NoteEditor } from '#renderer/editor/note-editor.tsx';
import {
  addRecordingTimestamp,
  registerNoteTimestampInserter,
} from '#renderer/editor/timestamps/recording-timestamps.ts';
import { ModelSelector } from '#renderer/models/model-selector.tsx';
import { canAnswer, useModelCatalog } from '#renderer/models/use-model-catalog.ts';
import { useModelPreference } from '#renderer/models/use-model-preference.ts';
import { type Place, Placed } from '#renderer/summary/controls/placed.tsx';
import { NotetakerFloatingPanel } from './panel/notetaker-floating-panel.tsx';
import { getTemplateContent, type TemplateType } from './templates/note-templates.ts';
import { TemplateSelector } from './templates/template-selector.tsx';
import { useMeetingNotesCollab } from './use-meeting-notes-collab.ts';
import { useNotetaker } from './use-notetaker.ts';

export interface NoteViewProps {
  noteId: string;
  /** The page scrolls; else the text does so by itself. */
  inScrollColumn?: boolean;
  hidesTemplates?: boolean;
  /** For the notetaker's panel: undefined is over the end of the text, null nowhere. */
  notetakerControlsSlot?: Place;
  /** Whether the note is being recorded. */
  isRecording?: boolean;
  /**
   * Also told of by the view to itself, since the same answer decides whether the templates show.
   */
  onEditorEmptyChange?: (isEmpty: boolean) => void;
}

/** What the user writes in a note, and the AI beside them. Another note needs another instance (`key`). */
export function NoteView({
  noteId,
  inScrollColumn = false,
  hidesTemplates = false,
  notetakerControlsSlot,
  isRecording = false,
  onEditorEmptyChange,
}: NoteViewProps) {
  // The first namespace is the default one, so keys from the other need the prefix, as in
  // `common:failedToLoad`.
  const { t, i18n } = useTranslation(['slideViewer', 'common']);
  const { collab, beginning, isRefused, reviewMode } = useMeetingNotesCollab(noteId);
  // Held as state rather than a ref, so that the effect below runs again once the editor is there
  // and registers the inserter for it.
  const [editor, setEditor] = useState<PlateEditor | null>(null);
  // False until the editor has reported, so the templates don't flash over a note whose text is
  // still on its way.
  const [isEmpty, setIsEmpty] = useState(false);
  const tellEmpty = useCallback(
    (isEmptyNow: boolean) => {
      setIsEmpty(isEmptyNow);
      onEditorEmptyChange?.(isEmptyNow);
    },
    [onEditorEmptyChange],
  );
  // The transcript puts its moments here.
  useEffect(
    () =>
      editor ? registerNoteTimestampInserter(noteId, (ms) => addRecordingTimestamp(editor, ms)) : undefined,
    [noteId, editor],
  );
  const beginWith = useCallback(
    (type: TemplateType) => {
      // Does nothing before the editor is ready. The template is written in the language that the
      // interface has at that moment.
      if (editor) writeTemplate(editor, type, i18n.language);
    },
    [editor, i18n.language],
  );
  // `isRefused` only adds a message below the text; the editor stays mounted, so a copy that was
  // open before remains in view.
  return (
    <div
      className={inScrollColumn ? 'relative' : 'relative h-full overflow-y-auto'}
      {...(!inScrollColumn && { 'data-note-scroller': true })}
    >
      {/* One over the other, as high as both need: what comes below can be scrolled clear of the templates. */}
      <div className="grid grid-cols-1 *:[grid-area:1/1]">
        <div>
          <NoteEditor
            editorId={`note-body:${noteId}`}
            collab={collab}
            {...(beginning && { value: beginning })}
            placeholder={t('meetingNotesPlaceholder')}
            onEmptyChange={tellEmpty}
            onEditorReady={setEditor}
          />
        </div>
        {isEmpty && !hidesTemplates && (
          <div className="pointer-events-none z-10 grid content-start gap-5">
            {/* As high as the text's own hint, which takes several lines in a narrow panel. */}
            <p aria-hidden className="invisible py-1 text-base leading-relaxed">
              {t('meetingNotesPlaceholder')}
            </p>
            <TemplateSelector onTemplateSelect={beginWith} />
          </div>
        )}
      </div>
      {isRefused && (
        <p role="alert" className="py-3 text-destructive text-sm">
          {t('common:failedToLoad')}
        </p>
      )}
      <NotetakerPanel
        noteId={noteId}
        isRecording={isRecording}
        openedInReviewMode={reviewMode}
        place={notetakerControlsSlot}
      />
    </div>
  );
}

/**
 * Removing and inserting share one new batch in the history, so a single undo takes back the whole
 * template. The old children must go first, because the template is then inserted at the top of an
 * empty document.
 */
function writeTemplate(editor: PlateEditor, type: TemplateType, language: string): void {
  editor.tf.withNewBatch(() => {
    editor.tf.removeNodes({ at: [], children: true });
    editor.tf.insertNodes(getTemplateContent(type, language) as never, { at: [0] });
  });
  // The caret goes to the start of the template, so the user can write on without clicking into
  // the text.
  editor.tf.focus({ edge: 'startEditor' });
}

/** By itself: what the AI does draws no text anew. */
function NotetakerPanel({
  noteId,
  isRecording,
  openedInReviewMode,
  place,
}: {
  noteId: string;
  isRecording: boolean;
  /**
   * Only the mode at opening, handed to `useNotetaker`. The panel below shows
   * `notetaker.reviewMode`, which is the one that `changeReviewMode` is paired with.
   */
  openedInReviewMode: boolean;
  place: Place;
}) {
  const notetaker = useNotetaker(noteId, openedInReviewMode);
  const { modelId } = useModelPreference('meetingNotes');
  const { getModelsForGroup } = useModelCatalog();
  // It's enough that some model of the group can answer, even when the preferred one can't.
  const hasModel = canAnswer(modelId) || getModelsForGroup('meeting_notes').some(({ id }) => canAnswer(id));
  // Suggestions keep the panel up by themselves: with three left after the recording ends, it
  // stays so that they can be accepted or rejected. With none left, it needs both a running
  // recording and a usable model. This return has to stay below the hooks, which must run on every
  // render.
  if (!(isRecording && hasModel) && notetaker.suggestionCount === 0) return null;
  return (
    <Placed place={place}>
      <NotetakerFloatingPanel
        agentPhase={notetaker.phase}
        isAutoFillEnabled={notetaker.isEnabled}
        isRecording={isRecording}
        reviewMode={notetaker.reviewMode}
        pendingSuggestionCount={notetaker.suggestionCount}
        onToggleAutoFill={notetaker.toggleAutoFill}
        onReviewModeChange={notetaker.changeReviewMode}
        onAcceptAll={notetaker.acceptAll}
        onRejectAll={notetaker.rejectAll}
        modelSelector={<NotetakerModelSelector />}
      />
    </Placed>
  );
}

/**
 * Uses the same `meetingNotes` preference as the panel's own check. The catalog's group is spelled
 * `meeting_notes`, so the two keys can't be swapped.
 */
function NotetakerModelSelector() {
  const { selectedModelId, defaultModelId, setModelId } = useModelPreference('meetingNotes');
  return (
    <ModelSelector
      variant="ghost"
      className="min-w-0 max-w-40 shrink rounded-full"
      groupId="meeting_notes"
      selectedModelId={selectedModelId}
      defaultModelId={defaultModelId}
      onModelChange={setModelId}
    />
  );
}
