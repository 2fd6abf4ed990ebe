/*
 * Shows the calendar connection in one of several states, chosen from a shared snapshot: nothing
 * yet, never read, not connected or connected. The components ask the core for changes through
 * api.calendar and keep only their own waiting state. What they display comes from the snapshot,
 * so a finished refresh or a saved preference shows up when useCalendar delivers a new one.
 * Failures to save or disconnect share one toast identity, which a new attempt dismisses first.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import { dismissToast, showErrorToast } from '#renderer/kit/toast.tsx';
import { ConnectCalendarButton } from '#renderer/recording/meetings/connect-calendar-button.tsx';
import { useCalendar } from '#renderer/recording/meetings/use-calendar.ts';
import { CALENDAR_FAILURE } from '#renderer/recording/meetings/use-connect-calendar.ts';
import {
  type CalendarPreferences,
  type CalendarSnapshot,
  getVisibleCalendarIds,
} from '#shared/calendar/calendar-snapshot.ts';
import { SettingsRow, SettingsRows } from '../settings-row.tsx';

/** The calendar whose meetings Orvo shows, and which of them. */
export function CalendarSection() {
  const snapshot = useCalendar();
  // Until a snapshot is there, it can't be said which state applies, so nothing is drawn.
  if (!snapshot) return null;
  // Must be asked before connected: a calendar that was never read would otherwise be offered for
  // connecting, though it may be connected already.
  if (snapshot.fetchedAt === null) return <NeverRead />;
  return snapshot.connected ? <ConnectedCalendar snapshot={snapshot} /> : <ConnectRow />;
}

/** Nobody could be asked yet whether there is a calendar; the section follows as soon as somebody answers. */
function NeverRead() {
  const { t } = useTranslation('common');
  // Starts as true, so the first question goes out on mounting. The button after a failure sets it
  // to true again, which reruns the effect and brings the spinner back.
  const [isAsking, setAsking] = useState(true);
  useEffect(() => {
    if (!isAsking) return;
    // Belongs to this one run of the effect. When the section is closed or replaced by the answer,
    // the cleanup sets it, and the late finally leaves the state alone.
    let isGone = false;
    void api.calendar
      .refresh()
      .catch((error) => console.error('Failed to read the calendar:', error))
      .finally(() => !isGone && setAsking(false));
    return () => {
      isGone = true;
    };
  }, [isAsking]);
  // The button appears when asking has ended and this component is still here, which means that no
  // snapshot with a fetchedAt has replaced it.
  if (isAsking) return <Spinner className="mt-4 size-4 text-muted-foreground" />;
  return (
    <Button variant="link" size="sm" className="mt-2 px-0" onClick={() => setAsking(true)}>
      {t('errorOccurred')}
    </Button>
  );
}

function ConnectRow() {
  const { t } = useTranslation('layout');
  return (
    <SettingsRow label={t('calendar.syncTitle')} description={t('calendar.syncDescription')}>
      <ConnectCalendarButton source="settings" />
    </SettingsRow>
  );
}

