import { isRichTextComponentType, isRichTextContentEmpty } from '../rich-text/stored.ts';
import { isTranscriptContentEmpty } from '../transcript/text.ts';

export interface ComponentContent {
  component_type: string;
  content_text?: string | null;
}

/** Whether deleting the component would lose nothing. In doubt it isn't empty. */
export function isNoteComponentEmptyForCleanup({ component_type, content_text }: ComponentContent): boolean {
  if (component_type === 'transcript') return isTranscriptContentEmpty(content_text);
  if (isRichTextComponentType(component_type)) return isRichTextContentEmpty(content_text);
  if (component_type === 'slide_summary' || component_type === 'slide_comment') return !content_text?.trim();
  return false;
}

export function isNoteEmptyForCleanup(components: readonly ComponentContent[]): boolean {
  return components.every(isNoteComponentEmptyForCleanup);
}
