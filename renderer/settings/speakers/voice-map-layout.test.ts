/*
 * Checks the layout in map units with four made-up voices: dots keep clear of the border, and
 * groups come out in order and centred.
 */
import { expect, test } from 'vitest';
import type { VoiceMapPoint } from '#bridge/contract/speaker-profiles.ts';
import { groupVoices, MAP_HEIGHT, MAP_WIDTH, placeVoices } from './voice-map-layout.ts';

/**
 * The speakerId is built from the coordinates, so voices at different spots get different ids.
 */
const heard = (profileId: string | null, x: number, y: number, duration = 60): VoiceMapPoint => ({
  ...{ noteId: 'note', speakerId: `${x} ${y}`, noteTitle: '', x, y, duration, cohesion: 1, profileId },
  ...{ source: null, suggestedProfileId: null, suggestionSimilarity: null },
});

test('every voice is whole on the map, and people stand in the order in which they were first heard', () => {
  const hours = 4 * 3600;
  const voices = placeVoices([
    heard(null, 0, 0, hours),
    heard('kim', 1, 1, hours),
    heard('ann', 0, 1, 5),
    heard('kim', 0, 0),
  ]);
  for (const { left, top, radius } of voices) {
    // Four hours give a radius of 4 + 2·log2(481), about 21.8; 1.3 times that is about 28.4, still
    // under the 30 units between a corner dot and the border.
    expect(Math.min(left, top, MAP_WIDTH - left, MAP_HEIGHT - top)).toBeGreaterThan(radius * 1.3);
  }
  const groups = groupVoices(voices);
  // The voice of nobody is heard first but has to come last.
  expect(groups.map(({ profileId, count }) => [profileId, count])).toEqual([
    ['kim', 2],
    ['ann', 1],
    [null, 1],
  ]);
  // Kim's dots lie in opposite corners, (670, 460) and (30, 30), so their mean is the centre,
  // (350, 245).
  expect(groups[0]).toMatchObject({ left: MAP_WIDTH / 2, top: MAP_HEIGHT / 2 });
});
