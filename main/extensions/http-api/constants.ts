import { SAMPLE_RATE } from '#shared/audio-chunk.ts';

export const DEFAULT_PORT = 45623;
/** How many ports in a row are tried. */
export const MAX_PORT_RETRIES = 20;
/** Then connections that are still open are cut. */
export const STOP_TIMEOUT_MS = 3000;

export const MAX_ACCOUNT_ID_LENGTH = 256;
/** The transcript of a whole day has some ten megabytes. Reading more than this at once would hold up a recording. */
export const MAX_BODY_BYTES = 32e6;

const LONGEST_SOUND_SECONDS = 3600;
const BASE64_GROWTH = 4 / 3;
/** Beside the sound itself. */
const REST_OF_SOUND_REQUEST = 64 * 1024;
/** Longer recordings are named by their path: see `transcription:transcribe-audio-files`. */
export const MAX_SOUND_BODY_BYTES =
  LONGEST_SOUND_SECONDS * SAMPLE_RATE * Float32Array.BYTES_PER_ELEMENT * BASE64_GROWTH +
  REST_OF_SOUND_REQUEST;

export const HEARTBEAT_MS = 30_000;
/** A client that has left so much unread doesn't listen any more. */
export const MAX_UNREAD_EVENT_BYTES = 1024 * 1024;

/** Operations that are switched off everywhere, for when one turns out to do harm. */
export const SWITCHED_OFF_FLAG = 'agent_calls_switched_off';
export const SWITCHED_OFF_REFRESH_MS = 10 * 60_000;
/** Nobody's call waits longer for that list. */
export const SWITCHED_OFF_PATIENCE_MS = 1000;

/** An agent may call hundreds of times in a minute; analytics needs to know only that it does. */
export const AGENT_CALL_EVENT_MS = 10 * 60_000;
