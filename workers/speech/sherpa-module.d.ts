/** The part of the speech library that Orvo uses; it comes without types. */
declare module 'sherpa-onnx-node' {
  interface VadConfig {
    sileroVad: {
      model: string;
      /**
       * Likelihood of speech, from 0 to 1, above which a window counts as speech.
       */
      threshold: number;
      /**
       * In seconds, like the shortest speech below.
       */
      minSilenceDuration: number;
      minSpeechDuration: number;
      /** Any other size than 512 ends the process. */
      windowSize: 512;
    };
    sampleRate: 16000;
    numThreads: number;
  }

  // Takes sound window by window and queues each stretch of speech once it has ended. Callers
  // drain the queue with `isEmpty`, `front` and `pop`.
  class Vad {
    constructor(config: VadConfig, bufferSeconds: number);
    acceptWaveform(window: Float32Array): void;
    isEmpty(): boolean;
    /**
     * True while speech is going on, before its stretch is in the queue.
     */
    isDetected(): boolean;
    /** `start` counts samples since the last reset. */
    front(external?: boolean): { start: number; samples: Float32Array };
    pop(): void;
    /**
     * Ends speech that is still going on, so that it can be taken from the queue.
     */
    flush(): void;
    /**
     * Places count from 0 again, so the caller has to remember where in its stream that is.
     */
    reset(): void;
  }

  interface RecognizerConfig {
    featConfig: { sampleRate: 16000; featureDim: 80 };
    modelConfig: {
      whisper: { encoder: string; decoder: string; language: string; task: 'transcribe'; tailPaddings: -1 };
      tokens: string;
      numThreads: number;
      provider: 'cpu';
    };
  }

  interface OfflineStream {
    acceptWaveform(sound: { samples: Float32Array; sampleRate: number }): void;
  }

  class OfflineRecognizer {
    static createAsync(config: RecognizerConfig): Promise<OfflineRecognizer>;
    createStream(): OfflineStream;
    setConfig(config: RecognizerConfig): void;
    decodeAsync(stream: OfflineStream): Promise<{ text: string; lang?: string }>;
  }

  interface VoiceStream {
    acceptWaveform(sound: { samples: Float32Array; sampleRate: number }): void;
    /**
     * No more sound will come; called before `isReady` and `compute`.
     */
    inputFinished(): void;
  }

  class SpeakerEmbeddingExtractor {
    constructor(config: { model: string; numThreads: number });
    createStream(): VoiceStream;
    /**
     * False when the stream holds too little sound for a print.
     */
    isReady(stream: VoiceStream): boolean;
    compute(stream: VoiceStream, external?: boolean): Float32Array;
  }

  class OfflineSpeakerDiarization {
    constructor(config: {
      segmentation: { pyannote: { model: string; windowShiftRatio: number }; numThreads: number };
      embedding: { model: string; numThreads: number };
      /**
       * With `numClusters` at -1 the number of speakers is left open, and `threshold` decides
       * which voices are grouped.
       */
      clustering: { numClusters: number; threshold: number };
      minDurationOn: number;
      minDurationOff: number;
    });
    /**
     * `start` and `end` are seconds within these samples: 1.5 is sample 24000 at 16 kHz. `speaker`
     * numbers hold for one call only and can't be compared with those of another.
     */
    process(samples: Float32Array): { start: number; end: number; speaker: number }[];
  }

  const sherpa: {
    Vad: typeof Vad;
    OfflineRecognizer: typeof OfflineRecognizer;
    SpeakerEmbeddingExtractor: typeof SpeakerEmbeddingExtractor;
    OfflineSpeakerDiarization: typeof OfflineSpeakerDiarization;
  };
  // The classes exist at run time only on this default export; the names below are types, so `new
  // Vad` needs `sherpa.Vad`.
  export default sherpa;
  export type {
    OfflineRecognizer,
    OfflineSpeakerDiarization,
    RecognizerConfig,
    SpeakerEmbeddingExtractor,
    Vad,
  };
}
