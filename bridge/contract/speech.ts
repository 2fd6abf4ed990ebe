export interface ModelInfo {
  id: string;
  name: string;
  /** "llm", "stt", "stt-encoder", "stt-decoder", … */
  type: string;
  version: string;
  /** Bytes. */
  size?: number;
}

export interface ModelsOperations {
  /** The speech and language models that exist for this machine. */
  getAll(): ModelInfo[];
  isInstalled(modelId: string): boolean;
}

export interface ModelsEvents {
  downloadCompleted: { modelId: string; modelName: string; path: string };
}

export interface AudioLevelEvent {
  level: number;
  isSpeech: boolean;
}

export interface RecordingEvents {
  audioLevel: AudioLevelEvent;
}
