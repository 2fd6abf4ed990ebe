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

/** What windows hear while a summary is written. */
export interface SummaryStreamEvents {
  summaryStatus: OfSummary & { status: string; componentType: 'summary' };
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
