import type { TextLookup } from '../texts/text-lookup.ts';
import { formatRelativeTime } from '../transcript/text.ts';

/** The parts of a note's recording that have no transcript, and what is being done about them. */
export interface TranscriptGaps {
  gaps: readonly { startMs: number; endMs: number }[];
  /** From 0 to 1 while the gaps are being filled. */
  progress: number | null;
  wait: 'network' | 'quota' | 'auth' | 'manual' | null;
}

const WAIT_TEXT_KEYS = {
  pending: 'transcriptGapPending',
  network: 'transcriptGapWaitNetwork',
  quota: 'transcriptGapWaitQuota',
  auth: 'transcriptGapWaitAuth',
  manual: 'transcriptGapWaitManual',
} as const;

function transcriptGapRanges(gaps: TranscriptGaps['gaps']): string {
  return gaps
    .map(({ startMs, endMs }) => `${formatRelativeTime(startMs)} – ${formatRelativeTime(endMs)}`)
    .join(', ');
}

/** The title and line of the notice above a transcript with gaps; nothing without gaps. */
export function transcriptGapNotice(
  { gaps, progress, wait }: TranscriptGaps,
  t: TextLookup,
): { title: string; line: string } | undefined {
  if (gaps.length === 0) return undefined;
  const ranges = transcriptGapRanges(gaps);
  if (progress !== null) {
    return { title: t('transcriptGapFilling'), line: `${ranges} · ${Math.round(progress * 100)}%` };
  }
  return {
    title: t('transcriptGapTitle', { count: gaps.length }),
    line: `${ranges} · ${t(WAIT_TEXT_KEYS[wait ?? 'pending'])}`,
  };
}
