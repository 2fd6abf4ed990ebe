/** Where the models of the speech pipeline lie. */
import path from 'node:path';
import { linkFile, type ModelManager } from '#main/models/downloads/model-manager.ts';
import type { ReplaceDamaged } from '#platform/speech/speech.ts';
import type { BasePipelineConfig, PipelineLoadRequest } from './pipeline/pipeline-load.ts';

const WHISPER_MODEL = 'whisper-large-v3-turbo-decoder';
const OPENVINO_ENCODER = 'whisper-large-v3-turbo-encoder-openvino';
const COREML_ENCODER = 'whisper-large-v3-turbo-encoder-coreml';
/** The program's own recogniser, which every processor can follow. */
const QUICK_WHISPER_FILE = 'whisper-decoder.onnx';

/** The names that the pipeline asks for, whatever the format inside; the program brings them itself. */
const VOICE_MODELS = {
  'segmentation.gguf': {
    own: 'speaker-segmentation.onnx',
    sha256: '4e0ac8e24897e197ef129673ff8a3d7befa48ffa639dd9f81c6bfe6947aa3389',
  },
  'embedding.gguf': {
    own: 'speaker-print.onnx',
    sha256: '2b199e5a500f51bcf377b620b3df921706e50e8b4c148d144f7260908adad352',
  },
  'voice-activity.onnx': {
    own: 'voice-activity.onnx',
    sha256: '59892301a48e373121ff29ef512598b4e5ff7ebba1a461e05d490fb3c21b354b',
  },
};

type ModelRequest = Pick<
  PipelineLoadRequest,
  'transcriptionOnly' | 'diarizationOnly' | 'useTranscriptionApi'
> &
  Partial<Pick<PipelineLoadRequest, 'cloudProvider' | 'prompt' | 'isUrgent'>>;

interface WhisperModel {
  path: string;
  digests: Record<string, string>;
}

export class SpeechModels {
  readonly #manager: ModelManager;

  constructor(manager: ModelManager) {
    this.#manager = manager;
  }

  /** The models that find speech and tell speakers apart. */
  async getModelDir(): Promise<string> {
    const folder = path.join(this.#manager.getModelsDirectory(), 'diarization');
    for (const [name, { own }] of Object.entries(VOICE_MODELS)) {
      await linkFile(path.join(this.#manager.getOwnModelsDirectory(), own), path.join(folder, name));
    }
    return folder;
  }

  async getVadModelPath(): Promise<string> {
    return path.join(await this.getModelDir(), 'voice-activity.onnx');
  }

  async #resolveWhisperModel(): Promise<WhisperModel> {
    await this.#manager.initializeModelsDir();
    const folder = await this.#manager.getModelPath(WHISPER_MODEL);
    const model = await this.#manager.getModelInfoById(WHISPER_MODEL);
    if (!model) throw new Error('Decoder model not found in metadata');
    const files = await this.#manager.getActiveModelFiles(model);
    const [decoder] = files;
    if (!decoder) throw new Error('No decoder model files found on disk');
    const digests = Object.entries(model.digests ?? {}).filter(([file]) => files.includes(file));
    return {
      path: path.join(folder, decoder),
      digests: Object.fromEntries(digests.map(([file, digest]) => [path.join(folder, file), digest])),
    };
  }

  async resolveWhisperModelPath(): Promise<string> {
    return (await this.#resolveWhisperModel()).path;
  }

  async #whisperConfig() {
    const whisper = await this.#resolveWhisperModel();
    const isQuick = path.basename(whisper.path) === QUICK_WHISPER_FILE;
    return {
      whisperModelPath: whisper.path,
      quickWhisperModelPath: isQuick
        ? undefined
        : path.join(this.#manager.getOwnModelsDirectory(), QUICK_WHISPER_FILE),
      digests: whisper.digests,
    };
  }

  /** The program's own models serve in place of damaged ones. */
  replaceDamaged: ReplaceDamaged = async (config, file) => {
    if (!(await this.#manager.replaceDamaged(file))) return null;
    await this.getModelDir();
    if (!config.whisperModelPath) return config;
    const whisper = await this.#whisperConfig();
    return { ...config, ...whisper, digests: { ...config.digests, ...whisper.digests } };
  };

  /** "" where Intel's form of the encoder isn't there. */
  async resolveOpenvinoEncoderPath(): Promise<string> {
    await this.#manager.initializeModelsDir();
    const folder = await this.#manager.getModelPath(OPENVINO_ENCODER);
    const model = await this.#manager.getModelInfoById(OPENVINO_ENCODER);
    const files = model ? await this.#manager.getActiveModelFiles(model) : [];
    const encoder = files.find((file) => /\.xml$/i.test(file));
    return encoder ? path.join(folder, encoder) : '';
  }

  resolveWhisperEncoderPath(): Promise<string> {
    return this.#manager.getModelPath(COREML_ENCODER);
  }

  async buildBasePipelineConfig(
    request: ModelRequest,
    language: string | undefined,
  ): Promise<BasePipelineConfig> {
    const { useTranscriptionApi, cloudProvider, transcriptionOnly, diarizationOnly, isUrgent, prompt } =
      request;
    const folder = await this.getModelDir();
    const writesHere = !useTranscriptionApi && !diarizationOnly;
    const whisper = writesHere ? await this.#whisperConfig() : undefined;
    const voices = Object.entries(VOICE_MODELS).map(([name, { sha256 }]) => [
      path.join(folder, name),
      sha256,
    ]);
    return {
      segModelPath: path.join(folder, 'segmentation.gguf'),
      ...whisper,
      vadModelPath: await this.getVadModelPath(),
      digests: { ...Object.fromEntries(voices), ...whisper?.digests },
      ...(language !== undefined && { language }),
      noPrints: true,
      agcEnabled: true,
      // On silence the device's model invents text. The high-accuracy service doesn't, and in a noisy room nearly
      // everything would be taken for silence.
      silenceDisposalEnabled: !(useTranscriptionApi && cloudProvider === 'soniox-async'),
      ...(prompt && { prompt }),
      ...(diarizationOnly && { diarizationOnly }),
      ...(isUrgent && { isUrgent }),
      ...(transcriptionOnly
        ? { transcriptionOnly }
        : {
            embModelPath: path.join(folder, 'embedding.gguf'),
            pldaPath: path.join(folder, 'plda.gguf'),
          }),
    };
  }
}
