import { setImmediate as letOthersWork } from 'node:timers/promises';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { loadRichTextMarkdown } from '#main/foundation/rich-text-markdown.ts';
import {
  formatSlidesTextSections,
  getSlidesTextSectionsFromComponents,
} from '#main/notes/slides/slides-text.ts';
import { getNoteComponentPlainText } from '#shared/notes/component-text.ts';
import type { NoteComponent, NoteComponentType } from '#shared/notes/note-component.ts';
import { tryParseStoredRichText } from '#shared/rich-text/stored.ts';
import { isEmptyRichTextValue, type RichTextNode } from '#shared/rich-text/value.ts';
import { formatTranscriptComponentForLLM } from '#shared/transcript/for-models.ts';
import { parseSpeakerNames } from '#shared/transcript/speaker-settings.ts';
import { lettersOf } from './match.ts';

/** The parts of a note that a model can read, in the order in which it gets them. */
export const NOTE_TOOL_COMPONENT_TYPES = [
  'transcript',
  'summary',
  'memo',
  'meeting_notes',
  'slides',
] as const satisfies NoteComponentType[];
export type NoteToolComponentType = (typeof NOTE_TOOL_COMPONENT_TYPES)[number];

export function isNoteToolComponentType(type: string): type is NoteToolComponentType {
  return NOTE_TOOL_COMPONENT_TYPES.includes(type as NoteToolComponentType);
}

type SearchedText = Pick<NoteComponent, 'component_type' | 'content_text' | 'metadata'>;

/** "[1:05 | Ann] " before what Ann says, and "[1:05] " where nobody knows who speaks. */
const TRANSCRIPT_LABEL = /^\[(?:(?:\d+:)?\d+:\d\d(?: \| )?)?([^\]\n]*)\] /gm;

/** What a search looks through: of a transcript also who speaks, but not when. */
export function normalizeComponentForSearch(component: SearchedText): string {
  if (component.component_type !== 'transcript') return getNoteComponentPlainText(component);
  return formatTranscriptComponentForLLM(component).replace(TRANSCRIPT_LABEL, (_label, speaker) =>
    speaker ? `${speaker}: ` : '',
  );
}

/** The same for comparing letters, where it doesn't matter who says what: quicker, since it goes through all notes. */
export function searchedLettersOf(component: SearchedText): string {
  const names = component.component_type === 'transcript' ? parseSpeakerNames(component.metadata) : undefined;
  return lettersOf([getNoteComponentPlainText(component), ...Object.values(names ?? {})].join(' '));
}

export interface ComponentText {
  format: 'markdown' | 'text';
  /** Empty where the note has nothing of the kind. */
  text: string;
}

/** All that the note has of one kind. */
export async function buildComponentText(
  components: readonly NoteComponent[],
  type: NoteToolComponentType,
): Promise<ComponentText> {
  if (type === 'slides') {
    const sections = await getSlidesTextSectionsFromComponents(getDataStore(), components);
    return { format: 'markdown', text: formatSlidesTextSections(sections) };
  }
  const ofType = components.filter(({ component_type }) => component_type === type);
  if (type === 'transcript') {
    const texts = ofType.map(formatTranscriptComponentForLLM).filter(Boolean);
    return { format: 'text', text: texts.join('\n\n') };
  }
  const sections: { title: string; text: string }[] = [];
  for (const { title, content_text } of ofType) {
    const text = await storedTextToMarkdown(content_text);
    if (text.trim()) sections.push({ title: title.trim(), text });
  }
  const [first] = sections;
  if (!first || sections.length === 1) return { format: 'markdown', text: first?.text ?? '' };
  const texts = sections.map(({ title, text }) => (title ? `## ${title}\n\n${text}` : text));
  return { format: 'markdown', text: texts.join('\n\n') };
}

/** So many blocks take some milliseconds, and others want their turn: a long text takes a quarter of a second in all. */
const BLOCKS_AT_ONCE = 100;

/** Of a memo, a summary or another text of an editor. */
export async function storedTextToMarkdown(stored: string | null): Promise<string> {
  const value = tryParseStoredRichText(stored);
  // Rows from before that form hold markdown.
  if (!value) return stored ?? '';
  // Its markdown would hold an invisible letter.
  if (isEmptyRichTextValue(value)) return '';
  const { richTextValueToMarkdown } = await loadRichTextMarkdown();
  const pieces: string[] = [];
  for (let start = 0; start < value.length; ) {
    let end = start + BLOCKS_AT_ONCE;
    // The numbers of a list go on from one of its lines to the next.
    while (isListItem(value[end - 1]) && isListItem(value[end])) end++;
    pieces.push(richTextValueToMarkdown(value.slice(start, end)).trim());
    start = end;
    await letOthersWork();
  }
  return pieces.filter(Boolean).join('\n\n');
}

const isListItem = (block: RichTextNode | undefined) => block !== undefined && 'listStyleType' in block;
