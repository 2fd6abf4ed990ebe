import type { VoiceMapPoint } from '#bridge/contract/speaker-profiles.ts';

/** In the units of the drawing, which is scaled to its place. */
export const MAP_WIDTH = 700;
export const MAP_HEIGHT = 490;
/** Room for the largest dots at the border. */
const PAD = 30;

export interface PlacedVoice extends VoiceMapPoint {
  left: number;
  top: number;
  radius: number;
}

export interface VoiceGroup {
  /** Null for the voices of nobody. */
  profileId: string | null;
  count: number;
  /** The middle of its dots. */
  left: number;
  top: number;
}

export function placeVoices(points: readonly VoiceMapPoint[]): PlacedVoice[] {
  return points.map((point) => ({
    ...point,
    left: PAD + point.x * (MAP_WIDTH - 2 * PAD),
    top: PAD + point.y * (MAP_HEIGHT - 2 * PAD),
    // An hour beside half a minute: both can be seen.
    radius: 4 + 2 * Math.log2(1 + point.duration / 30),
  }));
}

/** In the order in which they were first heard, and nobody's last. */
export function groupVoices(voices: readonly PlacedVoice[]): VoiceGroup[] {
  const middle = (values: number[]) => values.reduce((sum, value) => sum + value, 0) / values.length;
  const groups = [...Map.groupBy(voices, ({ profileId }) => profileId)].map(([profileId, own]) => ({
    profileId,
    count: own.length,
    left: middle(own.map(({ left }) => left)),
    top: middle(own.map(({ top }) => top)),
  }));
  const isNobodys = ({ profileId }: VoiceGroup) => profileId === null;
  return [...groups.filter((group) => !isNobodys(group)), ...groups.filter(isNobodys)];
}
