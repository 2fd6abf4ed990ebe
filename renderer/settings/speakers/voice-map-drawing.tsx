/*
 * Draws the placed voices as an SVG and shows a card for the one under the pointer. Positions and
 * radii come ready from the layout, in the units of the `viewBox`, so the picture scales with its
 * container. Painting order matters: suggestion lines lie lowest, the dots above them, and an
 * enlarged copy of the hovered dot on top. The highlighted group comes from the parent, while the
 * hovered voice is state of the drawing itself.
 */
import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getProfileColor } from '#renderer/transcript/speakers/speaker-color.ts';
import { formatTimestamp } from '#shared/transcript/text.ts';
import { MAP_HEIGHT, MAP_WIDTH, type PlacedVoice, type VoiceGroup } from './voice-map-layout.ts';

const FADED = 0.1;

/** Whose voice it is decides the colour; nobody's is the grey of the text around. */
const tintOf = (profileId: string | null) =>
  profileId === null ? undefined : { color: getProfileColor(profileId).color };

export function VoiceMapDrawing({
  voices,
  groups,
  highlighted,
  nameOf,
}: {
  voices: readonly PlacedVoice[];
  groups: readonly VoiceGroup[];
  /** A profile, or null for the voices of nobody. */
  highlighted: string | null | undefined;
  nameOf: (profileId: string | null) => string;
}) {
  const { t } = useTranslation('common');
  // Kept apart from `Dots`: a change here renders the drawing again, but the props of `Dots` stay
  // the same, as a state setter never changes, and so its memo holds.
  const [hovered, setHovered] = useState<PlacedVoice | null>(null);
  // The enlarged copy ignores the pointer. Otherwise it would lie between the pointer and the real
  // dot, which would be left at once and make the copy flicker. Lines fade only for a highlighted
  // profile; with null, the voices of nobody, they stay visible.
  return (
    <div className="relative">
      <svg
        viewBox={`0 0 ${MAP_WIDTH} ${MAP_HEIGHT}`}
        role="img"
        aria-label={t('speakerProfileVoiceMapTitle')}
        className="block w-full rounded-lg border bg-background text-muted-foreground"
      >
        <SuggestionLines voices={voices} groups={groups} isFaded={typeof highlighted === 'string'} />
        <Dots voices={voices} highlighted={highlighted} onHover={setHovered} />
        {hovered && (
          <g className="pointer-events-none">
            <Dot voice={hovered} scale={1.3} />
          </g>
        )}
      </svg>
      {hovered && <HoverCard voice={hovered} nameOf={nameOf} />}
    </div>
  );
}

/** From a voice to the middle of those that it may belong to. */
function SuggestionLines({
  voices,
  groups,
  isFaded,
}: {
  voices: readonly PlacedVoice[];
  groups: readonly VoiceGroup[];
  isFaded: boolean;
}) {
  return voices.map(({ noteId, speakerId, left, top, suggestedProfileId }) => {
    // The check for null is needed: a voice without a suggestion has null there, which would
    // otherwise match the group of the unassigned voices. No line is drawn either when the
    // suggested profile has no group on the map.
    const group = groups.find(({ profileId }) => profileId !== null && profileId === suggestedProfileId);
    if (!group) return null;
    return (
      <line
        key={`${noteId} ${speakerId}`}
        x1={left}
        y1={top}
        x2={group.left}
        y2={group.top}
        stroke="currentColor"
        strokeWidth={2}
        strokeDasharray="6 4"
        opacity={isFaded ? FADED : 0.5}
        style={tintOf(group.profileId)}
      />
    );
  });
}

/** Years of notes have thousands, which needn't be drawn again for the one that is pointed at. */
const Dots = memo(function Dots({
  voices,
  highlighted,
  onHover,
}: {
  voices: readonly PlacedVoice[];
  highlighted: string | null | undefined;
  onHover: (voice: PlacedVoice | null) => void;
}) {
  // The key joins note and speaker, as one note can hold several voices. With undefined all dots
  // are opaque; otherwise those whose profile equals the highlight stay, and null matches the
  // unassigned ones in the same comparison.
  return voices.map((voice) => (
    <g
      key={`${voice.noteId} ${voice.speakerId}`}
      opacity={highlighted === undefined || highlighted === voice.profileId ? 1 : FADED}
      onPointerEnter={() => onHover(voice)}
      onPointerLeave={() => onHover(null)}
    >
      <Dot voice={voice} />
    </g>
  ));
});

function Dot({ voice, scale = 1 }: { voice: PlacedVoice; scale?: number }) {
  const { left, top, radius, profileId, source } = voice;
  const place = { cx: left, cy: top, r: radius * scale, style: tintOf(profileId) };
  // Nobody's voice is a ring. `pointerEvents="all"` makes its inside react to the pointer, not
  // just the outline.
  if (profileId === null) {
    return (
      <circle
        {...place}
        fill="transparent"
        stroke="currentColor"
        strokeWidth={2.5}
        strokeOpacity={0.7}
        pointerEvents="all"
      />
    );
  }
  // Voices with the source `auto` are paler and have no outline. The others get one 2.5 wide, half
  // of it outside the circle, so with a radius of 10 they reach 11.25.
  if (source === 'auto') return <circle {...place} fill="currentColor" fillOpacity={0.6} />;
  return <circle {...place} fill="currentColor" stroke="currentColor" strokeWidth={2.5} />;
}

function HoverCard({ voice, nameOf }: { voice: PlacedVoice; nameOf: (profileId: string | null) => string }) {
  const { t } = useTranslation('common');
  const { left, top, radius, noteTitle, profileId, duration, suggestedProfileId, suggestionSimilarity } =
    voice;
  // Serves both as the position in the map and as the share of its own width by which the card is
  // moved back. At 0 the card starts at the left border, at 50 it is centred on the dot, and at
  // 100 it ends at the right border.
  const x = (left / MAP_WIDTH) * 100;
  // In the top quarter there may be no room above, so the card hangs below the dot there.
  const isHigh = top < MAP_HEIGHT / 4;
  // The 1.3 has to match the scale of the enlarged dot; 6 more units are the gap. With a radius of
  // 10 that makes 19: a dot at 300 that is not high has its card end at 281.
  const edge = top + (isHigh ? 1 : -1) * (radius * 1.3 + 6);
  // Without anything to compare with it is -1.
  const isCompared = suggestionSimilarity !== null && suggestionSimilarity >= 0;
  // The length is in seconds and is turned into milliseconds for `formatTimestamp`. The line with
  // the suggestion needs both a suggested profile and a real comparison.
  return (
    <div
      className="pointer-events-none absolute w-max max-w-64 rounded-md bg-popover px-2.5 py-1.5 text-popover-foreground text-xs shadow-overlay"
      style={{
        left: `${x}%`,
        top: `${(edge / MAP_HEIGHT) * 100}%`,
        // Never beyond the borders of the map.
        transform: `translate(-${x}%, ${isHigh ? 0 : -100}%)`,
      }}
    >
      <p className="truncate font-medium">{noteTitle || t('untitled')}</p>
      <p className="text-muted-foreground">
        {nameOf(profileId)} · {formatTimestamp(duration * 1000)}
      </p>
      {suggestedProfileId !== null && isCompared && (
        <p className="text-muted-foreground">
          → {nameOf(suggestedProfileId)} ·{' '}
          {t('speakerProfileVoiceMapSimilarity', { value: suggestionSimilarity.toFixed(2) })}
        </p>
      )}
    </div>
  );
}
