import { SAMPLE_RATE } from '#shared/audio-chunk.ts';

/** What recorders hand over at once. Each chunk wakes the core; the level meter has no use for more of them. */
export const CHUNK_DURATION_MS = 64;
/** What recordings go on with: as much as voice activity is judged by, so that no later step cuts or joins chunks. */
export const CHUNK_SIZE = 512;

/** A device that gives nothing in this time won't; one that sleeps or has no cable wakes within half a second. */
export const STARTUP_AUDIO_TIMEOUT_MS = 1500;
export const MAX_START_ATTEMPTS = 3;
/** Until the list of devices knows that one has just gone. */
export const START_RETRY_DELAY_MS = 200;

export const RECONNECT_POLL_MS = 1000;
export const SILENCE_FILL_INTERVAL_MS = 100;

export const STALL_CHECK_INTERVAL_MS = 500;
/** A device that is no longer listed and says nothing is gone. */
export const STALL_AFTER_MS = 1500;
/** One that is still listed may recover by itself, but not after this long. */
export const DEAD_STREAM_AFTER_MS = 10_000;
/** A timer that is this late was held up by the machine's sleep, which is no part of a recording. */
export const SUSPEND_GAP_MS = 5000;

/** How far back a lost device may have been silent when its loss is noticed. */
export const MAX_BACKFILL_MS = DEAD_STREAM_AFTER_MS + STALL_CHECK_INTERVAL_MS;
/**
 * The longest silence that one chunk of the microphone may carry. Whoever keeps its sound in a buffer must have room
 * for it, or the recording becomes shorter than the time that it took.
 */
export const MAX_SILENCE_BURST_SAMPLES = ((MAX_BACKFILL_MS + SUSPEND_GAP_MS) * SAMPLE_RATE) / 1000;

/** About -60 dBFS: quieter than any room that a working microphone hears. */
export const SILENCE_PEAK_THRESHOLD = 0.001;
export const SILENCE_WARNING_AFTER_MS = 15_000;
export const SILENCE_CHECK_INTERVAL_MS = 5000;

/**
 * As much as the microphone's: while a microphone hangs, what the computer plays waits for the silence that will
 * stand in its place.
 */
export const SYSTEM_BUFFER_SIZE = MAX_SILENCE_BURST_SAMPLES;
export const SYSTEM_AUDIO_START_TIMEOUT_MS = 1500;
export const MAX_SYSTEM_AUDIO_START_ATTEMPTS = 3;
/** How late the computer's sound may be beside the microphone's: a little more than one of its chunks makes it. */
export const MAX_SYSTEM_LAG_SAMPLES = 0.1 * SAMPLE_RATE;
