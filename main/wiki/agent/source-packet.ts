import { createHash } from 'node:crypto';
import { storedTextToMarkdown } from '#main/chat/reading/component-texts.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import type { NoteComponent } from '#shared/notes/note-component.ts';
import { isRichTextComponentType } from '#shared/rich-text/stored.ts';
import { formatTranscriptComponentForLLM } from '#shared/transcript/for-models.ts';
import { NOTE_SEPARATOR_MARKER } from '../constants.ts';

/** A note as the wiki's agent gets it. */
export interface NoteSourcePacket {
  /** Some part of the note has a text. */
  readonly hasMeaningfulContent: boolean;
  readonly markdown: string;
}

/** `folders` are the names of the note's folders, the highest first. */
export async function buildNoteSourcePacket(
  note: Pick<LectureNote, 'id' | 'title' | 'lecture_date' | 'type'>,
  components: readonly NoteComponent[],
  folders: readonly string[],
): Promise<NoteSourcePacket> {
  const lines = [
    '# Orvo Note Source',
    '',
    `- Note ID: ${note.id}`,
    `- Title: ${note.title ?? ''}`,
    `- Date: ${note.lecture_date}`,
    `- Type: ${note.type}`,
    `- Folder: ${folders.join(' / ') || 'Root'}`,
  ];
  let hasMeaningfulContent = false;
  for (const component of components) {
    const text = await componentToMarkdown(component);
    hasMeaningfulContent ||= text !== '';
    lines.push('', `## ${component.component_type}: ${component.title}`, '');
    const { file } = component;
    if (file) {
      lines.push(`- File: ${file.file_name}`, `- MIME: ${file.mime_type ?? 'unknown'}`);
      lines.push(`- Size: ${file.file_size}`, '');
    }
    lines.push(text || '(empty)');
  }
  // A note that holds the marker would pass for several.
  const markdown = lines.join('\n').replaceAll(NOTE_SEPARATOR_MARKER, 'NOTE SEPARATOR');
  return { hasMeaningfulContent, markdown };
}

async function componentToMarkdown(component: NoteComponent): Promise<string> {
  const { component_type: type, content_text: stored } = component;
  if (!stored) return '';
  // As it is stored, a transcript is mostly times and ids, and an empty one is still a text.
  if (type === 'transcript') return formatTranscriptComponentForLLM(component).trim();
  const markdown = isRichTextComponentType(type) ? await storedTextToMarkdown(stored) : stored;
  // An empty line is written with it.
  return markdown.replaceAll('\u200B', '').trim();
}

export const hashPacketMarkdown = (markdown: string): string =>
  createHash('sha256').update(markdown).digest('base64url');

/** In pieces of at most so many letters, cut between lines where there are any. */
export function splitPacket(markdown: string, maxChars: number): string[] {
  const parts: string[] = [];
  for (let rest = markdown; rest !== ''; ) {
    let end = rest.length;
    if (rest.length > maxChars) {
      const lineEnd = rest.lastIndexOf('\n', maxChars - 1) + 1;
      end = lineEnd > maxChars / 2 ? lineEnd : maxChars;
      // Never between the two halves of one letter.
      if (/[\uD800-\uDBFF]/.test(rest.charAt(end - 1))) end--;
    }
    parts.push(rest.slice(0, end));
    rest = rest.slice(end);
  }
  return parts;
}
