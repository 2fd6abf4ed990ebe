import type { TextLookup } from './text-lookup.ts';

/** Told after files were added to an import: how many were left out, and why; none when all went in. */
export function audioImportNotice(
  { unsupported, overLimit, max }: { unsupported: number; overLimit: number; max: number },
  t: TextLookup,
): string | undefined {
  const notices: string[] = [];
  if (unsupported > 0) notices.push(t('audioFilesSkippedUnsupported', { count: unsupported }));
  if (overLimit > 0) notices.push(t('audioFilesOverLimit', { count: overLimit, max }));
  return notices.length > 0 ? notices.join(' ') : undefined;
}
