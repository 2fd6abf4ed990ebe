/*
 * Puts together the settings section for known speakers: the user's own card, the other profiles,
 * a field to add one, and the dialogs for linked recordings, the voice map and deletion. The
 * profiles come from one read and are not copied into state; the state here says only what is open
 * and for whom. Rows report what was chosen, and this component opens the matching dialog. Changes
 * go through `useProfileChanges`, whose refresh brings the new list back here.
 */
import { Lock, Plus, Waypoints } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { ConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { LinkedRecordingsDialog } from './linked-recordings-dialog.tsx';
import { MeCard, OtherProfileRow } from './profile-cards.tsx';
import { useProfileChanges, useSpeakerProfiles } from './profiles-read.ts';
import { useNameField } from './use-name-field.ts';
import { VoiceMapDialog } from './voice-map-dialog.tsx';

/** Whom Orvo knows by their voices. */
export function SpeakerProfilesSection() {
  const { t } = useTranslation('common');
  const profiles = useSpeakerProfiles();
  const { remove } = useProfileChanges();
  const [isAdding, setAdding] = useState(false);
  // Only the id, as the dialog reads its recordings itself. Null means closed.
  const [managedId, setManagedId] = useState<string | null>(null);
  // The profile that the user was asked about. Id and name are held together, so the question
  // keeps its wording even if the list is read again meanwhile; null closes the dialog, and the
  // name in the text is then blank.
  const [leaving, setLeaving] = useState<{ id: string; name: string } | null>(null);
  const [showsMap, setShowsMap] = useState(false);
  // Must stay below the hooks, which React needs in the same order on each render. Nothing shows
  // until the profiles have arrived.
  if (!profiles) return null;
  const me = profiles.find(({ isMe }) => isMe);
  // Compares the objects themselves, so exactly the entry found above is left out. Without an own
  // profile `me` is undefined and all of them stay.
  const others = profiles.filter((profile) => profile !== me);
  return (
    <div className="grid gap-5 pt-1">
      <div className="flex items-center justify-between gap-8">
        <p className="text-muted-foreground text-sm">{t('speakerProfilesDescription')}</p>
        <Button variant="outline" size="sm" onClick={() => setShowsMap(true)}>
          <Waypoints aria-hidden />
          {t('speakerProfileVoiceMap')}
        </Button>
      </div>
      {me && <MeCard key={me.id} profile={me} />}
      <section aria-labelledby="other-speakers">
        <div className="flex items-center justify-between">
          <h4 id="other-speakers" className="font-medium text-sm">
            {t('speakerProfileOthers')}
          </h4>
          <Button variant="ghost" size="sm" disabled={isAdding} onClick={() => setAdding(true)}>
            <Plus aria-hidden />
            {t('speakerProfileAdd')}
          </Button>
        </div>
        {isAdding && <AddField onClose={() => setAdding(false)} />}
        {others.length === 0 && !isAdding && (
          <p className="py-2 text-muted-foreground text-sm">{t('speakerProfilesEmpty')}</p>
        )}
        <ul className="divide-y">
          {others.map((profile) => (
            <OtherProfileRow
              key={profile.id}
              profile={profile}
              onManage={() => setManagedId(profile.id)}
              onDelete={() => setLeaving(profile)}
            />
          ))}
        </ul>
      </section>
      <p className="flex items-center gap-1.5 text-muted-foreground text-xs">
        <Lock className="size-3.5 shrink-0" aria-hidden />
        {t('speakerProfilePrivacyNote')}
      </p>
      {managedId !== null && (
        <LinkedRecordingsDialog profileId={managedId} onClose={() => setManagedId(null)} />
      )}
      {showsMap && <VoiceMapDialog profiles={profiles} onClose={() => setShowsMap(false)} />}
      <ConfirmDialog
        open={leaving !== null}
        onOpenChange={(open) => !open && setLeaving(null)}
        title={t('speakerProfileDeleteTitle')}
        description={t('speakerProfileDeleteDescription', { name: leaving?.name ?? '' })}
        confirmLabel={t('delete')}
        variant="destructive"
        onConfirm={() => leaving && void remove(leaving.id)}
      />
    </div>
  );
}

function AddField({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('common');
  const { create } = useProfileChanges();
  // An empty name, also the result of Escape, closes the field without creating anything. If
  // `create` fails, the answer is false: the field stays open and keeps what was typed for another
  // try. On success it closes after the list was refreshed, so the new row is there already.
  const { field } = useNameField('', async (name) => {
    const isDone = name === '' || (await create(name));
    if (isDone) onClose();
    return isDone;
  });
  return (
    <TextField
      {...field}
      autoFocus
      aria-label={t('speakerProfileNamePlaceholder')}
      placeholder={t('speakerProfileNamePlaceholder')}
      className="my-2"
    />
  );
}
