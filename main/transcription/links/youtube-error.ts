export type YoutubeErrorCode =
  'invalid_url' | 'rate_limited' | 'extraction_failed' | 'audio_extraction_failed' | 'no_transcript' | 'busy';

export type YoutubeErrorReason = 'bot_check' | 'http_429' | 'http_403' | 'certificate' | 'stalled' | 'other';

/** Whatever goes wrong with a video. The window finds its text by the code, which is the message. */
export class YoutubeTranscriptError extends Error {
  override readonly name = 'YoutubeTranscriptError';
  readonly code: YoutubeErrorCode;
  readonly reason: YoutubeErrorReason | undefined;

  constructor(code: YoutubeErrorCode, reason?: YoutubeErrorReason) {
    super(code);
    this.code = code;
    this.reason = reason;
  }
}

export function isYoutubeTranscriptError(error: unknown): error is YoutubeTranscriptError {
  return error instanceof YoutubeTranscriptError;
}

/** The site takes the user for a program; it sets its apostrophe as it likes. */
export function isBotCheck(output: string): boolean {
  return /confirm you.{0,3}re not a bot/i.test(output);
}

/** Makes of what yt-dlp has complained of what the user can be told. */
export function classifyYtDlpFailure(output: string, fallbackCode: YoutubeErrorCode): YoutubeTranscriptError {
  if (isBotCheck(output)) return new YoutubeTranscriptError('rate_limited', 'bot_check');
  if (/HTTP Error 429|Too Many Requests/.test(output)) {
    return new YoutubeTranscriptError('rate_limited', 'http_429');
  }
  if (output.includes('HTTP Error 403')) return new YoutubeTranscriptError(fallbackCode, 'http_403');
  if (output.includes('CERTIFICATE_VERIFY_FAILED')) {
    return new YoutubeTranscriptError(fallbackCode, 'certificate');
  }
  return new YoutubeTranscriptError(fallbackCode, 'other');
}
