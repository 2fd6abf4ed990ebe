/*
 * Turns unknown input into a typed import request, or into a sentence that says what is wrong with
 * it. The checks return their refusals instead of throwing, and the first one that fails ends the
 * parse. Results are built anew from the checked fields, so extra keys in the input go no further.
 * The same types also serve callers that build a request for a single file or need to know how a
 * target treats several files.
 */
import type { TranscribeAudioFilesRequest } from '#bridge/contract/transcription.ts';
import {
  isSupportedAudioImportFileName,
  MAX_AUDIO_IMPORT_FILES,
  SUPPORTED_AUDIO_IMPORT_EXTENSIONS,
} from '#shared/recording/audio-import.ts';

/** Checks what an import is asked for, in words that whoever writes a script against Orvo understands. */

export type AudioImportFile = TranscribeAudioFilesRequest['files'][number];
export type AudioImportTarget = TranscribeAudioFilesRequest['target'];
export type AudioImportMode = 'separate' | 'merge';

export type SingleFileImport = AudioImportFile &
  Pick<TranscribeAudioFilesRequest, 'language' | 'diarizationEnabled'>;

type Parsed = { ok: true; request: TranscribeAudioFilesRequest } | { ok: false; error: string };

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
const asRecord = (value: unknown) =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : null;

export function parseTranscribeAudioFilesRequest(input: unknown): Parsed {
  const request = asRecord(input);
  if (!request) return refusal('Request must be an object.');
  const { files, language, diarizationEnabled } = request;
  // The list is refused as a whole when it is empty or too long; it is never cut down to the
  // limit.
  if (!Array.isArray(files) || files.length === 0 || files.length > MAX_AUDIO_IMPORT_FILES) {
    return refusal(`files must list 1 to ${MAX_AUDIO_IMPORT_FILES} audio files.`);
  }
  const parsed: AudioImportFile[] = [];
  for (const value of files) {
    const file = parseFile(value);
    // A string from `parseFile` is the reason for a refusal, so one bad file refuses the whole
    // request.
    if (typeof file === 'string') return refusal(file);
    parsed.push(file);
  }
  const target = parseTarget(request.target);
  if (!target) {
    return refusal(
      "target must be { kind: 'new-note', mode: 'separate' | 'merge' } or { kind: 'existing-note', noteId }.",
    );
  }
  if (!isText(language)) return refusal('language must be a language code.');
  // Left out, the setting stays out of the request too, so whoever reads it can tell "not given"
  // from false. Null is not "left out": it is refused below.
  if (diarizationEnabled === undefined) return { ok: true, request: { files: parsed, target, language } };
  if (typeof diarizationEnabled !== 'boolean') return refusal('diarizationEnabled must be true or false.');
  return { ok: true, request: { files: parsed, target, language, diarizationEnabled } };
}

const refusal = (error: string) => ({ ok: false, error }) as const;

/** The file, or what is wrong with it. */
export function parseFile(value: unknown): AudioImportFile | string {
  // Anything but an object becomes an empty one, so its fields are undefined and fail the text
  // check instead of throwing.
  const { filePath, fileName } = asRecord(value) ?? {};
  if (!isText(filePath) || !isText(fileName)) return 'Each file needs a filePath and a fileName.';
  // The path decides, not the name: a `filePath` with a supported extension passes whatever
  // `fileName` says.
  if (isSupportedAudioImportFileName(filePath)) return { filePath, fileName };
  return `Unsupported audio file: ${fileName}. Supported: ${SUPPORTED_AUDIO_IMPORT_EXTENSIONS.join(', ')}.`;
}

export function parseTarget(value: unknown): AudioImportTarget | undefined {
  const { kind, mode, noteId } = asRecord(value) ?? {};
  if (kind === 'new-note' && (mode === 'separate' || mode === 'merge')) return { kind, mode };
  if (kind === 'existing-note' && isText(noteId)) return { kind, noteId };
  return undefined;
}

export function singleFileImportRequest(
  { filePath, fileName, language, diarizationEnabled }: SingleFileImport,
  target: AudioImportTarget = { kind: 'new-note', mode: 'separate' },
): TranscribeAudioFilesRequest {
  return {
    files: [{ filePath, fileName }],
    target,
    language,
    ...(diarizationEnabled !== undefined && { diarizationEnabled }),
  };
}

/** Files for a note that is there already go into it one after the other, as when they are merged. */
export function audioImportMode(target: AudioImportTarget): AudioImportMode {
  return target.kind === 'new-note' ? target.mode : 'merge';
}
