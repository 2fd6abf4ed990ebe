import type { SessionSpeakerProfile } from '#platform/speech/speech.ts';
import { speakerIdFromIndex } from '#shared/transcript/speakers.ts';

/**
 * The print of a shorter stretch is unreliable: it may join a speaker, but never founds one.
 */
const FOUNDING_SECONDS = 1.5;
/** Prints as alike as this are one voice beyond doubt, and kept as one from then on. */
const SAME_PRINT = 0.75;
/**
 * Groups of prints as alike as this are one speaker. Of twenty pairs of voices two come as close as 0.57, and most stay
 * below 0.4; from 0.6 on, noise and echo split one voice into two.
 */
const SAME_VOICE = 0.55;
/**
 * What a room and its noise do to a voice is levelled out only in longer speech: by then a voice lies this close to
 * itself and seldom to another.
 */
const KNOWN_SECONDS = 4;
const SAME_SHORT_VOICE = 0.45;
/** Bounds the work and the memory of long sessions; the two groups most alike are joined beyond it. */
const MOST_GROUPS = 48;

interface Group {
  /** Sum of the prints, each by its seconds of speech. */
  sum: Float32Array;
  center: Float32Array;
  seconds: number;
}

/** Tells who said what, from the voice print of each stretch, and corrects itself as it hears more. */
export class SpeakerSorter {
  #groups: Group[] = [];
  readonly #stretches: { print: Float32Array | null; seconds: number; group: Group | null }[] = [];
  /** Speaker of each stretch. */
  #labels: number[] = [];
  /** Those that were told first. */
  readonly #firstLabels: number[] = [];
  #nextLabel = 0;

  add(print: Float32Array | undefined, seconds: number): void {
    const unit = print ? normalized(print) : null;
    const group = unit && seconds >= FOUNDING_SECONDS ? this.#groupFor(unit, seconds) : null;
    this.#stretches.push({ print: unit, seconds, group });
  }

  #groupFor(print: Float32Array, seconds: number): Group {
    const nearest = mostAlike(print, this.#groups);
    const group = nearest && nearest.likeness >= SAME_PRINT ? nearest.group : null;
    if (group) {
      join(group, print, seconds);
      return group;
    }
    const founded = groupOf(print, seconds);
    this.#groups.push(founded);
    if (this.#groups.length > MOST_GROUPS) this.#joinMostAlike();
    return founded;
  }

  #joinMostAlike(): void {
    const pair = nearestPair(this.#groups);
    if (!pair) return;
    const [kept, gone] = pair.groups;
    join(kept, gone.center, gone.seconds);
    this.#groups = this.#groups.filter((group) => group !== gone);
    for (const stretch of this.#stretches) if (stretch.group === gone) stretch.group = kept;
  }

  /** Another sorter has told these numbers of the stretches that were added by now. */
  goOnFrom(labels: readonly number[]): void {
    this.#labels = [...labels];
    this.#firstLabels.push(...labels);
    this.#nextLabel = Math.max(-1, ...labels) + 1;
  }

  /** The speaker of every stretch so far; numbers stay with their voices. */
  sort(): number[] {
    const voices = this.#voices();
    const voiceOf = new Map(voices.flatMap(({ groups }, voice) => groups.map((group) => [group, voice])));
    let last = 0;
    const sorted = this.#stretches.map(({ print, group }, index) => {
      // Every stretch is compared anew: what a voice sounds like is better known now than when it was heard.
      const nearest = print && mostAlike(print, voices);
      if (nearest) last = voices.indexOf(nearest.group);
      else if (group) last = voiceOf.get(group) ?? last;
      else if (index === 0) last = 0;
      return last;
    });
    this.#labels = this.#numbered(sorted);
    return this.#labels;
  }

