import { UMAP } from 'umap-js';

export interface PlanePoint {
  x: number;
  y: number;
}

/** With fewer the places on the map would say nothing. */
export const MIN_VOICEMAP_POINTS = 5;

const MAX_NEIGHBORS = 15;
const MIN_DISTANCE = 0.1;
const SEED = 2654435769;

/** Voices that sound alike lie close to each other. The same voices always lie in the same places. */
export function projectEmbeddings(embeddings: readonly Float32Array[]): PlanePoint[] {
  if (embeddings.length < MIN_VOICEMAP_POINTS) return embeddings.map(() => ({ x: 0.5, y: 0.5 }));
  const umap = new UMAP({
    nComponents: 2,
    nNeighbors: Math.min(MAX_NEIGHBORS, embeddings.length - 1),
    minDist: MIN_DISTANCE,
    random: mulberry32(SEED),
  });
  return normalizeToUnitSquare(umap.fit(embeddings.map((embedding) => [...embedding])));
}

export function normalizeToUnitSquare(places: readonly (readonly number[])[]): PlanePoint[] {
  const onAxis = (axis: number) => {
    const values = places.map((place) => place[axis] as number);
    const smallest = values.reduce((least, value) => Math.min(least, value), Number.POSITIVE_INFINITY);
    const largest = values.reduce((most, value) => Math.max(most, value), Number.NEGATIVE_INFINITY);
    return values.map((value) => (value - smallest) / (largest - smallest || 1));
  };
  const ys = onAxis(1);
  return onAxis(0).map((x, index) => ({ x, y: ys[index] as number }));
}

function mulberry32(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}
