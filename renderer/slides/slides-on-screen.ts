import { createContext, useContext } from 'react';
import type { LoadedSlides } from '#renderer/pdf-viewer/loaded-slides.ts';
import type { SlideComments } from './use-slide-comments.ts';

interface SlidesOnScreen {
  slides: LoadedSlides | null;
  currentPage: number;
  slideComments: SlideComments;
  requestPage: (page: number) => void;
}

/** Only what shows the page is drawn again when another one comes: the panels around it aren't. */
export const OnScreen = createContext<SlidesOnScreen | undefined>(undefined);

export function useSlidesOnScreen(): SlidesOnScreen {
  const onScreen = useContext(OnScreen);
  if (!onScreen) throw new Error('There are no slides on this page');
  return onScreen;
}
