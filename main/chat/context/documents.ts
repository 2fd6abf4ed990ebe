import type { NoteAttachment } from '#shared/chat/message.ts';
import { bestMatchIndex } from '../reading/match.ts';
import type { NoteContent } from './note-content.ts';

/** Notes written out for a model, as documents in front of the question. */

export interface NoteDocument {
  /** Where the note is: "Biology/Cells". */
  source: string;
  content: NoteContent;
}

/** How much of the notes a model gets, in characters. */
export interface DocumentSpace {
  readonly total: number;
  /** Of one part of a note. */
  readonly part: number;
  /** It can read the rest by itself. */
  readonly hasNoteTools: boolean;
}

export const sourceOf = ({ path, title }: Pick<NoteAttachment, 'path' | 'title'>): string =>
  [path, title].filter(Boolean).join('/');

/** Shortens the parts of the notes until they fit; short ones leave their room to the others. */
export function fitDocuments(
  documents: readonly NoteDocument[],
  space: DocumentSpace,
  question: string,
): NoteDocument[] {
  const lengths = documents.flatMap(({ content }) =>
    Object.values(content).map((text: string) => text.length),
  );
  const longest = Math.min(space.part, shareOut(lengths, space.total));
  const cut = (text: string) =>
    space.hasNoteTools ? capPart(text, longest) : excerpt(text, longest, question);
  return documents.map(({ source, content }) => ({
    source,
    content: Object.fromEntries(Object.entries(content).map(([tag, text]) => [tag, cut(text)])) as never,
  }));
}

/** The length to which all have to be cut for their sum to be the total. */
function shareOut(lengths: readonly number[], total: number): number {
  let room = total;
  const sorted = lengths.filter((length) => length > 0).sort((a, b) => a - b);
  for (const [index, length] of sorted.entries()) {
    const share = Math.floor(room / (sorted.length - index));
    if (length > share) return share;
    room -= length;
  }
  return Number.POSITIVE_INFINITY;
}

function capPart(text: string, longest: number): string {
  if (text.length <= longest) return text;
  return `${text.slice(0, longest).toWellFormed()}
[truncated: ${text.length - longest} more characters — search or read the note with the note tools for the rest]`;
}

/** For a model that can't look further by itself: what lies around the words of the question. */
function excerpt(text: string, longest: number, question: string): string {
  if (text.length <= longest) return text;
  const place = Math.max(0, bestMatchIndex(text, question));
  const start = Math.max(0, Math.min(place - Math.floor(longest / 4), text.length - longest));
  const end = start + longest;
  const piece = text.slice(start, end).toWellFormed();
  return `${start > 0 ? '[…] ' : ''}${piece}${end < text.length ? ' […]' : ''}`;
}

/** Empty for notes that say nothing. */
export function renderDocuments(documents: readonly NoteDocument[]): string {
  const rendered = documents
    .filter(({ content }) => Object.values(content).some(Boolean))
    .map(({ source, content }, index) =>
      [
        `  <document index="${index + 1}">`,
        `    <source>${source}</source>`,
        '    <document_content>',
        ...renderParts(content),
        '    </document_content>',
        '  </document>',
      ].join('\n'),
    );
  return rendered.length > 0 ? ['<documents>', ...rendered, '</documents>'].join('\n') : '';
}

const renderParts = (content: NoteContent): string[] =>
  Object.entries(content).flatMap(([tag, text]) => (text ? [`<${tag}>`, text, `</${tag}>`] : []));

/** The note that is open beside the chat. Small models answer best where little else stands around it. */
export function renderCurrentNote({ source, content }: NoteDocument, noteId?: string): string {
  return [
    '<current_note>',
    `  <source>${source}${noteId ? ` (noteId: ${noteId})` : ''}</source>`,
    ...renderParts(content),
    '</current_note>',
  ].join('\n');
}

/** For a model that can read them by itself. */
export function renderAttachmentReference(attachments: readonly NoteAttachment[]): string {
  if (attachments.length === 0) return '';
  const lines = attachments.map((attachment) => `- ${sourceOf(attachment)} (noteId: ${attachment.noteId})`);
  return ['<attached_notes>', ...lines, '</attached_notes>'].join('\n');
}
