/*
 * Writes the attempts as plain text, one numbered line each, below the user agent.
 */
import type { GpuAttempt } from '#bridge/contract/transcription.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

/** What a user sends to the makers of Orvo. */
export function gpuErrorReport(attempts: readonly GpuAttempt[], userAgent: string, t: TextLookup): string {
  // Numbering starts at 1 and is separate from the device's own index. An empty error text counts
  // as missing and becomes "Unknown error".
  return [
    t('gpuErrorReportTitle'),
    `User-Agent: ${userAgent}`,
    '',
    'Attempts:',
    ...attempts.map(
      ({ deviceIndex, deviceName, deviceType, success, error }, index) =>
        `${index + 1}. index=${deviceIndex}, name=${deviceName}, type=${deviceType}, success=${success}, error=${error || 'Unknown error'}`,
    ),
    '',
    'Please submit this report as an issue with reproduction steps.',
  ].join('\n');
}
