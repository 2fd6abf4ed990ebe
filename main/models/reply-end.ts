/** The last part of what a model streams. */
export interface ReplyEnd {
  finishReason?: string;
  /** In the model's own word. */
  rawFinishReason?: string | undefined;
}

/**
 * Whether the model itself has ended its reply. One that breaks off is ended by the client library like any other: "other"
 * without the model's own word stands for no word at all.
 */
export function tellsItsEnd({ finishReason, rawFinishReason }: ReplyEnd): boolean {
  return finishReason !== 'error' && (finishReason !== 'other' || rawFinishReason !== undefined);
}
