/*
 * Lets the user pick another day for a note and saves it, by button or by the Enter key. The
 * stored date becomes a local Date for the calendar and is turned back into a date string on
 * saving, after which the sidebar tree is refreshed and the dialog closes. The key listener, the
 * calendar and the save state depend on each other: Enter saves only while the calendar is shut,
 * and a running save blocks another. In the web build a guard takes the dialog's place and asks
 * for the app download.
 */
import { CalendarDays } from 'lucide-react';
import { useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { requestAppDownload, webBootstrap } from '#renderer/foundation/web-build.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Calendar } from '#renderer/kit/calendar.tsx';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '#renderer/kit/dialog.tsx';
import { KeyboardShortcut } from '#renderer/kit/keyboard-shortcut.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { getLocalDateString, toDateOnly } from '#shared/texts/dates.ts';

export interface NoteModalProps {
  isOpen: boolean;
  onClose: () => void;
  noteId: string;
  /** The note's date as it is stored. */
  currentDate: string;
  accountId?: AccountId;
  mode: 'editDate';
}

/** The first day that can be picked; the last is today. */
const EARLIEST_DAY = new Date('1900-01-01T00:00:00Z');

/** The stored day, wherever the user is. */
function localDay(date: string): Date {
  // From "2024-03-05" come 2024, 3 and 5, and since months count from 0 this gives new Date(2024,
  // 2, 5), local midnight. Parsing the string directly would mean midnight UTC, which is still 4
  // March west of Greenwich.
  const [year = 0, month = 1, day = 1] = toDateOnly(date).split('-').map(Number);
  return new Date(year, month - 1, day);
}

export function NoteModal({ isOpen, onClose, noteId, currentDate, accountId }: NoteModalProps) {
  const { t, i18n } = useTranslation('modal');
  const { t: common } = useTranslation('common');
  const { lectureNotes } = useAccountDataApi(accountId);
  const { refreshTreeData } = useSidebar();
  const [day, setDay] = useState(() => localDay(currentDate));
  const [isSaving, setIsSaving] = useState(false);
  const [isCalendarOpen, setIsCalendarOpen] = useState(false);
  const cancelButton = useRef<HTMLButtonElement>(null);
  const [labelId, dateId] = [useId(), useId()];

  // The component can stay mounted while closed, so each opening starts from the stored date and
  // drops a day that was picked but not saved.
  useEffect(() => {
    if (!isOpen) return;
    setDay(localDay(currentDate));
    setIsSaving(false);
    setIsCalendarOpen(false);
  }, [isOpen, currentDate]);

  const save = async () => {
    if (isSaving) return;
    setIsSaving(true);
    try {
      // The local day is written, the counterpart of localDay, so the time zone does not shift the
      // date.
      const saved = await lectureNotes.update(noteId, { lecture_date: getLocalDateString(day) });
      if (!saved) throw new Error(`Note ${noteId} is gone`);
      // The tree is refreshed before closing, so the dialog stays in its saving state until the
      // refresh is done.
      await refreshTreeData();
      onClose();
    } catch (error) {
      console.error(`Failed to change the date of note ${noteId}:`, error);
    } finally {
      setIsSaving(false);
    }
  };
  // The listener below is added once for each change of its two flags. Calling save directly would
  // keep the one from that render, with isSaving still false, and a second Enter during a save
  // would start another.
  const latestSave = useRef(save);
  latestSave.current = save;

  useEffect(() => {
    // While the calendar is open, Enter belongs to the day that has the focus there.
    if (!isOpen || isCalendarOpen) return;
    const saveOnEnter = (event: KeyboardEvent) => {
      // Held down since the menu that opened this, or meant for the button that says otherwise.
      if (event.key !== 'Enter' || event.repeat || event.target === cancelButton.current) return;
      // Keeps the focused button from being clicked by the same key press: the date button would
      // open the calendar, and the save button would call save again.
      event.preventDefault();
      void latestSave.current();
    };
    window.addEventListener('keydown', saveOnEnter);
    return () => window.removeEventListener('keydown', saveOnEnter);
  }, [isOpen, isCalendarOpen]);

  return (
    <Dialog open={isOpen} onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="max-w-sm" showCloseButton={false} aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('changeDateTitle')}</DialogTitle>
        </DialogHeader>
        <div className="flex items-center justify-between gap-4">
          <span id={labelId} className="font-medium text-sm">
            {t('dateLabel')}
          </span>
          <Popover open={isCalendarOpen} onOpenChange={setIsCalendarOpen}>
            <PopoverTrigger asChild>
              <Button
                id={dateId}
                aria-labelledby={`${labelId} ${dateId}`}
                variant="outline"
                className="font-normal tabular-nums"
              >
                <CalendarDays aria-hidden />
                {day.toLocaleDateString(i18n.language, { dateStyle: 'long' })}
              </Button>
            </PopoverTrigger>
            <PopoverContent
              align="end"
              className="w-auto p-0"
              onOpenAutoFocus={(event) => {
                // On the chosen day instead of the arrow that leaves its month.
                event.preventDefault();
                const popover = event.currentTarget as HTMLElement;
                popover.querySelector<HTMLElement>('[data-selected-single=true]')?.focus();
              }}
            >
              <Calendar
                mode="single"
                autoFocus
                selected={day}
                defaultMonth={day}
                disabled={(candidate) => candidate > new Date() || candidate < EARLIEST_DAY}
                onSelect={(picked) => {
                  // A pick without a day changes nothing and leaves the calendar open.
                  if (!picked) return;
                  setDay(picked);
                  setIsCalendarOpen(false);
                  // Enter now saves instead of opening the calendar again.
                  requestAnimationFrame(() => (document.activeElement as HTMLElement | null)?.blur());
                }}
              />
            </PopoverContent>
          </Popover>
        </div>
        <DialogFooter>
          <Button ref={cancelButton} variant="outline" onClick={onClose}>
            {common('cancel')}
            <KeyboardShortcut keys={['escape']} variant="outline" />
          </Button>
          <Button disabled={isSaving} onClick={save}>
            {common(isSaving ? 'saving' : 'save')}
            <KeyboardShortcut keys={['enter']} />
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/** The web build shows notes, but only the program changes them. */
function WebNoteModalGuard({ isOpen, onClose }: Pick<NoteModalProps, 'isOpen' | 'onClose'>) {
  // The ref keeps onClose out of the effect's dependencies. A parent that passes a new function on
  // each render would otherwise set off another download request while isOpen is true.
  const close = useRef(onClose);
  close.current = onClose;
  useEffect(() => {
    if (!isOpen) return;
    close.current();
    requestAppDownload();
  }, [isOpen]);
  return null;
}

/**
 * The choice is made between components, so the web build never mounts NoteModal, its hooks or its
 * key listener.
 */
export function NoteModalForPlatform(props: NoteModalProps) {
  return webBootstrap() ? <WebNoteModalGuard {...props} /> : <NoteModal {...props} />;
}
