/*
 * Keeps the text of a question in the shared draft and offers notes while an "@" word stands
 * before the caret. Changes of text and caret go through `follow`, where `findMention` works out
 * the mention anew, and `MentionedNotes` is mounted while there is one that isn't closed. That
 * list puts its key handler into `menuKeys`, so `press` asks it first and sends or removes
 * attachments only with keys that it leaves. A chosen note goes into the draft's notes and its "@"
 * words are cut from the text.
 */
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type Ref,
  type SyntheticEvent,
  useDeferredValue,
  useEffect,
  useId,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { isComposing } from '#renderer/kit/composing.ts';
import { findNotes, type NotePathEntry, parseNoteQuery } from '#renderer/notes/note-search.ts';
import { changeDraft, readDraft, removeImage, toggleNote, useDraftPart } from '../state/drafts.ts';
import { toAttachment, useNoteIndex } from './note-index.ts';
import { NoteMentionMenu } from './note-mention-menu.tsx';

interface QuestionFieldProps {
  ref: Ref<HTMLTextAreaElement>;
  draftKey: string;
  placeholder: string;
  /** "@" offers notes to add. */
  canMention: boolean;
  onSend: () => void;
  onPaste: (event: ClipboardEvent) => void;
}

/** The text of a question. */
export function QuestionField({
  ref,
  draftKey,
  placeholder,
  canMention,
  onSend,
  onPaste,
}: QuestionFieldProps) {
  const text = useDraftPart(draftKey, (draft) => draft.text);
  const field = useRef<HTMLTextAreaElement>(null);
  // The parent's ref gets the textarea itself, while `field` stays available here for moving the
  // caret.
  useImperativeHandle(ref, () => field.current as HTMLTextAreaElement);
  const [mention, setMention] = useState<Mention>();
  /** The offered note that Enter would take, for who hears the list. */
  const [activeOption, setActiveOption] = useState<string>();
  /** What handles the keys while notes are offered. */
  const menuKeys = useRef<(event: KeyboardEvent) => boolean>(undefined);

  const follow = ({ currentTarget }: SyntheticEvent<HTMLTextAreaElement>) => {
    // The known mention is passed on so that a list closed with Escape stays closed while its word
    // is being typed.
    if (canMention) setMention((known) => findMention(currentTarget, known));
  };
  const choose = (entry: NotePathEntry, untitled: string) => {
    if (!mention) return;
    const { text, notes } = readDraft(draftKey);
    const end = mention.start + 1 + mention.query.length;
    changeDraft(draftKey, { text: text.slice(0, mention.start) + text.slice(end) });
    const note = toAttachment(entry, untitled);
    // `toggleNote` also takes notes out, as Backspace does below, so one that is already attached
    // has to be skipped.
    if (!notes.some(({ noteId }) => noteId === note.noteId)) toggleNote(draftKey, note);
    setMention(undefined);
    // The caret is placed a frame later, when the shortened text is in the field. A new value set
    // by React would otherwise leave it at the end.
    requestAnimationFrame(() => field.current?.setSelectionRange(mention.start, mention.start));
  };
  const press = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // Enter may only confirm a word in an input method, so keys are left alone while composing.
    // After that the open list has the first say.
    if (isComposing(event.nativeEvent) || menuKeys.current?.(event)) return;
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      onSend();
    } else if (event.key === 'Backspace' && !event.repeat && event.currentTarget.value === '') {
      // Not by the long press that has just cleared the text.
      const { images, notes } = readDraft(draftKey);
      // In an empty field each press takes away one attachment: the last note, and images only
      // when no note is left.
      const [lastImage, lastNote] = [images.at(-1), notes.at(-1)];
      if (lastNote) toggleNote(draftKey, lastNote);
      else if (lastImage) removeImage(draftKey, lastImage);
    }
  };

  return (
    <div className="relative">
      {mention && !mention.isClosed && (
        <MentionedNotes
          query={mention.query}
          keys={menuKeys}
          onActive={setActiveOption}
          onChoose={choose}
          onClose={() => setMention({ ...mention, isClosed: true })}
        />
      )}
      <textarea
        ref={field}
        rows={1}
        value={text}
        placeholder={placeholder}
        aria-label={placeholder}
        aria-activedescendant={activeOption}
        onChange={(event) => {
          changeDraft(draftKey, { text: event.target.value });
          follow(event);
        }}
        onSelect={follow}
        onBlur={() => setMention(undefined)}
        onKeyDown={press}
        onPaste={onPaste}
        className="block field-sizing-content max-h-48 min-h-10 w-full resize-none bg-transparent px-1.5 py-1.5 text-sm leading-relaxed outline-none placeholder:text-muted-foreground"
      />
    </div>
  );
}

