/**
 * Loaded into the speech helper before its own code: what was said is written down at once, as a numbered sentence.
 * Everything else is the real thing, so a recording can run many times as fast as speech is recognised.
 */
if (process.argv[1]?.includes('workers/speech')) {
  const { default: sherpa } = await import('sherpa-onnx-node');
  let pieces = 0;
  sherpa.OfflineRecognizer.prototype.decodeAsync = async () => ({
    text: `Sentence ${++pieces} of ${process.pid} tells what the lecturer said of leaves, water and light just then.`,
    lang: 'en',
  });
}

export {};
