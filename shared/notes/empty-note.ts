/*
 * Decides whether a component, or a whole note, holds nothing written, with a check that fits the
 * component's type.
 */
import { isRichTextComponentType, isRichTextContentEmpty } from '../rich-text/stored.ts';
import { isTranscriptContentEmpty } from '../transcript/text.ts';

export interface ComponentContent {
  component_type: string;
  content_text?: string | null;
}

/** Whether deleting the component would lose nothing. In doubt, as when it can't be read, it isn't empty. */
export function isNoteComponentEmptyForCleanup(component: ComponentContent): boolean {
  try {
    return isEmpty(component);
  } catch (error) {
    console.warn(`[Notes] A ${component.component_type} can't be read and counts as written:`, error);
    return false;
  }
}

function isEmpty({ component_type, content_text }: ComponentContent): boolean {
  if (component_type === 'transcript') return isTranscriptContentEmpty(content_text);
  if (isRichTextComponentType(component_type)) return isRichTextContentEmpty(content_text);
  if (component_type === 'slide_summary' || component_type === 'slide_comment') return !content_text?.trim();
  // A type not named above counts as written even when its content is null, so one such component
  // keeps the whole note from being empty.
  return false;
}

export function isNoteEmptyForCleanup(components: readonly ComponentContent[]): boolean {
  // A note without components counts as empty, since every is true for an empty list.
  return components.every(isNoteComponentEmptyForCleanup);
}