  /** Groups that sound alike are one voice. */
  #voices(): (Group & { groups: Group[] })[] {
    let voices = this.#groups.map((group) => ({ ...group, sum: group.sum.slice(), groups: [group] }));
    for (;;) {
      const pair = nearestPair(voices, likenessOverLimit);
      if (!pair || pair.likeness < 0) return voices;
      const [kept, gone] = pair.groups;
      join(kept, gone.center, gone.seconds);
      kept.groups.push(...gone.groups);
      voices = voices.filter((voice) => voice !== gone);
    }
  }

  /**
   * A number goes on with the voice that has most of its speech. Where two turn out to be one voice, the older number
   * stays, and the other comes back should they be told apart again.
   */
  #numbered(sorted: number[]): number[] {
    const numberOf = new Map<number, number>();
    const shares = this.#sharesOf(this.#labels, sorted);
    for (const label of [...shares.keys()].sort((one, other) => one - other)) {
      const voice = mostOf(shares.get(label));
      if (!numberOf.has(voice)) numberOf.set(voice, label);
    }
    const firstLabels = this.#sharesOf(sorted.slice(0, this.#firstLabels.length), this.#firstLabels);
    for (const voice of new Set(sorted)) {
      if (numberOf.has(voice)) continue;
      const before = firstLabels.has(voice) ? mostOf(firstLabels.get(voice)) : this.#nextLabel;
      const isFree = ![...numberOf.values()].includes(before);
      numberOf.set(voice, isFree && before < this.#nextLabel ? before : this.#nextLabel++);
    }
    const labels = sorted.map((voice) => numberOf.get(voice) as number);
    this.#firstLabels.push(...labels.slice(this.#firstLabels.length));
    return labels;
  }

  /** Seconds of speech by `from`, then by `to`, stretch by stretch. */
  #sharesOf(from: readonly number[], to: readonly number[]): Map<number, Map<number, number>> {
    const shares = new Map<number, Map<number, number>>();
    from.forEach((one, index) => {
      const other = to[index] as number;
      const own = shares.get(one) ?? new Map<number, number>();
      own.set(other, (own.get(other) ?? 0) + (this.#stretches[index]?.seconds ?? 0));
      shares.set(one, own);
    });
    return shares;
  }

  /** For the end: speakers without a gap in their numbers, in the order in which they first spoke. */
  finish(): { speakers: number[]; profiles: SessionSpeakerProfile[] } {
    const order = [...new Set(this.sort())];
    const speakers = this.#labels.map((label) => order.indexOf(label));
    const profiles = order.flatMap((_, speaker) => this.#profile(speakers, speaker));
    return { speakers, profiles };
  }

  #profile(speakers: number[], speaker: number): SessionSpeakerProfile[] {
    const own = this.#stretches.filter((_, index) => speakers[index] === speaker);
    const prints = own.flatMap(({ print, seconds }) => (print ? [{ print, seconds }] : []));
    const [first, ...rest] = prints;
    if (!first) return [];
    const voice = groupOf(first.print, first.seconds);
    for (const { print, seconds } of rest) join(voice, print, seconds);
    const likeness = prints.reduce(
      (sum, { print, seconds }) => sum + alike(print, voice.center) * seconds,
      0,
    );
    return [
      {
        speaker: speakerIdFromIndex(speaker),
        embedding: [...voice.center],
        duration: own.reduce((total, { seconds }) => total + seconds, 0),
        cohesion: likeness / voice.seconds,
      },
    ];
  }
}

function mostOf(shares: ReadonlyMap<number, number> = new Map()): number {
  return [...shares].reduce((most, one) => (one[1] > most[1] ? one : most), [0, -1])[0];
}

function groupOf(print: Float32Array, seconds: number): Group {
  return { sum: print.map((value) => value * seconds), center: print, seconds };
}

function join(group: Group, print: Float32Array, seconds: number): void {
  for (let index = 0; index < print.length; index++) {
    group.sum[index] = (group.sum[index] as number) + (print[index] as number) * seconds;
  }
  group.seconds += seconds;
  group.center = normalized(group.sum);
}

function normalized(print: Float32Array): Float32Array {
  const length = Math.hypot(...print) || 1;
  return print.map((value) => value / length);
}

/** Of two voice prints as they come; at most 1. */
export const likenessOf = (one: Float32Array, other: Float32Array) =>
  alike(normalized(one), normalized(other));

/** Cosine of two prints of length 1. */
function alike(one: Float32Array, other: Float32Array): number {
  let sum = 0;
  for (let index = 0; index < one.length; index++) sum += (one[index] as number) * (other[index] as number);
  return sum;
}

function mostAlike<G extends Group>(
  print: Float32Array,
  groups: readonly G[],
): { group: G; likeness: number } | null {
  let nearest: { group: G; likeness: number } | null = null;
  for (const group of groups) {
    const likeness = alike(print, group.center);
    if (!nearest || likeness > nearest.likeness) nearest = { group, likeness };
  }
  return nearest;
}

function likenessOverLimit(one: Group, other: Group): number {
  const isKnown = Math.min(one.seconds, other.seconds) >= KNOWN_SECONDS;
  return alike(one.center, other.center) - (isKnown ? SAME_VOICE : SAME_SHORT_VOICE);
}

function nearestPair<G extends Group>(
  groups: readonly G[],
  likenessOf = (one: Group, other: Group) => alike(one.center, other.center),
): { groups: [G, G]; likeness: number } | null {
  let nearest: { groups: [G, G]; likeness: number } | null = null;
  groups.forEach((one, index) => {
    for (const other of groups.slice(index + 1)) {
      const likeness = likenessOf(one, other);
      if (!nearest || likeness > nearest.likeness) nearest = { groups: [one, other], likeness };
    }
  });
  return nearest;
}
