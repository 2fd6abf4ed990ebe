import type { TextLookup } from '../texts/text-lookup.ts';

/** What the home screen takes as a single recording. */
export const HOME_AUDIO_EXTENSIONS = ['mp3', 'wav', 'm4a', 'aac', 'ogg', 'webm', 'flac'] as const;

/** What can be written down: everything that people record with or have recorded with, films included. */
export const SUPPORTED_AUDIO_IMPORT_EXTENSIONS = [
  ...['mp3', 'm4a', 'wav', 'aac', 'flac', 'ogg', 'oga', 'opus', 'wma', 'aiff', 'aif', 'amr'],
  // Older phones, Macs and dictation machines.
  ...['3ga', 'caf', 'dss'],
  ...['mp4', 'm4v', 'mov', 'webm', 'mkv', 'avi', '3gp', 'mpg', 'mpeg', 'wmv', 'mts', 'm2ts'],
] as const;

/** A term of lectures; they are written down one after the other. */
export const MAX_AUDIO_IMPORT_FILES = 30;

export function isSupportedAudioImportFileName(fileName: string): boolean {
  return hasExtension(fileName, SUPPORTED_AUDIO_IMPORT_EXTENSIONS);
}

function hasExtension(fileName: string, extensions: readonly string[]): boolean {
  const name = fileName.toLowerCase();
  return extensions.some((extension) => name.endsWith(`.${extension}`));
}

function unsupportedAudioText(extensions: readonly string[], t: TextLookup): string {
  return t('unsupportedAudioFormat', { formats: extensions.join(', ') });
}

export interface AudioImportLimits {
  extensions: readonly string[];
  maxFiles: number;
}

/** The files of an import after more were offered, and what the user is told about those left out. */
export function addAudioFiles<File extends { name: string }>(
  chosen: readonly File[],
  offered: readonly File[],
  { extensions, maxFiles }: AudioImportLimits,
  t: TextLookup,
): { files: readonly File[]; error?: string; notice?: string } {
  const supported = offered.filter(({ name }) => hasExtension(name, extensions));
  if (offered.length > 0 && supported.length === 0) {
    return { files: chosen, error: unsupportedAudioText(extensions, t) };
  }

  const added = supported.slice(0, Math.max(0, maxFiles - chosen.length));
  const skipped = offered.length - supported.length;
  const overLimit = supported.length - added.length;
  const notices: string[] = [];
  if (skipped > 0) notices.push(t('audioFilesSkippedUnsupported', { count: skipped }));
  if (overLimit > 0) notices.push(t('audioFilesOverLimit', { count: overLimit, max: maxFiles }));
  const files = [...chosen, ...added];
  return notices.length > 0 ? { files, notice: notices.join(' ') } : { files };
}
