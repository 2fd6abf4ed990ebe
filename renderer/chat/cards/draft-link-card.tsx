/*
 * Shows a Gmail or calendar draft with a link that opens it in the browser. The `app` of the link
 * decides the icon, texts and details, and a press turns the status from waiting to done.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { GmailIcon } from '#renderer/kit/gmail-icon.tsx';
import { GoogleCalendarIcon } from '#renderer/kit/google-calendar-icon.tsx';
import { ActionCard, ActionCardPreview } from './action-card.tsx';
import { type DraftLink, eventTime } from './draft-link.ts';

/** A mail or an event that is ready to be looked over and sent. */
export function DraftLinkCard({ link }: { link: DraftLink }) {
  const { t, i18n } = useTranslation('chat');
  // Tells only that the link was pressed, not that anything was sent. It starts again at false
  // when the card is mounted anew.
  const [isOpened, setOpened] = useState(false);
  const isMail = link.app === 'gmail';
  const opened = t(isMail ? 'actionOpenedGmail' : 'actionOpenedCalendar');
  // Blank lines are folded to keep the preview short: "Hi\n\nBob" becomes "Hi\nBob". An event has
  // no body here and so gets no preview row.
  const body = isMail ? link.draft.body.trim().replace(/\n\s*\n/g, '\n') : '';
  // Filtering first leaves no stray separator when an event has no location.
  const detail = isMail
    ? link.draft.to?.join(', ')
    : [eventTime(link.draft, i18n.language), link.draft.location].filter(Boolean).join(' · ');
  return (
    <ActionCard
      icon={isMail ? <GmailIcon className="size-4" /> : <GoogleCalendarIcon className="size-4" />}
      service={t(isMail ? 'serviceGmail' : 'serviceGoogleCalendar')}
      status={isOpened ? { label: opened, tone: 'done' } : { label: t('actionStatusDraft'), tone: 'waiting' }}
      title={isMail ? link.draft.subject : link.draft.title}
      detail={detail}
      actions={
        <Button asChild size="sm" variant={isOpened ? 'outline' : 'default'}>
          <a href={link.url} target="_blank" rel="noreferrer" onClick={() => setOpened(true)}>
            {isOpened ? t('actionReopen') : t(isMail ? 'draftOpenGmail' : 'draftOpenCalendar')}
          </a>
        </Button>
      }
    >
      <ActionCardPreview rows={body ? [{ label: t('draftBody'), value: body }] : []} />
    </ActionCard>
  );
}
