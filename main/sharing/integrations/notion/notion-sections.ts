/*
 * Turns the components of a note into the titled sections of a Notion page.
 * `buildNotionExportSections` sets their order, asks for each part whether it is wanted, and drops
 * sections without blocks, so the functions below it report "nothing to export" as an empty list.
 * Summary, note and memo are converted from stored rich text, while transcript and slides are
 * assembled here from their records. The labels are merged once at the start and handed down, and
 * numbers are filled in where they are used.
 */
import { isRichTextContentEmpty } from '#shared/rich-text/stored.ts';
import type { NotionPart, NotionSectionLabels } from '#shared/sharing/integrations.ts';
import type {
  ShareableSlides,
  SharedSlideComment,
  SharedSlideMemo,
  ShareNoteData,
} from '#shared/sharing/share-records.ts';
import { parseSpeakerIndex, resolveSpeakerName } from '#shared/transcript/speakers.ts';
import { tryParseTranscriptEntries } from '#shared/transcript/stored.ts';
import {
  buildGroupedTranscriptEntry,
  formatTimestamp,
  getOriginalText,
  getTranscriptSegmentGroups,
} from '#shared/transcript/text.ts';
import { type NotionBlock, paragraph, storedTextToBlocks, textBlocks } from './notion-blocks.ts';
import { notionRichText } from './notion-text.ts';

/** A note as the titled parts of a Notion page. */
export interface NotionExportSection {
  title: string;
  blocks: NotionBlock[];
}

/** For callers without a window, which has them in the user's language. */
const DEFAULT_SECTION_LABELS: NotionSectionLabels = {
  summary: 'Summary',
  note: 'Note',
  transcript: 'Transcript',
  memo: 'Memo',
  slides: 'Slides',
  speaker: 'Speaker {{number}}',
  slideFile: 'Slides',
  slideMemo: 'Memo for slide {{number}}',
  slideComments: 'Comments on slide {{number}}',
};

export interface NotionSectionOptions {
  sectionLabels?: Partial<NotionSectionLabels> | undefined;
  /** Parts that aren't named are exported. */
  selectedComponents?: { [Part in NotionPart]?: boolean | undefined } | undefined;
}

export function buildNotionExportSections(
  { components }: ShareNoteData,
  { sectionLabels, selectedComponents = {} }: NotionSectionOptions = {},
): NotionExportSection[] {
  // Labels are replaced one by one, so a caller may pass just a few and keep the defaults for the
  // others.
  const labels = { ...DEFAULT_SECTION_LABELS, ...sectionLabels };
  // Only an explicit false leaves a part out.
  const isWanted = (part: NotionPart) => selectedComponents[part] ?? true;
  const written = (part: 'summary' | 'meeting_notes' | 'memo') => {
    const text = components[part];
    // Unwanted, missing and empty texts end in the same empty list, so the filter below removes
    // their titles as well.
    return isWanted(part) && text && !isRichTextContentEmpty(text) ? storedTextToBlocks(text) : [];
  };
  return [
    { title: labels.summary, blocks: written('summary') },
    { title: labels.note, blocks: written('meeting_notes') },
    {
      title: labels.transcript,
      blocks: isWanted('transcript') ? transcriptToBlocks(components, labels.speaker) : [],
    },
    { title: labels.memo, blocks: written('memo') },
    { title: labels.slides, blocks: buildSlidesBlocks(components, labels, isWanted) },
  ].filter(({ blocks }) => blocks.length > 0);
}

/**
 * Replaces the first placeholder only; a label without one comes back unchanged.
 */
const fill = (template: string, number: number) => template.replace('{{number}}', String(number));

