import { mediaAddress } from '#shared/media-address.ts';
import { findStudyClip, studyPageName } from '#shared/study/study-media.ts';
import type { StudyEvidence, StudyNoteSource, StudyQuizSources } from '#shared/study/study-records.ts';
import type { StudyApi } from '../generation/generation-store.ts';
import type { LoadSources } from '../session/use-quiz-sources.ts';
import { splitStudyParagraphs } from './excerpt.ts';

/** Sound of a part of the note's recording, or of all of it. */
export interface AudioSource {
  readonly url: string;
  readonly fromMs: number;
  readonly toMs: number;
}

export type SourceContent =
  | { kind: 'missing' }
  | { kind: 'text'; paragraphs: string[] }
  /** The text is for a page that can't be drawn. */
  | { kind: 'pdf'; bytes: Uint8Array; paragraphs: string[] }
  | { kind: 'transcript'; segments: StudyNoteSource['transcript']; audio: AudioSource | undefined };

interface Place {
  readonly api: StudyApi;
  readonly quizId: string;
}

/** What this device has comes first, then what the service keeps. */
export async function loadSource(
  place: Place,
  evidence: StudyEvidence,
  loadSources: LoadSources,
): Promise<SourceContent> {
  const result = await loadSources();
  const stored = result.ok ? result.value : undefined;
  const source = stored?.sources.find(({ note_id }) => note_id === evidence.note_id);
  if (evidence.kind === 'pdf') return loadPage(place, evidence, source);
  if (!stored || !source) return { kind: 'missing' };
  if (evidence.kind === 'note') return textOrMissing(splitStudyParagraphs(source.note_text));
  if (source.transcript.length === 0) return { kind: 'missing' };
  const audio = await loadSound(place, evidence, stored).catch((error) => {
    // The words are there all the same.
    console.error('[study] source load failed:', error);
    return undefined;
  });
  return { kind: 'transcript', segments: source.transcript, audio };
}

export const textOrMissing = (paragraphs: string[]): SourceContent =>
  paragraphs.length > 0 ? { kind: 'text', paragraphs } : { kind: 'missing' };

async function loadPage(
  { api, quizId }: Place,
  { note_id, page, document_id, excerpt }: StudyEvidence,
  source: StudyNoteSource | undefined,
): Promise<SourceContent> {
  const number = page ?? 1;
  const fromDevice = () => api.getLocalPdfPage(note_id, number, document_id);
  const fromService = async () => {
    const media = await api.getMedia(quizId, studyPageName(note_id, number, document_id));
    return media.ok ? media.value : null;
  };
  // Of several PDFs the device may have another under the same id: it was replaced.
  const ways = document_id ? [fromService, fromDevice] : [fromDevice, fromService];
  let bytes: Uint8Array | null = null;
  for (const load of ways) {
    // A file that is damaged here may be whole there, and the words are left in any case.
    bytes ??= await load().catch((error) => {
      console.error('[study] source load failed:', error);
      return null;
    });
  }

  const pages = document_id
    ? source?.pdfs?.find((pdf) => pdf.document_id === document_id)?.pages
    : source?.pdf_pages;
  const text = pages?.[number - 1]?.trim() || excerpt?.trim();
  const paragraphs = text ? [text] : [];
  return bytes ? { kind: 'pdf', bytes, paragraphs } : textOrMissing(paragraphs);
}

async function loadSound(
  { api, quizId }: Place,
  { note_id, start_ms }: StudyEvidence,
  { media }: StudyQuizSources,
): Promise<AudioSource | undefined> {
  const address = await api.getLocalRecordingUrl(note_id);
  if (address) return { url: mediaAddress(address), fromMs: 0, toMs: Number.POSITIVE_INFINITY };
  const clip = findStudyClip(media, note_id, start_ms ?? 0);
  if (!clip) return undefined;
  const loaded = await api.getMedia(quizId, clip.name);
  if (!loaded.ok || !loaded.value) return undefined;
  const url = URL.createObjectURL(new Blob([new Uint8Array(loaded.value)], { type: 'audio/aac' }));
  return { url, fromMs: clip.startMs, toMs: clip.endMs };
}

/** A clip takes memory until it is let go. */
export function releaseSource(content: SourceContent | undefined): void {
  if (content?.kind === 'transcript' && content.audio?.url.startsWith('blob:')) {
    URL.revokeObjectURL(content.audio.url);
  }
}
