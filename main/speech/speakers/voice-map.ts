/*
 * Turns the stored voiceprints of one model into points on a plane, each with its link or open
 * suggestion. The projection runs on another thread while the galleries are read, and both results
 * are then joined row by row. With too few voices the answer has no points but still names the
 * model.
 */
import type { VoiceMap } from '#bridge/contract/speaker-profiles.ts';
import { askThread } from '#main/foundation/process/ask-thread.ts';
import { getGalleries, getVoiceprintsForMap } from './speaker-store.ts';
import { scoreAgainstGallery } from './voice-matching.ts';
import { MIN_VOICEMAP_POINTS, type PlanePoint } from './voice-projection.ts';

/** Every voice that the latest voice model heard, as a point on a plane. */
export async function getVoiceMap(): Promise<VoiceMap> {
  const all = await getVoiceprintsForMap();
  // Rows come oldest first, so the last one tells the latest model; without rows it is null.
  const modelId = all.at(-1)?.modelId ?? null;
  const rows = all.filter((row) => row.modelId === modelId);
  if (modelId === null || rows.length < MIN_VOICEMAP_POINTS) return { points: [], modelId };
  const [places, galleries] = await Promise.all([
    projectAside(rows.map(({ embedding }) => embedding)),
    getGalleries(modelId),
  ]);
  const galleryOf = new Map(galleries.map((gallery) => [gallery.profileId, gallery]));
  // Places are matched to rows by index, so the projection has to keep the order of the
  // embeddings.
  const points = rows.map((row, index) => {
    const { noteId, speakerId, noteTitle, duration, cohesion, profileId, source } = row;
    const suggestedProfileId = row.suggestionDismissed ? null : row.suggestedProfileId;
    const suggested = suggestedProfileId === null ? null : galleryOf.get(suggestedProfileId);
    return {
      ...{ noteId, speakerId, noteTitle, duration, cohesion, profileId, source, suggestedProfileId },
      ...(places[index] as PlanePoint),
      suggestionSimilarity: suggested ? scoreAgainstGallery(row.embedding, suggested) : null,
    };
  });
  return { points, modelId };
}

/** A thousand voices take two seconds, in which a recording could lose sound. */
function projectAside(embeddings: Float32Array[]): Promise<PlanePoint[]> {
  return askThread(new URL('./voice-projection-worker.ts', import.meta.url), embeddings);
}
