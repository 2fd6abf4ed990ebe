import * as v from 'valibot';
import { accountData, operation } from './operation.ts';

export interface ModelInfo {
  id: string;
  name: string;
  /** "llm", "stt", "stt-encoder", "stt-decoder", … */
  type: string;
  version: string;
  /** Bytes. */
  size?: number;
}

const modelId = v.string();

export const modelsOperations = {
  /** The speech and language models that exist for this machine. */
  getAll: operation([]).answers<ModelInfo[]>(),
  isInstalled: operation([modelId]).answers<boolean>(),
};

export interface ModelsEvents {
  downloadCompleted: { modelId: string; modelName: string; path: string };
}

/** So far this domain only tells things. */
export const recordingOperations = accountData({});

export interface AudioLevelEvent {
  level: number;
  isSpeech: boolean;
}

export interface RecordingEvents {
  audioLevel: AudioLevelEvent;
}
