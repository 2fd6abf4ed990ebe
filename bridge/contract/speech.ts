import * as v from 'valibot';
import { named, operation, programDomain } from './operation.ts';

/** An entry of the catalogue of models that can be downloaded. */
export interface ModelInfo {
  id: string;
  name: string;
  /** "llm", "stt", "stt-encoder", "stt-decoder", … */
  type: string;
  /** "linux-x64"; with "!" before it, every platform but that one. */
  platform?: string;
  version: string;
  /** Folder under the models folder; the id where it is absent. */
  downloadPath?: string;
  /** The model is installed when they are there. */
  requiredFiles?: string[];
  /** Of an earlier form of the model, which still serves. */
  legacyFiles?: string[];
  repository?: { type: 'huggingface'; repoId: string; revision?: string };
  url: string;
  /** Bytes. */
  size?: number;
  /** SHA-256 by file, in lowercase hexadecimal digits. */
  digests?: Record<string, string>;
}

export interface ModelCatalogue {
  models: ModelInfo[];
}

export interface ModelDownloadEvent {
  modelId: string;
  modelName: string;
}

export type ModelDownloadErrorCode =
  'SERVER_ERROR' | 'NOT_FOUND' | 'RATE_LIMITED' | 'NETWORK_ERROR' | 'DOWNLOAD_FAILED';

export interface RunningDownload {
  modelId: string;
  /** Percent. */
  progress: number;
}

export interface ModelDownloadFailure {
  error: ModelDownloadErrorCode;
}

const modelId = named('modelId', v.string());
/** An entry as the window got it; the core looks up the rest, so nobody outside steers what it writes or deletes. */
const model = v.object({ id: modelId });

export const models = programDomain<ModelsEvents>().operations({
  /** The speech and language models that exist for this machine. */
  getCatalogue: operation([]).answers<ModelCatalogue>(),
  /** Answers the model's folder. */
  download: operation([model]).answers<string | ModelDownloadFailure>(),
  /** Those that run now, for a window that opens in the middle of one. */
  getDownloads: operation([]).answers<RunningDownload[]>(),
  /** Whether the model itself is here: that a smaller or earlier one serves for it doesn't count. */
  isInstalled: operation([modelId]).answers<boolean>(),
  areRequiredInstalled: operation([]).answers<boolean>(),
  areSpeechInstalled: operation([]).answers<boolean>(),
  getPath: operation([modelId]).answers<string>(),
  openFolder: operation([modelId]).answers<{ success: true }>(),
  /** Models whose earlier form is installed. */
  getPendingMigrations: operation([]).answers<ModelInfo[]>(),
  /** A damaged model for which a smaller one serves; answered to the first window that asks. */
  takeDamagedNotice: operation([]).answers<ModelDownloadEvent | null>({ windowOnly: true }),
  runMigration: operation([model]).answers<undefined | ModelDownloadFailure>(),
});

export interface ModelsEvents {
  downloadStarted: ModelDownloadEvent;
  downloadProgress: ModelDownloadEvent & {
    /** Percent. */
    progress: number;
    /** Bytes, or files where no sizes are known. */
    downloaded: number;
    total: number;
  };
  downloadCompleted: ModelDownloadEvent & { path: string };
  downloadFailed: ModelDownloadEvent & ModelDownloadFailure;
  /** Its damaged files were put aside. */
  damaged: ModelDownloadEvent;
}
