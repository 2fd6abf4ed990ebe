import * as v from 'valibot';
import { named, operation, screenDomain } from './operation.ts';

export interface CaptionLanguage {
  code: string;
  name: string;
  /** Written by speech recognition, not by a person. */
  isAuto: boolean;
}

export interface VideoCaptions {
  title: string;
  languages: CaptionLanguage[];
}

/** What the user typed or pasted. */
const url = named('url', v.string());

const captionRequest = v.object({
  url,
  lang: v.string(),
  isAuto: v.boolean(),
  /** The note's. */
  title: v.string(),
});
export type CaptionImportRequest = v.InferInput<typeof captionRequest>;

const audioRequest = v.object({
  url,
  /** That is spoken. */
  language: v.string(),
  diarizationEnabled: v.boolean(),
});
export type LinkAudioRequest = v.InferInput<typeof audioRequest>;

/** Notes made from videos. A failure's message is a code, such as "invalid_url" and "busy". */
export const youtube = screenDomain().operations({
  /** In the order of the video's own list; `locale` is the interface's language. */
  listCaptionLanguages: operation([url, named('locale', v.string())]).answers<VideoCaptions>(),
  importCaptions: operation([captionRequest]).answers<{
    noteId: string;
    title: string;
    segmentCount: number;
  }>(),
  /** The rest is told by the background job. */
  transcribeAudio: operation([audioRequest]).answers<{ jobId: string }>(),
});

/** Notes made from reels; failures as above. */
export const instagram = screenDomain().operations({
  transcribeAudio: operation([audioRequest]).answers<{ jobId: string }>(),
});
