/*
 * Fetches the voices of the account, has them placed on a map, and shows the drawing beside a list
 * of groups. The dialog handles the fetch and its four outcomes: waiting, failed, empty and
 * filled. `VoiceMap` gets voices that are already placed, groups them, and holds the one piece of
 * state that list and drawing share: which group is highlighted. Pointing at a list entry sets it,
 * and the drawing fades the rest.
 */
import { useQuery } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SpeakerProfileSummary } from '#bridge/contract/speaker-profiles.ts';
import { useAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { getProfileColor } from '#renderer/transcript/speakers/speaker-color.ts';
import { VoiceMapDrawing } from './voice-map-drawing.tsx';
import { groupVoices, type PlacedVoice, placeVoices } from './voice-map-layout.ts';

/** Every voice that Orvo has heard as a dot, those that sound alike together. */
export function VoiceMapDialog({
  profiles,
  onClose,
}: {
  /**
   * All of them, the user's own included, because the map looks names up here.
   */
  profiles: readonly SpeakerProfileSummary[];
  onClose: () => void;
}) {
  const { t } = useTranslation('common');
  const accountId = useAccountId();
  const { speakerProfiles } = useAccountDataApi();
  // Drawn once: dots that move while one looks at them tell nothing.
  const { data, isError, isFetching, refetch } = useQuery({
    queryKey: ['voice-map', accountId ?? null],
    // With `gcTime: 0` the result is dropped once the dialog is gone, so opening it again fetches
    // the voices anew.
    queryFn: () => speakerProfiles.getVoiceMap(),
    gcTime: 0,
  });
  // Depends on `data` and not on the points: the fallback `[]` is a new array on each render and
  // would have the layout computed again every time.
  const voices = useMemo(() => placeVoices(data?.points ?? []), [data]);
  // The states exclude each other. After a failure the button shows; a click on it starts a fetch,
  // `isFetching` turns true, and the placeholder takes its place until there is an answer. The
  // empty text waits for `data`, as `voices` is empty during the fetch too.
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="max-w-[880px]">
        <DialogHeader>
          <DialogTitle>{t('speakerProfileVoiceMapTitle')}</DialogTitle>
          <DialogDescription>{t('speakerProfileVoiceMapDescription')}</DialogDescription>
        </DialogHeader>
        {!data && !isFetching && isError && (
          <Button variant="link" className="justify-self-start px-0" onClick={() => void refetch()}>
            {t('errorOccurred')}
          </Button>
        )}
        {!data && isFetching && (
          // As large as the map, which takes seconds with a thousand voices.
          <p className="grid aspect-[10/7] w-[calc(100%-12.5rem)] place-content-center rounded-lg border text-muted-foreground">
            …
          </p>
        )}
        {data && voices.length === 0 && (
          <p className="py-16 text-center text-muted-foreground text-sm">
            {t('speakerProfileVoiceMapEmpty')}
          </p>
        )}
        {voices.length > 0 && <VoiceMap voices={voices} profiles={profiles} />}
      </DialogContent>
    </Dialog>
  );
}

/**
 * Expects at least one voice; the dialog shows a text of its own for none.
 */
function VoiceMap({
  voices,
  profiles,
}: {
  voices: readonly PlacedVoice[];
  profiles: readonly SpeakerProfileSummary[];
}) {
  // The highlight has three kinds of value: an id for a profile, null for the voices of nobody,
  // and undefined for no highlight. Resetting it to null would therefore fade every assigned voice
  // instead of ending the highlight.
  const { t } = useTranslation('common');
  /** Of the group that is pointed at in the list; undefined is none of them. */
  const [highlighted, setHighlighted] = useState<string | null>();
  // Kept between renders, since pointing at an entry renders this component again while the voices
  // stay the same.
  const groups = useMemo(() => groupVoices(voices), [voices]);
  const nameOf = (profileId: string | null) => {
    if (profileId === null) return t('speakerProfileVoiceMapUnassigned');
    const profile = profiles.find(({ id }) => id === profileId);
    // A name of nothing but blanks counts as none: the user's own profile then goes by its badge
    // text, another one by an empty string. The same empty string stands for an id that is not
    // among the profiles.
    return profile?.name.trim() || (profile?.isMe ? t('speakerProfileMeBadge') : '');
  };
  // The entries react to focus as well as to the pointer, so the keyboard can highlight a group
  // too. Their marks follow the dots of the map: filled in the profile's colour, or a grey ring
  // for the voices of nobody.
  return (
    <div className="grid gap-3">
      <p className="text-muted-foreground text-xs">{t('speakerProfileVoiceMapCaveat')}</p>
      <div className="grid grid-cols-[minmax(0,1fr)_11rem] gap-6">
        <div className="grid content-start gap-2">
          <VoiceMapDrawing voices={voices} groups={groups} highlighted={highlighted} nameOf={nameOf} />
          <p className="text-center text-muted-foreground text-xs">{t('speakerProfileVoiceMapProjection')}</p>
        </div>
        <div className="grid content-start gap-4">
          <ul className="-mx-2 max-h-72 overflow-y-auto">
            {groups.map(({ profileId, count }) => (
              <li key={profileId}>
                <button
                  type="button"
                  onPointerEnter={() => setHighlighted(profileId)}
                  onPointerLeave={() => setHighlighted(undefined)}
                  onFocus={() => setHighlighted(profileId)}
                  onBlur={() => setHighlighted(undefined)}
                  className="flex w-full items-center gap-2 rounded-md px-2 py-1 text-left text-sm outline-none hover:bg-foreground/5 focus-visible:ring-2 focus-visible:ring-ring"
                >
                  <span
                    aria-hidden
                    className="size-2.5 shrink-0 rounded-full border-2 border-current text-muted-foreground"
                    style={
                      profileId === null
                        ? undefined
                        : { color: getProfileColor(profileId).color, backgroundColor: 'currentColor' }
                    }
                  />
                  <span className="min-w-0 flex-1 truncate">{nameOf(profileId)}</span>
                  <span className="text-muted-foreground text-xs tabular-nums">{count}</span>
                </button>
              </li>
            ))}
          </ul>
          <div className="grid gap-1.5 text-muted-foreground text-xs">
            <p>{t('speakerProfileVoiceMapSizeLegend')}</p>
            <p>{t('speakerProfileVoiceMapSuggestLegend')}</p>
          </div>
        </div>
      </div>
    </div>
  );
}
