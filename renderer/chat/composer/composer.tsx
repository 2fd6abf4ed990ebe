/*
 * Builds the form in which a question is written and sent. The draft itself lives in a store under
 * draftKey: the parts of the form receive the key and read or change their share there, so
 * Composer holds nothing of the draft but passes the key on. Picked, pasted and dropped images
 * meet in useAddImages, which reports refusals. A wiki chat takes neither images nor notes, and a
 * chat about a team's note takes images only.
 */
import { type ClipboardEvent, type DragEvent, type Ref, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { ModelSelector } from '#renderer/models/model-selector.tsx';
import { keepInReach } from '#renderer/recording/overlay-place.ts';
import { containsApiKey } from '#shared/chat/api-key-text.ts';
import { openConversation, useAnsweringSessions } from '../state/conversations.ts';
import { addImages, MAX_IMAGES, useDraftPart } from '../state/drafts.ts';
import { useGlobalChat } from '../state/global-chat.tsx';
import { useSendDraft } from '../state/use-send-draft.ts';
import { AddImageButton, DraftImages } from './draft-images.tsx';
import { DraftNotes } from './draft-notes.tsx';
import { McpUnsupportedModelHint } from './mcp-model-hint.tsx';
import { NotePicker } from './note-picker.tsx';
import { QuestionField } from './question-field.tsx';
import { SendButton } from './send-button.tsx';

/** Takes in the images among files that were picked, pasted or dropped, and says why it leaves others out. */
export function useAddImages(): (files: readonly File[]) => void {
  const { t } = useTranslation('common');
  const { draftKey } = useGlobalChat();
  return (files) => {
    // The refusal names one reason. For the type, the files are listed, such as "a.txt, b.pdf";
    // any other reason is told as too many images, with the limit.
    const refusal = addImages(draftKey, files);
    if (refusal?.reason === 'type') {
      const names = refusal.files.map(({ name }) => name).join(', ');
      showErrorToast(t('editorMedia.invalidFileType', { files: names }));
    } else if (refusal) {
      showErrorToast(t('editorMedia.tooManyFiles', { maxFileCount: MAX_IMAGES }));
    }
  };
}

/** For the element in which images can be dropped. */
export function useImageDrop() {
  const add = useAddImages();
  // While something is dragged, the browser reveals its types but not yet its files, so the check
  // has to go by the type list.
  const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');
  return {
    onDragOver(event: DragEvent) {
      // An element accepts a drop only if the default of dragover is prevented. Dragged text is
      // left to the browser, which can still put it into the field.
      if (hasFiles(event)) event.preventDefault();
    },
    onDrop(event: DragEvent) {
      if (!hasFiles(event)) return;
      // Otherwise the browser would handle the dropped file itself and might open it in place of
      // the app.
      event.preventDefault();
      add([...event.dataTransfer.files]);
    },
  };
}

/** Where a question is written, with the images and notes that belong to it. */
export function Composer({
  placeholder,
  fieldRef,
}: {
  placeholder: string;
  fieldRef: Ref<HTMLTextAreaElement>;
}) {
  const chat = useGlobalChat();
  const { accountId, currentSessionId, draftKey, isWiki, model, teamNoteId } = chat;
  // Only the current chat matters here: an answer that runs in another one neither locks the model
  // selector nor changes the send button.
  const isAnswering = useAnsweringSessions().has(currentSessionId ?? '');
  // Held here because two things open the menu: the selector itself, and sending, through the
  // callback below.
  const [isModelMenuOpen, setModelMenuOpen] = useState(false);
  const send = useSendDraft(() => setModelMenuOpen(true));
  const add = useAddImages();
  // Chats about a team's note read that note and its neighbours by themselves.
  const takesNotes = !isWiki && teamNoteId === undefined;
  return (
    <form
      ref={keepInReach}
      onSubmit={(event) => {
        // A form's default is to load a page with its values, which would throw the running app
        // away.
        event.preventDefault();
        void send();
      }}
      className="flex flex-col gap-2 rounded-xl border border-input bg-card p-2 shadow-xs transition-shadow focus-within:border-ring focus-within:ring-[3px] focus-within:ring-ring/30"
    >
      {!isWiki && <DraftImages draftKey={draftKey} modelId={model.modelId} />}
      {takesNotes && <DraftNotes draftKey={draftKey} />}
      <QuestionField
        ref={fieldRef}
        draftKey={draftKey}
        placeholder={placeholder}
        canMention={takesNotes}
        onSend={() => void send()}
        onPaste={(event) => !isWiki && pasteImages(event, add)}
      />
      <ApiKeyWarning draftKey={draftKey} />
      {!isWiki && <McpUnsupportedModelHint modelId={model.modelId} onSwitchModel={model.setModelId} />}
      <div className="flex items-center gap-1">
        {takesNotes && <NotePicker draftKey={draftKey} />}
        {!isWiki && <AddImageButton onAdd={add} />}
        <ModelSelector
          groupId="chat"
          variant="ghost"
          className="ml-auto min-w-0 max-w-44"
          disabled={isAnswering}
          selectedModelId={model.selectedModelId}
          defaultModelId={model.defaultModelId}
          onModelChange={model.setModelId}
          open={isModelMenuOpen}
          onOpenChange={setModelMenuOpen}
          contentProps={{ side: 'top', align: 'end' }}
          {...(model.models && { models: model.models })}
        />
        <SendButton
          draftKey={draftKey}
          isAnswering={isAnswering}
          onStop={() => {
            // Stopping concerns the conversation, not the draft, so it is found by account and
            // session. Without a session there is nothing to stop.
            if (currentSessionId) void openConversation(accountId, currentSessionId).stop();
          }}
        />
      </div>
    </form>
  );
}

/** Text that was copied from a page may bring a picture of itself, which nobody means to add. */
function pasteImages(event: ClipboardEvent, add: (files: readonly File[]) => void): void {
  const { types, files } = event.clipboardData;
  // Plain text and HTML together mark copied text, whose picture is ignored. A screenshot brings a
  // file and neither of them, and a picture copied with HTML alone is still taken as an image.
  if (files.length === 0 || (types.includes('text/plain') && types.includes('text/html'))) return;
  // Reached only for images, so a paste of text goes on into the field as usual.
  event.preventDefault();
  add([...files]);
}

function ApiKeyWarning({ draftKey }: { draftKey: string }) {
  const { t } = useTranslation('chat');
  // Only yes or no is taken from the draft, not its text. The result is a warning below the field;
  // nothing here holds the question back.
  const hasKey = useDraftPart(draftKey, ({ text }) => containsApiKey(text));
  if (!hasKey) return null;
  return (
    <p role="alert" className="px-1 text-destructive text-xs">
      {t('apiKeyInMessage')}
    </p>
  );
}

/** Puts the caret into the composer when a chat is opened. */
export function useFocusOn(opened: unknown, field: { current: HTMLTextAreaElement | null }): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each chat
  useEffect(() => field.current?.focus(), [opened, field]);
}
