import type { SpeakerLinkSource } from '#bridge/contract/speaker-profiles.ts';

/** A voice as one recording heard it. */
export interface Voiceprint {
  speakerId: string;
  embedding: Float32Array;
  /** In seconds. */
  duration: number;
  /** How alike the stretches were that it was made of, at most 1. */
  cohesion: number;
}

export interface GalleryExemplar extends Omit<Voiceprint, 'speakerId'> {
  source: SpeakerLinkSource;
}

/** What a profile's voice sounded like so far. */
export interface VoiceprintGallery {
  profileId: string;
  isMe: boolean;
  exemplars: GalleryExemplar[];
}

export interface MatchDecision {
  speakerId: string;
  profileId: string;
  kind: 'auto' | 'suggest';
}

// Measured with the program's own model, seven voices through clean, far, noisy and telephone sound: the same voice
// scores 0.59 to 0.99, mostly above 0.8, and another one 0.57 at most, mostly below 0.3. With less than three seconds
// of speech the two overlap.

/** The closest recordings of a profile count: a voice in a hall says little about the same voice on the phone. */
const TOP_K = 3;
/** More would only slow down matching: the best ones are kept. */
const MAX_EXEMPLARS_PER_PROFILE = 20;
const MIN_SUGGEST_PROBE_SECONDS = 3;
const SUGGEST_THRESHOLD = 0.6;
/** Voices of a family lie closer to each other than others. */
const MATCH_MARGIN = 0.1;
/** Nobody is asked before the user's own name is put there, so it must be beyond doubt. */
const ME_AUTO_THRESHOLD = 0.7;
const MIN_ME_AUTO_PROBE_SECONDS = 10;
/** One wrong click must not name the user in every note from then on. */
const ME_MIN_CONFIRMED_EXEMPLARS = 2;

const MIN_EXEMPLAR_SECONDS = 5;
/** Below it two people were taken for one. */
const MIN_EXEMPLAR_COHESION = 0.5;
/** After a minute a voice is known. */
const ENOUGH_SECONDS = 60;
const AUTO_LINK_WEIGHT = 0.5;

const weightOf = ({ duration, cohesion, source }: GalleryExemplar) =>
  Math.min(duration, ENOUGH_SECONDS) * cohesion * (source === 'confirmed' ? 1 : AUTO_LINK_WEIGHT);

/** Of all voiceprints that are linked to a profile, those that its voice is known by. */
export function chooseExemplars(linked: readonly GalleryExemplar[]): GalleryExemplar[] {
  return linked
    .filter(({ duration, cohesion }) => duration >= MIN_EXEMPLAR_SECONDS && cohesion >= MIN_EXEMPLAR_COHESION)
    .sort((one, other) => weightOf(other) - weightOf(one))
    .slice(0, MAX_EXEMPLARS_PER_PROFILE);
}

/** At most 1; -1 when there is nothing to compare with. */
export function scoreAgainstGallery(
  embedding: Float32Array,
  { exemplars }: Pick<VoiceprintGallery, 'exemplars'>,
): number {
  const nearest = exemplars
    .map((exemplar) => ({
      likeness: cosine(embedding, exemplar.embedding),
      weight: weightOf(exemplar),
    }))
    .sort((one, other) => other.likeness - one.likeness)
    .slice(0, TOP_K);
  const total = nearest.reduce((sum, { weight }) => sum + weight, 0);
  if (total <= 0) return -1;
  return nearest.reduce((sum, { likeness, weight }) => sum + likeness * weight, 0) / total;
}

/** 0 for a print of nothing. */
function cosine(one: Float32Array, other: Float32Array): number {
  let product = 0;
  for (let index = 0; index < one.length; index++) {
    product += (one[index] as number) * (other[index] ?? 0);
  }
  return product / (Math.hypot(...one) * Math.hypot(...other) || 1);
}

/**
 * Says who the voices of a recording may be: each is one profile at most and each profile one voice, the best pairs
 * first. A voice that sounds nearly as much like somebody else is left open.
 */
export function matchRecording(
  probes: readonly Voiceprint[],
  galleries: readonly VoiceprintGallery[],
  shortestSeconds = MIN_SUGGEST_PROBE_SECONDS,
): MatchDecision[] {
  const pairs = probes
    .filter(({ duration }) => duration >= shortestSeconds)
    .flatMap((probe) =>
      galleries.map((gallery) => ({ probe, gallery, score: scoreAgainstGallery(probe.embedding, gallery) })),
    )
    .filter(({ score }) => score >= SUGGEST_THRESHOLD)
    .sort((one, other) => other.score - one.score);

  const usedSpeakers = new Set<string>();
  const usedProfiles = new Set<string>();
  return pairs.flatMap(({ probe, gallery, score }) => {
    const { speakerId, duration } = probe;
    const { profileId, isMe, exemplars } = gallery;
    if (usedSpeakers.has(speakerId) || usedProfiles.has(profileId)) return [];
    const runnerUp = pairs.find(
      (pair) =>
        pair.probe.speakerId === speakerId &&
        pair.gallery.profileId !== profileId &&
        !usedProfiles.has(pair.gallery.profileId),
    );
    if (runnerUp && score - runnerUp.score < MATCH_MARGIN) return [];
    usedSpeakers.add(speakerId);
    usedProfiles.add(profileId);
    const isCertain =
      isMe &&
      score >= ME_AUTO_THRESHOLD &&
      duration >= MIN_ME_AUTO_PROBE_SECONDS &&
      exemplars.filter(({ source }) => source === 'confirmed').length >= ME_MIN_CONFIRMED_EXEMPLARS;
    return [{ speakerId, profileId, kind: isCertain ? 'auto' : 'suggest' }];
  });
}
