import { editorMediaReferenceIds } from '../notes/editor-media.ts';
import type {
  ShareableSlides,
  ShareComponentSelection,
  SharedSlides,
  ShareNoteData,
  SharePayloadComponents,
} from './share-records.ts';

/** With more, a page would take too long to open. */
const MAX_SHARED_IMAGES = 100;

/** The core sends it; windows make the same from the same note to tell whether a link is behind. */
export function buildSharePayloadComponents(
  { components: note }: Pick<ShareNoteData, 'components'>,
  selection: ShareComponentSelection,
): SharePayloadComponents {
  const payload: SharePayloadComponents = {};
  if (selection.transcript && note.transcript !== null) {
    payload.transcript = note.transcript;
    payload.speakerNames = note.speakerNames ?? {};
  }
  if (selection.summary && note.summary !== null) payload.summary = withoutDevicePaths(note.summary);
  if (selection.slides && note.slides && hasShareableSlideFiles(note)) {
    payload.slides = toSlidesPayload(note.slides);
    payload.extraSlides = note.extraSlides.map(toSlidesPayload);
  }
  if (selection.meeting_notes && note.meeting_notes !== null)
    payload.meeting_notes = withoutDevicePaths(note.meeting_notes);
  if (selection.memo && note.memo) payload.memo = withoutDevicePaths(note.memo);
  if (selection.audio && note.audio) {
    const { fileName, sizeBytes, durationSec } = note.audio;
    payload.audio = { fileName, sizeBytes, durationSec };
  }
  if (selection.slideAnnotations) {
    if (note.slideMemos?.length) {
      payload.slideMemos = note.slideMemos.map((memo) => ({
        ...memo,
        content: withoutDevicePaths(memo.content),
      }));
    }
    if (note.slideComments?.length) payload.slideComments = note.slideComments;
  }

  const texts = sharedRichTexts(payload);
  if (texts.length > 0) {
    const shown = new Set(texts.flatMap(imageReferenceIds));
    payload.images = note.images
      .filter(({ id }) => shown.has(id))
      .sort((one, other) => (one.id < other.id ? -1 : 1))
      .slice(0, MAX_SHARED_IMAGES)
      .map(({ id, mimeType, sizeBytes }) => ({ id, mimeType, sizeBytes }));
  }
  return payload;
}

type RichTexts = {
  [Name in 'summary' | 'meeting_notes' | 'memo']?: string | null;
} & { slideMemos?: readonly { content: string }[] | null };

export function sharedRichTexts({ summary, meeting_notes, memo, slideMemos }: RichTexts): string[] {
  const memos = (slideMemos ?? []).map(({ content }) => content);
  return [summary, meeting_notes, memo, ...memos].filter((text) => !!text) as string[];
}

/** A text whose references can't be read is shared without its images. */
export function imageReferenceIds(richText: string): string[] {
  try {
    return editorMediaReferenceIds(richText);
  } catch {
    return [];
  }
}

export function hasShareableSlideFiles({
  slides,
  extraSlides,
}: Pick<ShareNoteData['components'], 'slides' | 'extraSlides'>): boolean {
  return [slides, ...extraSlides].some((pdf) => pdf && pdf.source !== 'missing');
}

function toSlidesPayload({ fileName, sizeBytes }: ShareableSlides): SharedSlides {
  return sizeBytes === undefined ? { fileName, fileMissing: true } : { fileName, sizeBytes };
}

const DEVICE_ADDRESS = /orvo-media:[^\s"<>\\]*/g;

/**
 * Films and files in a text are named by their path on this device, which tells who the user is and opens nowhere else.
 * Any other text stays as it is, letter by letter.
 */
function withoutDevicePaths(text: string): string {
  if (!text.includes('orvo-media:') && !text.includes('localPath')) return text;
  try {
    return JSON.stringify(
      JSON.parse(text, (key, value) => {
        if (key === 'localPath') return undefined;
        if (typeof value !== 'string') return value;
        return value.startsWith('orvo-media:') ? '' : value.replace(DEVICE_ADDRESS, '');
      }),
    );
  } catch {
    // Markdown of an earlier version.
    return text.replace(DEVICE_ADDRESS, '');
  }
}
