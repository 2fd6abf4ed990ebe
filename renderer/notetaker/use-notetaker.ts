import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { dismissAiQuotaNotice, getAiQuotaNotice } from '#renderer/accounts/quota/quota-notices.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import type { MeetingNotesStatus, MeetingNotesStatusInfo } from '#shared/notes/meeting-notes.ts';

/** What the user has decided in this window, by note. Where nobody did, the core's answer counts. */
const wanted = new Map<string, boolean>();

interface NotetakerState {
  isEnabled: boolean;
  phase: MeetingNotesStatus;
  suggestionCount: number;
}

const OFF: NotetakerState = { isEnabled: false, phase: 'idle', suggestionCount: 0 };

/** The AI that writes along in a note, as the core tells of it, and what the user can ask of it. */
export function useNotetaker(noteId: string, openedInReviewMode: boolean) {
  const { meetingNotes } = useAccountDataApi();
  const { t } = useTranslation('transcript');
  const [state, setState] = useState(OFF);
  const [reviewMode, setReviewMode] = useState(openedInReviewMode);
  useEffect(() => setReviewMode(openedInReviewMode), [openedInReviewMode]);

  useEffect(() => {
    let isLeft = false;
    let isFailing = false;
    // Once, not with every sentence that is said. Whoever has to sign in is told so elsewhere.
    const noteFailure = ({ status, errorCode }: MeetingNotesStatusInfo) => {
      if (status === 'error' && !errorCode && !isFailing) showErrorToast(t('aiQuotaNoticeMeetingNotes'));
      if (status === 'error') isFailing = true;
      if (status === 'writing') isFailing = false;
    };
    const change = (next: Partial<NotetakerState>) => {
      if (!isLeft) setState((held) => ({ ...held, ...next }));
    };
    setState(OFF);
    const stops = [
      meetingNotes.onStatusChanged((told) => {
        if (told.noteId !== noteId) return;
        change({ isEnabled: told.enabled, phase: told.status });
        noteFailure(told);
      }),
      meetingNotes.onSuggestionsChanged(({ noteId: changed, suggestions }) => {
        if (changed === noteId) change({ suggestionCount: suggestions.length });
      }),
    ];
    const load = async () => {
      try {
        if (wanted.get(noteId) === false) {
          await meetingNotes.stopAutoFill(noteId);
        } else {
          const { enabled, status } = await meetingNotes.getAutoFillStatus(noteId);
          change({ isEnabled: enabled, phase: status });
        }
        // What the AI wrote before it was switched off waits for the user's word too.
        change({ suggestionCount: (await meetingNotes.getSuggestions(noteId)).length });
      } catch (error) {
        console.error('Failed to load meeting notes status:', error);
        if (!wanted.get(noteId) || isLeft) return;
        const started = await meetingNotes.startAutoFill(noteId).catch((failure) => {
          console.error('Failed to start auto-fill on load:', failure);
        });
        change({ isEnabled: started?.success === true });
      }
    };
    void load();
    return () => {
      isLeft = true;
      for (const stop of stops) stop();
    };
  }, [meetingNotes, noteId, t]);

  /** The switch shows the wish at once, and what came of it afterwards. */
  const toggleAutoFill = useCallback(
    async (isOn: boolean) => {
      wanted.set(noteId, isOn);
      setState((held) => ({ ...held, isEnabled: isOn }));
      try {
        const answer = await (isOn ? meetingNotes.startAutoFill(noteId) : meetingNotes.stopAutoFill(noteId));
        if (!answer.success) throw new Error(answer.error);
        // It goes on, so nothing is missing any more; a spent allowance would be told anew.
        if (isOn && !getAiQuotaNotice(noteId)?.translationAt) dismissAiQuotaNotice(noteId);
      } catch (error) {
        console.error('[Notetaker] Could not be switched:', error);
        wanted.delete(noteId);
        setState((held) => ({ ...held, isEnabled: !isOn }));
      }
    },
    [meetingNotes, noteId],
  );
  const changeReviewMode = useCallback(
    (enabled: boolean) => {
      setReviewMode(enabled);
      meetingNotes.setReviewMode({ noteId, enabled }).catch((error) => {
        console.error('[Notetaker] The review mode could not be changed:', error);
        setReviewMode(!enabled);
      });
    },
    [meetingNotes, noteId],
  );
  const decide = (what: 'acceptAllSuggestions' | 'rejectAllSuggestions') => () => {
    meetingNotes[what](noteId).catch((error) => console.error('[Notetaker] Could not decide:', error));
  };
  return {
    ...state,
    reviewMode,
    toggleAutoFill,
    changeReviewMode,
    acceptAll: decide('acceptAllSuggestions'),
    rejectAll: decide('rejectAllSuggestions'),
  };
}
