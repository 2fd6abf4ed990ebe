import { existsSync, statSync } from 'node:fs';
import path from 'node:path';
import sherpa, { type OfflineRecognizer, type RecognizerConfig } from 'sherpa-onnx-node';
import { spareThreads } from '#platform/machine/spare-threads.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';

/** What the model was taught; any other code would end the process. */
const LANGUAGES = new Set(
  (
    'en zh de es ru ko fr ja pt tr pl ca nl ar sv it id hi fi vi he uk el ms cs ro da hu ta no th ur hr bg lt la mi ' +
    'ml cy sk te fa lv bn sr az sl kn et mk br eu is hy ne mn bs kk sq sw gl mr pa si km sn yo so af oc ka be tg sd ' +
    'gu am yi lo uz fo ht ps tk nn mt sa lb my bo tl mg as tt haw ln ha ba jw su'
  ).split(' '),
);

/**
 * A second thread costs half as much again and is little quicker: only while somebody waits is that worth it. Larger
 * models need what they can get.
 */
const SMALL_MODEL_THREADS = 1;
const MOST_URGENT_THREADS = 4;
const LARGE_MODEL_THREADS = 4;
const LARGE_MODEL_BYTES = 300_000_000;

/** From a word or two the model takes one language for another; they are in the one that was spoken before. */
const SURE_SECONDS = 2.5;

/**
 * Sometimes the model stops after a word or two, and hears the rest when the same sound begins a moment later. Slower
 * speech than this, in letters a second, is seldom anything else.
 */
const SLOWEST_SPEECH = 7;
/** Of languages that write a word in few letters. */
const SLOWEST_IN_FEW_LETTERS = 2;
const FEW_LETTERS = new Set(['ko', 'ja', 'zh', 'yue']);
const MOMENT = 0.05 * SAMPLE_RATE;

/** The encoder and the words lie beside the decoder, under names of the same kind. */
export function filesBeside(decoder: string): { encoder: string; decoder: string; tokens: string } {
  const folder = path.dirname(decoder);
  const name = path.basename(decoder);
  const encoder = path.join(folder, name.replace('decoder', 'encoder'));
  const tokens = path.join(folder, `${name.slice(0, name.indexOf('decoder'))}tokens.txt`);
  for (const file of [encoder, decoder, tokens]) {
    if (!existsSync(file)) throw new Error(`A part of the speech model is missing: ${path.basename(file)}`);
  }
  return { encoder, decoder, tokens };
}

/** Writes down what is said in one stretch of speech after the other. */
export class WhisperRecognizer {
  readonly #recognizer: OfflineRecognizer;
  #config: RecognizerConfig;
  /** "": each stretch tells it. */
  #language: string;
  /** The language that the model found, "" before the first sure stretch. */
  #spoken = '';
  /** What the latest sure stretch sounded like. */
  #lastHeard = '';
  /** Languages that two sure stretches in a row were heard in: one is enough to come back to them. */
  readonly #accepted = new Set<string>();
  #lastWork: Promise<unknown> = Promise.resolve();

  private constructor(recognizer: OfflineRecognizer, config: RecognizerConfig) {
    this.#recognizer = recognizer;
    this.#config = config;
    this.#language = config.modelConfig.whisper.language;
  }

  static async open(decoderPath: string, language = '', isUrgent = false): Promise<WhisperRecognizer> {
    const { encoder, decoder, tokens } = filesBeside(decoderPath);
    const isLarge = statSync(encoder).size > LARGE_MODEL_BYTES;
    const threads = isUrgent ? Math.min(MOST_URGENT_THREADS, spareThreads()) : SMALL_MODEL_THREADS;
    const config: RecognizerConfig = {
      featConfig: { sampleRate: SAMPLE_RATE, featureDim: 80 },
      modelConfig: {
        whisper: { encoder, decoder, language: known(language), task: 'transcribe', tailPaddings: -1 },
        tokens,
        numThreads: isLarge ? LARGE_MODEL_THREADS : threads,
        provider: 'cpu',
      },
    };
    return new WhisperRecognizer(await sherpa.OfflineRecognizer.createAsync(config), config);
  }

