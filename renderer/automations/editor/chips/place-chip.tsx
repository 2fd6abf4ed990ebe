/*
 * Lets the user pick the place for one argument of a tool step from a list that is loaded only
 * when the menu opens. The list lives in this component's state, while the picked place goes into
 * a new step through `withPlace` and up to the parent. Until the list is there, the menu shows a
 * line of status.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from '#renderer/kit/class-names.ts';
import { ChipSelectTrigger, Select, SelectContent, SelectItem } from '#renderer/kit/select.tsx';
import type { ToolStep } from '#shared/automations/program.ts';
import type { PlaceLoader } from '../place-lists.ts';
import { type Place, placeId, withPlace } from '../places.ts';
import { withCurrent } from './choices.ts';

/** A channel or page that a step writes to or reads, picked from those that its service tells of. */
export function PlaceChip({
  step,
  argument,
  load,
  onChange,
}: {
  step: ToolStep;
  argument: string;
  load: PlaceLoader;
  onChange: (step: ToolStep) => void;
}) {
  const { t } = useTranslation('common');
  // Undefined means not asked yet. The two strings are also what makes the status line appear, and
  // an array is a finished answer, even when it is empty.
  const [places, setPlaces] = useState<readonly Place[] | 'loading' | 'failed'>();
  const id = placeId(step.args[argument]);
  // A place without a stored label is shown by its bare id.
  const label = step.argLabels?.[argument] ?? id;
  // While loading or after a failure, `withCurrent` has only the step's own id and label to work
  // with.
  const offered = withCurrent(Array.isArray(places) ? places : [], id, label);

  const ask = async () => {
    // Opening again during or after a good load asks nothing, but after a failure it tries once
    // more.
    if (places !== undefined && places !== 'failed') return;
    setPlaces('loading');
    try {
      setPlaces(await load());
    } catch (error) {
      // The error has to end here, since the menu calls `ask` without waiting for it and nobody
      // else would catch it.
      console.error('Listing the places of a service failed:', error);
      setPlaces('failed');
    }
  };
  return (
    <Select
      value={id}
      onOpenChange={(open) => open && void ask()}
      onValueChange={(value) => {
        // The select reports only an id, so the whole place is looked up for `withPlace`. An id
        // that isn't offered changes nothing.
        const place = offered.find((one) => one.value === value);
        if (place) onChange(withPlace(step, argument, place));
      }}
    >
      <ChipSelectTrigger
        aria-label={t('automationFlowPickPlace', {
          place: id === '' ? (step.argNames?.[argument] ?? argument) : label,
        })}
        className={cn(
          'h-6 min-w-0 max-w-full shrink gap-1 px-2 font-normal',
          id === '' && 'text-muted-foreground',
        )}
        placeholder={t('automationFlowPick')}
      >
        {label}
      </ChipSelectTrigger>
      {/* Opens on the side with room for the list that is on its way: it doesn't change sides later. */}
      <SelectContent className={cn('max-w-80', places === 'loading' && 'min-h-40')}>
        {offered.map(({ value, label }) => (
          <SelectItem key={value} value={value}>
            {label}
          </SelectItem>
        ))}
        {typeof places === 'string' && (
          <p role="status" className="px-2 py-1.5 text-muted-foreground text-sm">
            {t(places === 'loading' ? 'automationFlowLoading' : 'automationFlowLoadFailed')}
          </p>
        )}
      </SelectContent>
    </Select>
  );
}
