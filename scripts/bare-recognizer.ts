/**
 * Writes the lecture, or the given file, down with the speech library alone, to tell what Orvo adds to it. With "" as
 * second argument the model finds the language, stretch by stretch.
 */
import path from 'node:path';
import sherpa from 'sherpa-onnx-node';
import { readLecture, readSound } from '../tests/lecture.ts';

/**
 * Resolved from this script's own folder, so the working directory doesn't matter.
 */
const model = (name: string) => path.resolve(import.meta.dirname, '../resources/models', name);
/**
 * The default applies only when the argument is absent; an explicit "" is passed on.
 */
const [, , file, language = 'en'] = process.argv;
const vad = new sherpa.Vad(
  {
    sileroVad: {
      model: model('voice-activity.onnx'),
      threshold: 0.5,
      minSilenceDuration: 0.3,
      minSpeechDuration: 0.25,
      windowSize: 512,
    },
    sampleRate: 16000,
    numThreads: 1,
  },
  60,
);
/**
 * Loaded before the clock starts, so loading the model isn't counted.
 */
const recognizer = await sherpa.OfflineRecognizer.createAsync({
  featConfig: { sampleRate: 16000, featureDim: 80 },
  modelConfig: {
    whisper: {
      encoder: model('whisper-encoder.onnx'),
      decoder: model('whisper-decoder.onnx'),
      language,
      task: 'transcribe',
      tailPaddings: -1,
    },
    tokens: model('whisper-tokens.txt'),
    numThreads: 1,
    provider: 'cpu',
  },
});
const started = performance.now();
const samples = file ? readSound(file) : readLecture().samples;
const before = process.cpuUsage();
const texts: string[] = [];
const write = async () => {
  // Empties the queue in order; each stretch is popped only after its text is stored.
  for (; !vad.isEmpty(); vad.pop()) {
    const stream = recognizer.createStream();
    stream.acceptWaveform({ samples: vad.front(false).samples, sampleRate: 16000 });
    texts.push((await recognizer.decodeAsync(stream)).text);
  }
};
// Only full windows are fed: 1300 samples give windows at 0 and 512, and the last 276 are left
// out.
for (let place = 0; place + 512 <= samples.length; place += 512) {
  vad.acceptWaveform(samples.slice(place, place + 512));
  await write();
}
// Closes a stretch still open when the sound ends, so the write after it can pick it up.
vad.flush();
await write();
/**
 * Given the earlier reading, this returns the difference in microseconds, hence the division by
 * 1e6 below.
 */
const { user, system } = process.cpuUsage(before);
const seconds = (performance.now() - started) / 1000;
process.stdout.write(JSON.stringify({ text: texts.join(' '), cpuSeconds: (user + system) / 1e6, seconds }));
