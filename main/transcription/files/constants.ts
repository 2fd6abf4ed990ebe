// ── The speech engine, where a cloud writes for it ────────────────────────────────────────────────────────────

/** A laptop that is carried to another room is back by then, and a slow service has answered, which may take a minute. */
export const NETWORK_PATIENCE_MS = 70_000;
export const NETWORK_CHECK_MS = 1_000;

// ── The high-accuracy service ────────────────────────────────────────────────────────────────────────────────

/** A failed piece costs no more than an hour of work, and one of this length is sent within a minute or two. */
export const MAX_PIECE_MS = 60 * 60_000;
/** Long enough to hold a pause between two sentences of any speaker. */
export const CUT_WINDOW_MS = 60_000;
export const CUT_FRAME_MS = 100;
/** Speech sounds no clearer to recognisers above it. */
export const OPUS_BIT_RATE = '32k';
export const UPLOAD_TIMEOUT_MS = 10 * 60_000;
export const STATUS_TIMEOUT_MS = 30_000;
export const POLL_INTERVAL_MS = 1_500;
export const PIECE_BASE_MS = 30 * 60_000;
/** The service takes a tenth of the sound's length; other users' files may come first. */
export const PIECE_AUDIO_FACTOR = 1;
/** A laptop may change its network meanwhile. */
export const MAX_POLL_FAILURES = 60;

// ── The standard service ─────────────────────────────────────────────────────────────────────────────────────

export const LEVEL_FRAME_MS = 30;
/** What a tenth of the frames stays below is the room. */
export const QUIET_PERCENTILE = 0.1;
export const SPEECH_MARGIN_DB = 6;
/** Below the first nobody speaks, whatever the room; above the second everybody does. */
export const MIN_SPEECH_DB = -60;
export const MAX_SPEECH_DB = -35;
/** Speakers pause for so long within a sentence. */
export const BRIDGED_PAUSE_MS = 600;
/** A cough or a click. */
export const MIN_SPEECH_MS = 150;
/** Sentences begin and end softly. */
export const SPEECH_PADDING_MS = 250;
/** Recognisers hear half a minute at a time. */
export const MAX_SPEECH_PIECE_MS = 28_000;
/** Shorter pauses stay in a piece: words are understood by those around them. */
export const JOINED_PAUSE_MS = 1_500;
export const WHISPER_WORKERS = 8;
export const CANCEL_CHECK_MS = 250;
/** One stretch of three, and no more: above it the service is ill, not the sound. */
export const ALLOWED_EMPTY_SHARE = 0.34;
export const REQUEST_ATTEMPTS = 4;
/** Grows with each attempt: a laptop that changes its network is back within ten seconds. */
export const RETRY_DELAY_MS = 2_000;
export const REQUEST_TIMEOUT_MS = 60_000;