  /** "" lets the model find the language. */
  setLanguage(language: string): void {
    this.#language = known(language);
    this.#spoken = '';
    this.forgetAccepted();
  }

  /** Another recording begins: what was spoken in the last one needn't come back. */
  forgetAccepted(): void {
    this.#lastHeard = '';
    this.#accepted.clear();
  }

  /** For measuring how long one answer takes. */
  async tryOut(samples: Float32Array): Promise<void> {
    await this.#decode(samples, this.#language);
  }

  /** At most 30 s of speech; other sound makes it invent words. */
  write(samples: Float32Array): Promise<string> {
    // What was cancelled still runs to its end, and the model may not be touched meanwhile.
    const work = this.#lastWork.then(() => this.#write(samples));
    this.#lastWork = work.catch(() => {});
    return work;
  }

  async #write(samples: Float32Array): Promise<string> {
    // The library breaks down over nothing at all.
    if (samples.length === 0) return '';
    const { text, language } = await this.#hear(samples);
    const said = withoutInventions(text);
    if (!said || !isCutShort(said, language, samples.length / SAMPLE_RATE)) return said;
    const again = withoutInventions((await this.#decode(samples.subarray(MOMENT), language)).text);
    return again.length > said.length ? again : said;
  }

  async #hear(samples: Float32Array): Promise<{ text: string; language: string }> {
    const isSure = samples.length >= SURE_SECONDS * SAMPLE_RATE;
    const language = this.#language || (isSure ? '' : this.#spoken);
    const { text, lang = '' } = await this.#decode(samples, language);
    if (language || !isSure || !lang || this.#isSpoken(lang)) return { text, language: language || lang };
    return { text: (await this.#decode(samples, this.#spoken)).text, language: this.#spoken };
  }

  async #decode(samples: Float32Array, language: string): Promise<{ text: string; lang?: string }> {
    this.#use(language);
    const stream = this.#recognizer.createStream();
    stream.acceptWaveform({ samples, sampleRate: SAMPLE_RATE });
    return this.#recognizer.decodeAsync(stream);
  }

  /** Noise makes one sentence sound like Thai; two in a row are no accident. */
  #isSpoken(language: string): boolean {
    if (language === this.#lastHeard) this.#accepted.add(language);
    this.#lastHeard = language;
    const isSo = !this.#spoken || language === this.#spoken || this.#accepted.has(language);
    if (isSo) this.#spoken = language;
    return isSo;
  }

  #use(language: string): void {
    const { modelConfig } = this.#config;
    if (modelConfig.whisper.language === language) return;
    const whisper = { ...modelConfig.whisper, language };
    this.#config = { ...this.#config, modelConfig: { ...modelConfig, whisper } };
    this.#recognizer.setConfig(this.#config);
  }
}

function known(language: string): string {
  return LANGUAGES.has(language) ? language : '';
}

function isCutShort(text: string, language: string, seconds: number): boolean {
  const letters = text.replace(/[^\p{L}\p{N}]/gu, '').length;
  return letters / seconds < (FEW_LETTERS.has(language) ? SLOWEST_IN_FEW_LETTERS : SLOWEST_SPEECH);
}

/** Takes out "[MUSIC]" and "(water running)", and says once what the model said again and again. */
export function withoutInventions(text: string): string {
  return text
    .replace(/\[[^\]]*\]|(?<=^|\s)\([^)]*\p{L}{3}[^)]*\)|♪+/gu, ' ')
    .replace(/(?<=^|\s)((?:\S+\s+){0,5}?\S+?)(?:[\s,.!?;:-]+\1){3,}(?=$|[\s\p{P}])/giu, '$1')
    .replace(/(\D{1,20}?)\1{5,}/gsu, '$1')
    .replace(/\s+/g, ' ')
    .trim();
}
