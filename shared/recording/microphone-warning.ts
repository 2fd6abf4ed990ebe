import type { TextLookup } from '../texts/text-lookup.ts';

const MICROPHONE_WARNINGS = [
  'mic-fallback',
  'mic-rerouted',
  'mic-reconnected',
  'mic-silent',
  'system-audio-lost',
] as const;

/** The toast for a warning about what is being recorded; none for a lost microphone, which has a banner. */
export function microphoneWarningToast(
  code: string,
  t: TextLookup,
): { message: string; isError: boolean; durationMs: number } | undefined {
  const warning = MICROPHONE_WARNINGS.find((known) => known === code);
  if (!warning) return undefined;
  const isError = warning === 'mic-silent';
  return { message: t(`micWarning.${warning}`), isError, durationMs: isError ? 6000 : 4000 };
}
