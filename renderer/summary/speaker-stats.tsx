/*
 * Shows how the talking time of a note is shared between its speakers, as a bar with a legend, and
 * below it short points for each of them. The shares are computed from the transcript's sections,
 * whereas the points come with the transcript data and are made on request. Generating them hands
 * nothing back to the component: a success announces that the transcript changed, and the points
 * are taken from its data.
 */
import { RefreshCw, Sparkles } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { notifyTranscriptChanged } from '#renderer/foundation/reads/change-notices.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { getSpeakerTint } from '#renderer/transcript/speakers/speaker-color.ts';
import { useTranscriptData } from '#renderer/transcript/use-transcript-data.ts';
import { parseSpeakerIndex, resolveSpeakerName } from '#shared/transcript/speakers.ts';
import { computeSpeakerStats } from './speaker-shares.ts';

const FAILURE_TOAST_MS = 4000;

/** How much each speaker talked, and what about. */
export function SpeakerStats({ noteId }: { noteId: string }) {
  const { t } = useTranslation('transcript');
  const { sections, speakerNames, speakerColors, speakerSummaries } = useTranscriptData(noteId);
  const stats = useMemo(() => computeSpeakerStats(sections), [sections]);
  const { isGenerating, generate } = useSpeakerSummaries(noteId);
  // Without a known speaker or any spoken time there is nothing to share, so the whole section
  // stays away, the generate button included. The return has to come after the hooks, which must
  // run on each render.
  if (stats.length === 0) return null;

  // Names, tints and points are put together once, in the order of the shares, so that bar, legend
  // and points list the speakers alike. A speaker without a name gets a number counted from one:
  // index 0 becomes speaker 1. One without points gets an empty list and is left out of the lower
  // part.
  const speakers = stats.map(({ speakerId, percentage }) => ({
    speakerId,
    percentage,
    name:
      resolveSpeakerName(speakerId, speakerNames) ??
      t('speaker', { number: parseSpeakerIndex(speakerId) + 1 }),
    color: getSpeakerTint(speakerId, speakerColors).color,
    points: speakerSummaries?.[speakerId] ?? [],
  }));
  const hasSummaries = speakers.some(({ points }) => points.length > 0);
  // With points at hand the button says regenerate, even while it runs; without them it goes from
  // generate to generating. The circling arrow also stands in during a first run, as the icon
  // spins then.
  const Icon = hasSummaries || isGenerating ? RefreshCw : Sparkles;
  const action = hasSummaries ? 'regenerateSpeakerSummaries' : 'generateSpeakerSummaries';
  // The bar is hidden from assistive technology, since the legend gives the same shares as text.
  // Each share is rounded on its own, so the numbers may not add up to 100: three equal speakers
  // show 33% each.
  return (
    <section aria-label={t('speakerShare')} className="mb-5 grid grid-cols-1 gap-2.5 rounded-lg border p-3">
      <div aria-hidden className="flex h-1.5 gap-0.5 overflow-hidden rounded-full">
        {speakers.map(({ speakerId, percentage, color }) => (
          <span key={speakerId} style={{ width: `${percentage}%`, backgroundColor: color }} />
        ))}
      </div>
      <div className="flex flex-wrap items-center justify-between gap-x-3 gap-y-2">
        <ul className="flex flex-wrap gap-x-4 gap-y-1 text-xs">
          {speakers.map(({ speakerId, name, percentage, color }) => (
            <li key={speakerId} className="flex min-w-0 items-center gap-1.5">
              <span aria-hidden className="size-2 shrink-0 rounded-full" style={{ backgroundColor: color }} />
              <span className="max-w-40 truncate" title={name}>
                {name}
              </span>
              <span className="text-muted-foreground tabular-nums">{Math.round(percentage)}%</span>
            </li>
          ))}
        </ul>
        <Button
          variant="ghost"
          size="sm"
          className="-my-1 h-7 text-muted-foreground text-xs"
          disabled={isGenerating}
          onClick={generate}
        >
          <Icon className={cn(isGenerating && 'animate-spin')} aria-hidden />
          {t(isGenerating && !hasSummaries ? 'speakerSummariesGenerating' : action)}
        </Button>
      </div>
      {hasSummaries && (
        <div className="grid select-text gap-3 border-t pt-3 text-sm">
          {speakers
            .filter(({ points }) => points.length > 0)
            .map(({ speakerId, name, color, points }) => (
              <div key={speakerId}>
                <p className="font-semibold text-[13px]" style={{ color }}>
                  {name}
                </p>
                <ul className="list-disc pl-5">
                  {points.map((point) => (
                    <li key={point}>{point}</li>
                  ))}
                </ul>
              </div>
            ))}
        </div>
      )}
    </section>
  );
}

function useSpeakerSummaries(noteId: string) {
  const { t } = useTranslation('transcript');
  const { speakerSummaries } = useAccountDataApi();
  const [isGenerating, setIsGenerating] = useState(false);
  const generate = async () => {
    setIsGenerating(true);
    try {
      const answer = await speakerSummaries.generate(noteId);
      // A refusal can come as an answer without `success`. It is thrown here to meet the same log
      // and toast as a rejected call. For 'quota_exceeded' neither branch does anything, and
      // `finally` still frees the button.
      if (answer.success) notifyTranscriptChanged(noteId);
      // A spent allowance has a dialog of its own.
      else if (answer.error !== 'quota_exceeded') throw new Error(answer.error);
    } catch (error) {
      console.error('[SpeakerStats] Summaries by speaker failed:', error);
      showErrorToast(t('speakerSummariesFailed'), { duration: FAILURE_TOAST_MS });
    } finally {
      setIsGenerating(false);
    }
  };
  return { isGenerating, generate };
}
