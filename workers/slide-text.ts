/**
 * Reads the text of pictures for the core, one at a time. A process of its own: whatever a picture does to the recogniser
 * ends with it.
 */
import type { FromSlideTextHelper, SlidePicture } from '#main/note-ai/slide-text/helper-messages.ts';
import { textRecognition } from '#platform/text-recognition/tesseract.ts';

const tell = (message: FromSlideTextHelper) => process.send?.(message);

process.on('message', async ({ image, languages }: SlidePicture) => {
  try {
    const lines = await textRecognition.recognizeText(image, languages);
    tell({ type: 'text', text: lines.join('\n') });
  } catch (error) {
    tell({ type: 'failed', message: error instanceof Error ? error.message : String(error) });
  }
});
process.on('disconnect', () => process.exit());
tell({ type: 'ready' });