function transcriptToBlocks(
  { transcript, speakerNames }: Pick<ShareNoteData['components'], 'transcript' | 'speakerNames'>,
  speakerLabel: string,
): NotionBlock[] {
  if (!transcript?.trim()) return [];
  const entries = tryParseTranscriptEntries(transcript);
  // What can't be read as entries is taken for plain text, with a paragraph per line; blank lines
  // vanish, as `paragraph` gives no block for them.
  if (!entries) return transcript.split(/[\r\n]+/).flatMap((line) => paragraph(line.trim()));
  return entries.flatMap((entry) => {
    const groups = getTranscriptSegmentGroups(entry);
    // Without groups there is no speaker to name, so the whole entry becomes one utterance at its
    // own start.
    if (groups.length === 0) return utteranceBlocks(getOriginalText(entry), entry.relativeStart);
    return groups.flatMap((group) => {
      const { speaker, startTimeMs } = group;
      // A name in `speakerNames` wins. Otherwise the label is filled with the index plus one, as
      // the index counts from 0: index 0 becomes "Speaker 1". A group without a speaker gets no
      // name.
      const name =
        speaker &&
        (resolveSpeakerName(speaker, speakerNames ?? {}) ||
          fill(speakerLabel, parseSpeakerIndex(speaker) + 1));
      return utteranceBlocks(getOriginalText(buildGroupedTranscriptEntry(entry, group)), startTimeMs, name);
    });
  });
}

function utteranceBlocks(text: string, startMs: number | undefined, speaker?: string): NotionBlock[] {
  // Checked before anything is put together, so a time or a name never stands without words.
  if (!text.trim()) return [];
  return textBlocks('paragraph', [
    ...(startMs === undefined
      ? []
      : notionRichText(`${formatTimestamp(startMs)} `, { annotations: { color: 'gray' } })),
    ...(speaker ? notionRichText(`${speaker}: `, { annotations: { bold: true } }) : []),
    ...notionRichText(text),
  ]);
}

function buildSlidesBlocks(
  { slides, extraSlides, slideMemos, slideComments }: ShareNoteData['components'],
  labels: NotionSectionLabels,
  isWanted: (part: NotionPart) => boolean,
): NotionBlock[] {
  // The main file comes first, so its index is 0 and the extra ones follow from 1; `pdfIndex`
  // below refers to this order.
  const pdfs = slides ? [slides, ...extraSlides] : [];
  // Annotations have a switch of their own and can be exported while the slides are not.
  const hasAnnotations = isWanted('slideAnnotations');
  const memos = (hasAnnotations && slideMemos) || [];
  const comments = (hasAnnotations && slideComments) || [];
  const nameOf = ({ fileName }: ShareableSlides) => `${labels.slideFile}: ${fileName}`;
  // With one file at most there is nothing to sort, so `pdfIndex` is ignored and annotations are
  // kept even when there is no file.
  if (pdfs.length <= 1) {
    return [
      ...(isWanted('slides') ? pdfs.flatMap((pdf) => paragraph(nameOf(pdf))) : []),
      ...slideAnnotationBlocks(memos, comments, labels),
    ];
  }
  return pdfs.flatMap((pdf, index) => {
    // An annotation without an index belongs to the first file.
    const isOnPdf = ({ pdfIndex = 0 }: { pdfIndex?: number }) => pdfIndex === index;
    const annotations = slideAnnotationBlocks(memos.filter(isOnPdf), comments.filter(isOnPdf), labels);
    // Even when slides aren't wanted, a file with annotations keeps its name, which tells apart
    // equal slide numbers of different files.
    if (annotations.length === 0 && !isWanted('slides')) return [];
    const name = notionRichText(nameOf(pdf), { annotations: { bold: true } });
    return [...textBlocks('paragraph', name), ...annotations];
  });
}

function slideAnnotationBlocks(
  memos: readonly SharedSlideMemo[],
  comments: readonly SharedSlideComment[],
  { slideMemo, slideComments }: NotionSectionLabels,
): NotionBlock[] {
  // The slide number goes in as it is stored, without the step from 0 to 1 that speakers get.
  const heading = (template: string, slide: number) =>
    textBlocks('heading_3', notionRichText(fill(template, slide)));
  // All memos come before the comments, and each entry has its own heading, even when two belong
  // to the same slide. Memos are stored rich text and may give many blocks; comments are put in as
  // plain text.
  return [
    ...memos.flatMap(({ slideIndex, content }) => [
      ...heading(slideMemo, slideIndex),
      ...storedTextToBlocks(content),
    ]),
    ...comments.flatMap(({ slideIndex, text }) => [
      ...heading(slideComments, slideIndex),
      ...textBlocks('bulleted_list_item', notionRichText(text)),
    ]),
  ];
}