function ConnectedCalendar({ snapshot }: { snapshot: CalendarSnapshot }) {
  const { t } = useTranslation('layout');
  const { t: tCommon } = useTranslation('common');
  const { calendars, preferences } = snapshot;
  // Taken from the whole snapshot instead of the raw preferences, so the switches and toggle start
  // from the same set.
  const visible = getVisibleCalendarIds(snapshot);
  // Sends only the fields that change. No local copy is kept, so the switches follow the snapshot.
  const save = (changes: Partial<CalendarPreferences>) => {
    // An old failure message would otherwise stand beside the new attempt and seem to belong to
    // it.
    dismissToast(CALENDAR_FAILURE.id);
    // The core shows the change, and takes it back when the cloud refuses it.
    api.calendar.setPreferences(changes).catch((error) => {
      console.error('Failed to save calendar preferences:', error);
      showErrorToast(tCommon('errorOccurred'), CALENDAR_FAILURE);
    });
  };
  const toggle = (id: string) => {
    // A copy, so the set used for rendering stays untouched. delete returns true if the id was in
    // it, and add runs only if it wasn't. With a and b visible, toggling b sends a alone, and
    // toggling c sends a, b and c.
    const others = new Set(visible);
    if (!others.delete(id)) others.add(id);
    save({ visibleCalendarIds: [...others] });
  };
  // The list of calendars appears only when there are at least two, as a single one leaves nothing
  // to choose between. A calendar without a color keeps the primary color of the class, because an
  // undefined style sets nothing.
  return (
    <>
      <SettingsRows>
        <ConnectionRow email={snapshot.email} />
        <SettingsRow
          label={t('calendar.showEventsWithoutParticipants')}
          description={t('calendar.showEventsWithoutParticipantsDescription')}
        >
          <Switch
            aria-label={t('calendar.showEventsWithoutParticipants')}
            checked={preferences.showEventsWithoutParticipants}
            onCheckedChange={(showEventsWithoutParticipants) => save({ showEventsWithoutParticipants })}
          />
        </SettingsRow>
        {bootstrap.platform === 'darwin' && <MenuBarMeetingRow />}
      </SettingsRows>
      {calendars.length > 1 && (
        <section className="border-t pt-4" aria-labelledby="shown-calendars">
          <h4 id="shown-calendars" className="font-medium text-muted-foreground text-xs">
            {t('calendar.calendarsFilter')}
          </h4>
          <SettingsRows>
            {calendars.map(({ id, name, color }) => (
              <SettingsRow
                key={id}
                icon={
                  <span
                    className="block size-2.5 rounded-full bg-primary"
                    style={{ backgroundColor: color ?? undefined }}
                  />
                }
                label={name}
              >
                <Switch aria-label={name} checked={visible.has(id)} onCheckedChange={() => toggle(id)} />
              </SettingsRow>
            ))}
          </SettingsRows>
        </section>
      )}
    </>
  );
}

/**
 * The row for the connected account. It stays until a snapshot says otherwise, so success needs no
 * step of its own here.
 */
function ConnectionRow({ email }: { email: string | undefined }) {
  const { t } = useTranslation('layout');
  const [isBusy, setBusy] = useState(false);
  const disconnect = async () => {
    dismissToast(CALENDAR_FAILURE.id);
    // Disables the button while the call runs, which prevents a second disconnect from being sent.
    setBusy(true);
    try {
      const after = await api.calendar.disconnect();
      // Another account's calendar may be on screen by now.
      if (after.connected && after.email === email) throw new Error('It is still connected');
    } catch (error) {
      console.error('Failed to disconnect the calendar:', error);
      showErrorToast(t('calendar.disconnectError'), CALENDAR_FAILURE);
    } finally {
      // Runs after success and failure alike, so the button can be used again if the row stays.
      setBusy(false);
    }
  };
  return (
    <SettingsRow label={t('calendar.connectedTitle')} description={email}>
      <Button variant="outline" size="sm" disabled={isBusy} onClick={disconnect}>
        {isBusy && <Spinner />}
        {t('calendar.disconnectButton')}
      </Button>
    </SettingsRow>
  );
}

/**
 * Drawn on macOS only. The tray row of the general settings reads the same stored setting and
 * keeps the tray icon on because of it.
 */
function MenuBarMeetingRow() {
  const { t } = useTranslation('layout');
  const [isEnabled, setEnabled] = useSettingsStorage('settings', 'menuBarMeetingEnabled', false);
  return (
    <SettingsRow label={t('calendar.menuBarMeeting')} description={t('calendar.menuBarMeetingDescription')}>
      <Switch
        aria-label={t('calendar.menuBarMeeting')}
        checked={isEnabled}
        onCheckedChange={(checked) => setEnabled(checked)}
      />
    </SettingsRow>
  );
}
