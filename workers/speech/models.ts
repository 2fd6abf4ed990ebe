/*
 * Turns a pipeline's configuration into the loaded models that a session works with. The model
 * files that the chosen mode needs are gathered and checked first, and only then is anything
 * opened, so a bad file rejects the load before native code sees it. Speech is written down by a
 * cloud service or by a local decoder, not both, and callers reach either through `writer`. Voice
 * models are added on top when speakers are to be told apart.
 */
import { createHash } from 'node:crypto';
import { createReadStream, readFileSync } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { DAMAGED_MODEL } from '#platform/speech/messages.ts';
import type { NativePipelineConfig } from '#platform/speech/speech.ts';
import { CloudRecognizer } from './cloud-recognizer.ts';
import { commonWords, KeywordCorrector } from './keywords.ts';
import { SpeakerChanges } from './speaker-changes.ts';
import { VoicePrinter } from './voice-prints.ts';
import { filesBeside, WhisperRecognizer } from './whisper.ts';

/** Writes down a stretch of speech; "" where it was none. */
export interface Writer {
  write(samples: Float32Array, signal: AbortSignal): Promise<string>;
}

/** What a pipeline has loaded. */
export interface Models {
  readonly vadPath: string;
  /** Absent where only speakers are told apart. */
  readonly writer?: Writer;
  /**
   * Set only with a local decoder; `writer` may be this one itself or a wrapper around it.
   */
  readonly whisper?: WhisperRecognizer;
  readonly cloud?: CloudRecognizer;
  /**
   * Comes together with `changes`, which compares voices through this same printer. A session
   * sorts speakers only if it is here.
   */
  readonly printer?: VoicePrinter;
  readonly changes?: SpeakerChanges;
  readonly keepsSilence: boolean;
  /** Soft speech is made louder. */
  readonly controlsGain: boolean;
}

export async function loadModels(
  config: NativePipelineConfig,
  onWaiting: (since: number | null) => void,
): Promise<Models> {
  const { segModelPath, embModelPath, vadModelPath, backend, language, prompt } = config;
  const tellsApart = !config.transcriptionOnly && embModelPath !== undefined;
  const files = [vadModelPath, ...(tellsApart ? [segModelPath, embModelPath] : [])];
  // The backend's type decides: one that ends in "-api" needs no decoder on disk.
  const isCloud = backend.type.endsWith('-api');
  const decoder = isCloud || config.diarizationOnly ? undefined : config.whisperModelPath;
  if (decoder) files.push(...Object.values(filesBeside(decoder)));
  // One after another, so the first bad file in the list is the one reported.
  for (const file of files) await checkFile(file, config.digests?.[file]);

  const whisper = decoder ? await WhisperRecognizer.open(decoder, language, config.isUrgent) : undefined;
  const cloud =
    isCloud && !config.diarizationOnly
      ? new CloudRecognizer({ backend, language: language || undefined, prompt, onWaiting })
      : undefined;
  // A cloud recogniser gets the prompt itself, while Whisper's text is corrected afterwards, and
  // only if there is a prompt.
  return {
    vadPath: vadModelPath,
    keepsSilence: !config.silenceDisposalEnabled,
    controlsGain: config.agcEnabled,
    whisper,
    cloud,
    writer: cloud ?? (whisper && prompt && decoder ? withKeywords(whisper, prompt, decoder) : whisper),
    ...(tellsApart && loadVoiceModels(segModelPath, embModelPath)),
  };
}

function loadVoiceModels(segModelPath: string, embModelPath: string): Pick<Models, 'printer' | 'changes'> {
  const printer = new VoicePrinter(embModelPath);
  return { printer, changes: new SpeakerChanges(segModelPath, embModelPath, printer) };
}

/** A damaged model ends the process or writes nonsense, and a missing one finds no speech, all without a word. */
async function checkFile(file: string, digest: string | undefined): Promise<void> {
  const hash = createHash('sha256');
  // Reads the file to its end even without a digest, so a missing or unreadable one still fails
  // here. It goes through in chunks of 1 MiB and is never held whole in memory.
  await pipeline(createReadStream(file, { highWaterMark: 1 << 20 }), hash);
  if (digest && hash.digest('hex') !== digest) throw new Error(DAMAGED_MODEL + file);
}

function withKeywords(whisper: WhisperRecognizer, prompt: string, decoder: string): Writer {
  // Each line begins with a token in base64, then a space: "SGk= 5" gives "Hi". An empty line
  // gives "".
  const tokens = readFileSync(filesBeside(decoder).tokens, 'utf8')
    .split('\n')
    .map((line) => Buffer.from(line.split(' ', 1)[0] ?? '', 'base64').toString());
  const corrector = new KeywordCorrector(prompt, commonWords(tokens));
  return { write: async (samples) => corrector.correct(await whisper.write(samples)) };
}