interface Mention {
  /** Where its "@" stands. */
  start: number;
  /**
   * Reaches from the "@" to the caret, not to the end of the word.
   */
  query: string;
  /** The user wants none here. */
  isClosed: boolean;
}

/** An "@" at the beginning of a word, and what has been typed since. */
function findMention(
  { value, selectionStart, selectionEnd }: HTMLTextAreaElement,
  known: Mention | undefined,
) {
  // With a range selected there is no single place at which a note could be meant.
  if (selectionStart !== selectionEnd) return undefined;
  // The "@" must open the text or follow white space or "(", so "a@b" offers nothing. Spaces may
  // follow, as titles can have several words, but no line break or second "@", and at most 60
  // characters.
  const match = /(?:^|[\s(])@([^\n@]{0,60})$/.exec(value.slice(0, selectionStart));
  const query = match?.[1];
  if (query === undefined) return undefined;
  const start = selectionStart - query.length - 1;
  return { start, query, isClosed: known?.start === start && known.isClosed };
}

function MentionedNotes({
  query,
  keys,
  onActive,
  onChoose,
  onClose,
}: {
  query: string;
  keys: { current: ((event: KeyboardEvent) => boolean) | undefined };
  onActive: (optionId: string | undefined) => void;
  onChoose: (entry: NotePathEntry, untitled: string) => void;
  onClose: () => void;
}) {
  const { t } = useTranslation('modal');
  const index = useNoteIndex();
  // A letter shows before the notes that it finds.
  const wanted = useDeferredValue(query);
  const matches = useMemo(() => findNotes(index, parseNoteQuery(wanted)), [index, wanted]);
  const [active, setActive] = useState({ query, place: 0 });
  // A place counts only for the query it was chosen with, so typing on goes back to the first note
  // without an effect.
  const place = active.query === query ? active.place : 0;
  const choose = (entry: NotePathEntry) => onChoose(entry, t('titleDefault'));
  const id = useId();
  const optionId = (index: number) => `${id}-${index}`;
  const activeOption = matches.length > 0 ? optionId(place) : undefined;
  // Clearing on the way out keeps the textarea from naming an option that is no longer there.
  useEffect(() => {
    onActive(activeOption);
    return () => onActive(undefined);
  }, [activeOption, onActive]);

  // Without a dependency list the handler is replaced at each commit and so sees the current
  // matches and place. React empties the ref when the list unmounts.
  useImperativeHandle(keys, () => (event: KeyboardEvent) => {
    const entry = matches[place];
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (event.key === 'Escape') onClose();
    else if (!entry) return false;
    else if (step) setActive({ query, place: (place + step + matches.length) % matches.length });
    else if ((event.key === 'Enter' && !event.shiftKey) || event.key === 'Tab') choose(entry);
    else return false;
    // Reached only by keys that the list has used. The field mustn't also move its caret, break
    // the line or lose the focus to Tab.
    event.preventDefault();
    event.stopPropagation();
    return true;
  });

  // Words after an "@" that name no note are just words.
  if (matches.length === 0 && /\s/.test(query)) return null;
  return <NoteMentionMenu matches={matches} activeIndex={place} optionId={optionId} onSelect={choose} />;
}
