import type { SpeakerSummaries } from '../transcript/speaker-settings.ts';

export interface SummaryStartResult {
  success: true;
  componentId: string;
  /** Some slides hold only pictures of text, in a language that can't be read. */
  slideLanguageUnavailable?: true;
  slideUnavailableLanguage?: string;
}

interface OfSummary {
  accountId: string | null;
  noteId: string;
}

/** Empty: the summary is being prepared. */
export type SummaryStatus = 'recognizing_slide_text' | '' | 'loading' | 'streaming';

/** What windows hear while a summary is written. */
export interface SummaryStreamEvents {
  summaryStatus: OfSummary & { status: SummaryStatus; componentType: 'summary' };
  /** `content` is the new text only, `fullContent` all of it so far. */
  summaryChunk: OfSummary & {
    content: string;
    fullContent: string;
    componentId: string;
    componentType: string;
  };
  summaryError: OfSummary & { error: string; componentType?: string; automatic?: true };
  summaryDone: OfSummary & { componentId: string; componentType: string; automatic?: true };
}

/** What windows tell the user of summaries that Orvo makes by itself. */
export type AutoSummaryNotice = OfSummary &
  (
    | {
        kind:
          | /** Once on this device: recordings could be summarised by themselves. */ 'offer'
          /** The note has a summary, which doesn't know what was recorded since. */
          | 'resummarize'
          | 'speakersSummarized';
      }
    /** Some slides hold only pictures of text, in a language that can't be read; the summary goes on without them. */
    | { kind: 'slideLanguageUnavailable'; language: string }
    /** The user has to sign in first, or has used up the allowance. */
    | { kind: 'blocked'; reason: 'login' | 'quota' }
    | { kind: 'failed'; error: string }
  );

export type SpeakerSummariesResult =
  | { success: true; summaries: SpeakerSummaries }
  | { success: false; error: 'no_diarized_transcript' | 'generation_failed' | 'quota_exceeded' };
