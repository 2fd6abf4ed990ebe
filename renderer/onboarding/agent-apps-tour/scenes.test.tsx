/*
 * Renders scenes at fixed moments and checks which words are visible by then.
 */
import type { ComponentType } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import '#renderer/foundation/language/language.ts';
import { SceneTime } from './scene-time.ts';
import { FixWordsScene, MeetingScene, SpeakersScene, SubtitlesScene } from './scenes.tsx';

// Vitest hoists this above the imports, so modules that load the bridge get this stub instead.
vi.mock('#bridge/client/window.ts', () => ({
  api: { desktopSync: { onStoreChanged() {} }, storage: { onChanged() {}, onReset() {} } },
  bootstrap: { services: new Set(), platform: 'linux' },
}));

/** What is written at that time, a space for each new element. */
function textAt(Scene: ComponentType, time: number): string {
  const markup = renderToStaticMarkup(
    <SceneTime value={time}>
      <Scene />
    </SceneTime>,
  );
  // Spans with opacity-0 must go first, together with their text: once the tags are stripped,
  // hidden words could no longer be told from visible ones.
  const written = markup.replaceAll(/<span class="opacity-0">[^<]*<\/span>/g, '').replaceAll(/<[^>]+>/g, ' ');
  return written.replaceAll(/ +/g, ' ');
}

// Each row pairs words already shown with words that must be absent at that second, either not yet
// written or, as with 'by chlorine fill' at 6, already replaced.
test.each<[ComponentType, number, there: string, notYet: string]>([
  [MeetingScene, 1.4, 'What did we decide', 'marketing meeting?'],
  [MeetingScene, 7.2, 'You decided three things', 'campaign starts on March 12. 2.'],
  [FixWordsScene, 5, 'because of chlorophyll', 'caught by chlorophyll'],
  [FixWordsScene, 6, 'the word chlorophyll', 'by chlorine fill'],
  [SpeakersScene, 5.1, 'Mina Is the new version ready? Leo', 'Sara I do'],
  [SubtitlesScene, 6, '00:00:01,200', 'and 610 more'],
])('%o after %d s', (Scene, time, there, notYet) => {
  const text = textAt(Scene, time);
  expect(text).toContain(there);
  expect(text).not.toContain(notYet);
});
