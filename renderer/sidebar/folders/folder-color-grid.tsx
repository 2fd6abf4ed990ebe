/*
 * Lets the user choose a folder's hue from presets, a slider or a number field, and reports it
 * through `onSelect`. The parent owns the hue and hands it back as `currentHue`; `custom` and
 * `text` are drafts for the slider and the field. Dragging changes the drafts alone and reports on
 * release, while typing reports at each number. An effect brings the drafts in line with a hue
 * from outside.
 */
import { Plus } from 'lucide-react';
import { type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import {
  clampCustomHue,
  DEFAULT_FOLDER_HUES,
  getFolderColorStyle,
  MAX_CUSTOM_HUE,
  MIN_CUSTOM_HUE,
  normalizeFolderHue,
} from '#renderer/notes/folder-color.ts';

const SWATCH =
  'grid size-5 place-items-center rounded-full outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-offset-2 focus-visible:ring-offset-popover';

/**
 * The keys that move a range input, matched by their beginning: ArrowLeft and PageUp pass, Tab
 * doesn't.
 */
const MOVES_SLIDER = /^(Arrow|Page|Home|End)/;

/** The menu around the picker shall neither move its focus nor close. */
const keep = (event: SyntheticEvent) => event.stopPropagation();

/**
 * The slider can't show "no colour", so null puts it at its lowest hue.
 */
const customValueOf = (hue: number | null) => (hue === null ? MIN_CUSTOM_HUE : normalizeFolderHue(hue));

/** Picks a folder's colour: one of the presets, any other hue, or none. */
export function FolderColorGrid({
  currentHue,
  onSelect,
}: {
  currentHue: number | null;
  onSelect: (hue: number | null) => void;
}) {
  const { t } = useTranslation('sidebar');
  // Read once: the custom row starts open for a hue outside the presets, and later only its button
  // opens or closes it.
  const [showsCustom, setShowsCustom] = useState(
    () => currentHue !== null && !DEFAULT_FOLDER_HUES.includes(currentHue),
  );
  const [custom, setCustom] = useState(() => customValueOf(currentHue));
  // A string of its own, so that the field can be empty while `custom` keeps the last hue.
  const [text, setText] = useState(() => String(customValueOf(currentHue)));

  const field = useRef<HTMLInputElement>(null);

  // Moves both drafts without reporting, which spares the parent a call for each step of a drag.
  const show = (hue: number) => {
    setCustom(hue);
    setText(String(hue));
  };
  useEffect(() => {
    // The hues of the digits typed so far come back while the next ones are typed.
    if (currentHue === null || document.activeElement === field.current) return;
    // Reached only with a hue: removing the colour leaves the drafts where they were.
    setCustom(normalizeFolderHue(currentHue));
    setText(String(normalizeFolderHue(currentHue)));
  }, [currentHue]);

  // The one way from a custom value to the parent. The clamped hue is shown as well as reported,
  // so the field never keeps a number that differs from the one chosen.
  const take = (value: number) => {
    const hue = clampCustomHue(value);
    show(hue);
    onSelect(hue);
  };
  // Typing 120 takes 1, 12 and 120 in turn, each through the clamp. Empty is handled first because
  // `Number('')` is 0, and clearing the field would pick a hue.
  const type = (typed: string) => {
    if (typed === '') return setText('');
    const value = Number(typed);
    if (Number.isFinite(value)) take(value);
  };
  // Shared by the slider and the field, so that both have the same limits and label.
  const range = { min: MIN_CUSTOM_HUE, max: MAX_CUSTOM_HUE, step: 1, 'aria-label': t('customColor') };

  // Escape is let through, so the menu around can still act on it.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it keeps what happens inside from the menu around it
    <div className="grid gap-2 px-2 py-1.5" onKeyDown={(event) => event.key !== 'Escape' && keep(event)}>
      <div className="flex gap-1.5">
        {DEFAULT_FOLDER_HUES.map((hue) => (
          <button
            key={hue}
            type="button"
            aria-label={`hue ${hue}`}
            aria-pressed={hue === currentHue}
            style={getFolderColorStyle(hue)}
            className={cn(
              SWATCH,
              'folder-tint-bg aria-pressed:ring-2 aria-pressed:ring-foreground/60 aria-pressed:ring-offset-2 aria-pressed:ring-offset-popover',
            )}
            onClick={() => onSelect(hue)}
          />
        ))}
        <button
          type="button"
          aria-label={t('customColor')}
          aria-pressed={showsCustom}
          className={cn(SWATCH, 'border border-muted-foreground/60 border-dashed text-muted-foreground')}
          onClick={() => setShowsCustom(!showsCustom)}
        >
          <Plus className="size-3" aria-hidden />
        </button>
      </div>
      {showsCustom && (
        <div className="flex items-center gap-2" onPointerDown={keep} onPointerMove={keep} onPointerUp={keep}>
          <span className="folder-tint-bg size-4 shrink-0 rounded-full" style={getFolderColorStyle(custom)} />
          <input
            type="range"
            {...range}
            value={custom}
            className="h-4 min-w-0 flex-1 accent-primary"
            onChange={(event) => show(clampCustomHue(event.target.valueAsNumber))}
            onPointerUp={(event) => take(event.currentTarget.valueAsNumber)}
            // Not for the Tab that led here.
            onKeyUp={(event) => MOVES_SLIDER.test(event.key) && take(event.currentTarget.valueAsNumber)}
          />
          <input
            ref={field}
            type="number"
            {...range}
            value={text}
            className="h-6 w-12 rounded-sm border bg-transparent px-1 text-xs tabular-nums outline-none focus-visible:border-ring"
            onChange={(event) => type(event.target.value)}
            onBlur={() => text === '' && setText(String(custom))}
            onKeyDown={(event) => {
              if (event.key !== 'Enter') return;
              // An empty field reports nothing; the blur that follows fills it again from
              // `custom`.
              if (text !== '') take(Number(text));
              event.currentTarget.blur();
            }}
          />
        </div>
      )}
      {currentHue !== null && (
        <button
          type="button"
          className="justify-self-start rounded-sm text-muted-foreground text-xs outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
          onClick={() => onSelect(null)}
        >
          {t('removeColor')}
        </button>
      )}
    </div>
  );
}
