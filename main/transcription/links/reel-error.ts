export type InstagramErrorCode =
  'invalid_url' | 'not_accessible' | 'rate_limited' | 'audio_extraction_failed' | 'busy';

/** Whatever goes wrong with a reel. The window finds its text by the code, which is the message. */
export class InstagramReelError extends Error {
  override readonly name = 'InstagramReelError';
  readonly code: InstagramErrorCode;

  constructor(code: InstagramErrorCode) {
    super(code);
    this.code = code;
  }
}

export function isInstagramReelError(error: unknown): error is InstagramReelError {
  return error instanceof InstagramReelError;
}
