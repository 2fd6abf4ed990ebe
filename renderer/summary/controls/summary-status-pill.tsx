/*
 * Shows a status pill: a spinner while a summary is being written, and otherwise an offer to
 * summarize automatically after recordings, if one has been raised for this note. The offer goes
 * from nothing to asking, then either to a short confirmation or back to nothing. A running
 * summary takes precedence in the display but leaves the offer's state as it is.
 */
import './summary-bar.css';
import { Check } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { registerAutoSummaryOfferAnchor } from '../auto-summary-offer.ts';
import { type Place, Placed } from './placed.tsx';
import { useSummaryControls } from './summary-controls-context.tsx';

const TURNED_ON_MS = 4000;

/** Tells that the summary is being written; once it is done, asks whether that shall go by itself from now on. */
export function SummaryStatusPill({ place }: { place?: Place }) {
  const { t } = useTranslation('transcript');
  const { noteId, isSummarizing } = useSummaryControls();
  const [offer, setOffer] = useState<'asking' | 'turnedOn'>();
  useEffect(() => {
    // The callback given here is what raises the offer; the pill itself doesn't decide when to
    // ask. The cleanup clears the state too, so an offer raised for one note isn't shown for the
    // next when `noteId` changes.
    const stop = registerAutoSummaryOfferAnchor(noteId, () => setOffer('asking'));
    return () => {
      stop();
      setOffer(undefined);
    };
  }, [noteId]);
  useEffect(() => {
    // Only the confirmation goes by itself, after 4000 ms; a question stays until it is answered
    // or the note changes. Clearing the timer keeps a late one from wiping an offer raised in the
    // meantime.
    if (offer !== 'turnedOn') return;
    const timer = setTimeout(() => setOffer(undefined), TURNED_ON_MS);
    return () => clearTimeout(timer);
  }, [offer]);

  if (isSummarizing) {
    return (
      <Placed place={place}>
        <div
          role="status"
          className="pointer-events-auto flex h-9 items-center gap-2 rounded-full bg-popover px-4 text-sm shadow-overlay"
        >
          <Spinner className="size-4 text-muted-foreground" />
          {t('summarizing')}
        </div>
      </Placed>
    );
  }
  if (!offer) return null;
  return (
    <Placed place={place}>
      {/* It comes by itself, so it takes neither the focus nor a line of what is being read. */}
      <section
        aria-label={t('autoSummaryOffer')}
        className="pointer-events-auto flex max-w-full flex-wrap items-center justify-end gap-x-4 gap-y-1 rounded-2xl bg-popover px-4 py-1.5 text-sm shadow-overlay"
      >
        {offer === 'turnedOn' ? (
          <p role="status" className="py-1.5">
            {t('autoSummaryTurnedOn')}
          </p>
        ) : (
          <Offer onAnswer={setOffer} />
        )}
      </section>
    </Placed>
  );
}

function Offer({ onAnswer }: { onAnswer: (next: 'turnedOn' | undefined) => void }) {
  const { t } = useTranslation('transcript');
  // An effect event sees the newest `onAnswer`, so the key listener below can be attached once,
  // with empty dependencies.
  const decline = useEffectEvent(() => onAnswer(undefined));
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      // An Escape that something else has handled and marked with `preventDefault` doesn't decline
      // the offer.
      if (event.key === 'Escape' && !event.defaultPrevented) decline();
    };
    document.addEventListener('keydown', onKey);
    return () => document.removeEventListener('keydown', onKey);
  }, []);
  // The confirmation waits for the setting to be stored. If that fails, the question stays and the
  // user can press again.
  const turnOn = () => {
    api.storage
      .set('settings', 'autoSummarizeAfterRecording', true)
      .then(() => onAnswer('turnedOn'))
      .catch((error) => console.error('[AutoSummary] Could not turn it on:', error));
  };
  return (
    <>
      <div role="status" className="grid gap-0.5">
        <p className="summary-offer-more flex items-center gap-1.5 text-muted-foreground text-xs">
          <Check className="size-3.5 text-success" aria-hidden />
          {t('summaryDone')}
        </p>
        <p className="font-medium">{t('autoSummaryOffer')}</p>
        <p className="summary-offer-more text-muted-foreground text-xs">{t('autoSummaryOfferHint')}</p>
      </div>
      <div className="flex shrink-0 gap-2">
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
