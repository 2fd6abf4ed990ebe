import type { TextLookup } from '../texts/text-lookup.ts';

/** A length of audio, such as 2m 5s. Minutes never turn into hours; `t` reads the `transcript` texts. */
export function formatAudioDuration(lengthSeconds: number, t: TextLookup): string {
  const total = Math.max(0, Math.round(lengthSeconds));
  const minutes = Math.floor(total / 60);
  const seconds = total % 60;
  if (minutes === 0) return t('audioDurationSeconds', { seconds });
  if (seconds === 0) return t('audioDurationMinutes', { minutes });
  return t('audioDurationMinutesSeconds', { minutes, seconds });
}
