import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Popover, PopoverAnchor, PopoverContent } from '#renderer/kit/popover.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { registerAutoSummaryOfferAnchor } from '../auto-summary-offer.ts';
import { type Place, Placed } from './placed.tsx';
import { useSummaryControls } from './summary-controls-context.tsx';

const TURNED_ON_MS = 4000;
/** Lower than this, a window has little room beside the panels of a note: the offer takes one line, over the pill. */
const LOW_WINDOW = 800;
const PILL_HEIGHT = 36;

const PILL =
  'pointer-events-auto flex h-9 items-center gap-2 rounded-full bg-popover px-4 text-sm shadow-overlay';

/** Tells that the summary is being written; once it is done, asks whether that shall go by itself from now on. */
export function SummaryStatusPill({ place }: { place?: Place }) {
  const { t } = useTranslation('transcript');
  const { noteId, isSummarizing } = useSummaryControls();
  const [offer, setOffer] = useState<'asking' | 'turnedOn'>();
  useEffect(() => {
    const stop = registerAutoSummaryOfferAnchor(noteId, () => setOffer('asking'));
    return () => {
      stop();
      setOffer(undefined);
    };
  }, [noteId]);
  useEffect(() => {
    if (offer !== 'turnedOn') return;
    const timer = setTimeout(() => setOffer(undefined), TURNED_ON_MS);
    return () => clearTimeout(timer);
  }, [offer]);

  if (isSummarizing) {
    return (
      <Placed place={place}>
        <div role="status" className={PILL}>
          <Spinner className="size-4 text-muted-foreground" />
          {t('summarizing')}
        </div>
      </Placed>
    );
  }
  if (!offer) return null;
  const isLow = window.innerHeight < LOW_WINDOW;
  return (
    <Placed place={place}>
      <Popover open onOpenChange={(open) => !open && setOffer(undefined)}>
        <PopoverAnchor asChild>
          <div role="status" className={PILL}>
            <Check className="size-4 text-success" aria-hidden />
            {t('summaryDone')}
          </div>
        </PopoverAnchor>
        <PopoverContent
          aria-label={t('autoSummaryOffer')}
          side="top"
          sideOffset={isLow ? -PILL_HEIGHT : 10}
          className={cn(
            'text-sm',
            isLow ? 'flex w-max max-w-[calc(100vw-2rem)] items-center gap-3 py-1.5' : 'grid w-80 gap-3',
          )}
          // It comes by itself, and whoever is typing goes on.
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
          onInteractOutside={(event) => event.preventDefault()}
        >
          {offer === 'turnedOn' ? (
            <p role="status">{t('autoSummaryTurnedOn')}</p>
          ) : (
            <Offer isShort={isLow} onAnswer={setOffer} />
          )}
        </PopoverContent>
      </Popover>
    </Placed>
  );
}

function Offer({
  isShort,
  onAnswer,
}: {
  isShort: boolean;
  onAnswer: (next: 'turnedOn' | undefined) => void;
}) {
  const { t } = useTranslation('transcript');
  const turnOn = () => {
    api.storage
      .set('settings', 'autoSummarizeAfterRecording', true)
      .then(() => onAnswer('turnedOn'))
      .catch((error) => console.error('[AutoSummary] Could not turn it on:', error));
  };
  return (
    <>
      <div className="grid gap-1">
        <p className="font-medium">{t('autoSummaryOffer')}</p>
        {!isShort && <p className="text-muted-foreground text-xs">{t('autoSummaryOfferHint')}</p>}
      </div>
      <div className="flex justify-end gap-2">
        <Button variant="ghost" size="sm" onClick={() => onAnswer(undefined)}>
          {t('autoSummaryOfferDecline')}
        </Button>
        <Button size="sm" onClick={turnOn}>
          {t('autoSummaryTurnOn')}
        </Button>
      </div>
    </>
  );
}
