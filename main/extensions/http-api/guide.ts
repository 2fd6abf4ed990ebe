/*
 * Puts together the text that `orvo guide` prints: a fixed introduction, then one line for each
 * open operation, grouped by domain. Names come from `listOpenOperations`, and the arguments from
 * the schemas that `declarationOf` finds, so a changed declaration shows up here without an edit.
 * The introduction is plain text, however: the operations, arguments and error names in its rules
 * and recipes are typed by hand and must be changed along with the operations they describe. With
 * a domain, the caller gets just that group's lines, or a 404 if there is none.
 */
import { declarationOf } from '#bridge/contract/names.ts';
import { listOpenOperations } from './open-operations.ts';
import { RequestError } from './request-error.ts';
import { describeArgument } from './schema-parts.ts';

/** What an agent reads before it works with Orvo. The operations come from their declarations, so none is out of date. */

const INTRODUCTION = `# Orvo from outside

Orvo records lectures and meetings, writes them down and keeps them as notes. You can read and change these notes while the user works in them.

    orvo call <operation> [arguments]   e.g.  orvo call lectureNotes:search "Week 3"
      --args <file>     takes the arguments from a file, as a JSON list: for long or quoted texts
      --out <file>      writes the answer into a new file below this folder or the temporary one
      --account <id>    works in another account (accounts:list), or in this device's own notes: "device"
    orvo guide [domain]                 this text, or the operations of one domain

Run the command on its own: never piped, redirected or chained. Arguments are words; lists, objects, numbers, true, false and null are JSON. The answer is JSON. Times in transcripts are milliseconds.

## The data

- A note (lectureNotes) has a title, a date and a folder. Its contents are components (noteComponents), by component_type:
  meeting_notes: what the user writes. summary: the summary. transcript, recording: what was said, and its sound. slides: a PDF. slide_memo, slide_comment: notes on slides. video: a film. memo: the text of old notes.
- meeting_notes, memo, summary and slide_memo are rich text. Read them with noteComponents:getMarkdown and write them with noteComponents:writeMarkdown.
- A transcript's content_text is a JSON list of entries { createdAt, segments: [{ start, end, text, speaker?, translatedText? }], speaker?, targetLanguage? }. translatedText is in the entry's targetLanguage.
- Every row carries updated_hlc, which is another one after each change.

## Rules

- Give the updated_hlc of the row you have read with every write. SUMMARY_CONTENT_CONFLICT means that somebody has changed it since: read it again, make your change in the new text, and write that.
- What the user types meanwhile stays. Change what you were asked to change, and leave the rest of a text as it is.
- Keep every sentence of a transcript with its start and end; change text, translatedText or speaker.
- Deleted notes lie in the trash (noteTrash). Ask the user before you delete or share anything.
- A refusal says what to do instead.

## Recipes

Find and read a note:
    orvo call lectureNotes:search "budget"
    orvo call noteComponents:getByNoteId <noteId> --out note.json
Add to what the user wrote:
    orvo call noteComponents:getMarkdown <componentId>          → { markdown, updated_hlc }
    orvo call noteComponents:writeMarkdown --args change.json   ← [componentId, the whole new markdown, updated_hlc]
Mend a word in a transcript, or translate it:
    orvo call noteComponents:getById <componentId> --out transcript.json
    orvo call noteComponents:update --args change.json          ← [componentId, { "content_text": "…" }, updated_hlc]
Subtitles: take start, end and text of the transcript's segments.
Name a speaker: orvo call speakerProfiles:renameSpeakerForNote <noteId> SPEAKER_00 "Ada"
Write down a recording:
    orvo call transcription:transcribe-audio-files '{"files":[{"filePath":"/full/path.m4a","fileName":"Talk"}],"target":{"kind":"new-note","mode":"separate"},"language":"en"}'
    It goes on in the background: backgroundTranscription:getActive.
A new note, and a text in it:
    orvo call lectureNotes:create '{"title":"Plan","lecture_date":"2026-03-02"}'
    orvo call noteComponents:create '{"note_id":"<noteId>","component_type":"meeting_notes","title":"Meeting Notes"}'
    Both answer with an id and an updated_hlc. Write the text as above, with those of the second.
Bring back what a text was before somebody changed or deleted it:
    orvo call noteComponents:getContentHistory <componentId>    → [{ savedAt, contentText }], the newest first
    orvo call noteComponents:update --args change.json          ← [componentId, { "content_text": contentText }, updated_hlc]
`;

/** With the operations of one domain alone when it is named. */
export function guideText(domain?: string): string {
  // The domain is what stands before the first colon: `lectureNotes:search` belongs to
  // `lectureNotes`. It is cut from the inner name, as is the signature, while the line shows the
  // name used outside.
  const operations = listOpenOperations().map(({ name, nameOutside }) => ({
    domain: name.split(':', 1)[0] as string,
    line: nameOutside + signatureOf(name),
  }));
  // Taken from the open operations themselves, so a domain without any isn't listed and can't be
  // asked for.
  const domains = [...new Set(operations.map((one) => one.domain))].sort();
  // Only a domain left out gives the whole guide. An empty string counts as a name and is looked
  // up like any other.
  if (domain !== undefined && !domains.includes(domain)) {
    // The message lists the valid names, so the caller can correct itself without a second
    // request.
    throw new RequestError(404, `There is no "${domain}". There are: ${domains.join(', ')}`);
  }
  // Within a domain the operations keep the order of `listOpenOperations`; only the domains are
  // sorted.
  const linesOf = (name: string) => operations.filter((one) => one.domain === name).map(({ line }) => line);
  // The introduction is left out here, which keeps the answer short for an agent that has read it
  // already.
  if (domain !== undefined) return `${linesOf(domain).join('\n')}\n`;
  // One line break between operations and an empty line between domains, so the groups can be told
  // apart without headings.
  const list = domains.map((name) => linesOf(name).join('\n')).join('\n\n');
  return `${INTRODUCTION}\n## Operations\n\n${list}\n`;
}

/** What an operation takes: `(noteId: string, folderId: string | null)`. */
export function signatureOf(operation: string): string {
  // An operation without a declaration gives `()`, the same as one that takes nothing, so a
  // missing declaration doesn't stop the guide.
  return `(${(declarationOf(operation)?.schemas ?? []).map(describeArgument).join(', ')})`;
}
