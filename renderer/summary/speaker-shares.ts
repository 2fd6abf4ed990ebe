import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { getTranscriptEntrySpeaker } from '#shared/transcript/speakers.ts';

export interface SpeakerStat {
  speakerId: string;
  durationMs: number;
  /** Of all that was said by known speakers, from 0 to 100. */
  percentage: number;
}

/** How long each speaker talked, the one who talked most first. */
export function computeSpeakerStats(entries: readonly TranscriptEntry[]): SpeakerStat[] {
  const durations = new Map<string, number>();
  for (const entry of entries) {
    const speaker = getTranscriptEntrySpeaker(entry);
    if (speaker === undefined) continue;
    const spoken = (entry.segments ?? []).reduce((sum, { start, end }) => sum + Math.max(0, end - start), 0);
    durations.set(speaker, (durations.get(speaker) ?? 0) + spoken);
  }
  const total = [...durations.values()].reduce((sum, duration) => sum + duration, 0);
  if (total <= 0) return [];
  return [...durations]
    .map(([speakerId, durationMs]) => ({ speakerId, durationMs, percentage: (durationMs / total) * 100 }))
    .sort((a, b) => b.durationMs - a.durationMs);
}
