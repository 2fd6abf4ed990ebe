/** Where a note's summary is on screen, it asks there whether to summarize by itself from now on. */
const places = new Map<string, () => void>();

/** Answers what takes the place away again. */
export function registerAutoSummaryOfferAnchor(noteId: string, ask: () => void): () => void {
  places.set(noteId, ask);
  return () => {
    if (places.get(noteId) === ask) places.delete(noteId);
  };
}

/** False: the note's summary isn't on screen. */
export function askAutoSummaryOfferOnScreen(noteId: string): boolean {
  const ask = places.get(noteId);
  ask?.();
  return ask !== undefined;
}
