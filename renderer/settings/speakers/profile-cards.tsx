/*
 * Draws the entries of the speaker settings: a card for the user's own profile, whose name can
 * always be edited, and a row for another profile, whose name turns into a field on request. Both
 * take their editing from `useNameField` and write with `rename` from `useProfileChanges`. The
 * shown names come from the `profile` prop, so a new name appears once the list has been read
 * again. Deleting and managing recordings are left to the parent through callbacks.
 */
import { Ellipsis } from 'lucide-react';
import { type Ref, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SpeakerProfileSummary } from '#bridge/contract/speaker-profiles.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { Badge } from '#renderer/kit/badge.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { TextField } from '#renderer/kit/text-field.tsx';
import { ToolButton } from '#renderer/kit/tool-button.tsx';
import { getProfileColor } from '#renderer/transcript/speakers/speaker-color.ts';
import { initial } from '#renderer/transcript/view/rows.ts';
import { useProfileChanges } from './profiles-read.ts';
import { useNameField } from './use-name-field.ts';

/**
 * The colour hangs on the id and not on the name, so it stays the same through a rename. Hidden
 * from screen readers, since the name stands beside it.
 */
function AvatarCircle({ name, profileId }: { name: string; profileId: string }) {
  return (
    <span
      aria-hidden
      className="grid size-8 shrink-0 place-items-center rounded-full font-medium text-sm"
      style={getProfileColor(profileId)}
    >
      {initial(name)}
    </span>
  );
}

/** The user's own voice. */
export function MeCard({ profile }: { profile: SpeakerProfileSummary }) {
  const { t } = useTranslation('common');
  const { user } = useUser();
  const { rename } = useProfileChanges();
  const { id, name, recordingCount, totalDuration } = profile;
  // `next` arrives trimmed, hence the comparison with the trimmed name: leaving the field
  // untouched, or with Escape, writes nothing. The answer is true in every case, so after an empty
  // name or a failed rename the draft is dropped and the stored name shows again.
  const { typed, field } = useNameField(name, async (next) => {
    // A name can be changed, but not taken away.
    if (next !== '' && next !== name.trim()) await rename(id, next);
    return true;
  });
  // The circle follows `typed`, so its initial changes while the user types; with nothing but
  // blanks it falls back to the initial of the badge text.
  return (
    <div className="grid gap-2 rounded-xl border p-4">
      <div className="flex items-center gap-3">
        <AvatarCircle name={typed.trim() || t('speakerProfileMeBadge')} profileId={id} />
        <TextField
          {...field}
          aria-label={t('speakerProfileMeNamePlaceholder')}
          placeholder={user?.display_name || t('speakerProfileMeNamePlaceholder')}
        />
        <Badge variant="secondary">{t('speakerProfileMeBadge')}</Badge>
      </div>
      <p className="text-muted-foreground text-xs">
        {recordingCount === 0
          ? t('speakerProfileMeEmptyHint')
          : t('speakerProfileStats', { count: recordingCount, minutes: Math.round(totalDuration / 60) })}
      </p>
    </div>
  );
}

export function OtherProfileRow({
  profile: { id, name, recordingCount },
  onManage,
  onDelete,
}: {
  profile: SpeakerProfileSummary;
  /** Opens the linked recordings. */
  onManage: () => void;
  /** Asks first. */
  onDelete: () => void;
}) {
  const { t } = useTranslation('common');
  const [isRenaming, setRenaming] = useState(false);
  // Filled only while `RenameField` is mounted. When the menu closes after Rename, the name in the
  // field gets selected; after the other entries there is no field and `?.` makes the handler do
  // nothing.
  const field = useRef<HTMLInputElement>(null);
  return (
    <li className="flex items-center gap-3 py-2">
      <AvatarCircle name={name} profileId={id} />
      {isRenaming ? (
        <RenameField ref={field} id={id} name={name} onClose={() => setRenaming(false)} />
      ) : (
        <span className="min-w-0 flex-1 truncate text-sm" title={name}>
          {name}
        </span>
      )}
      <span className="shrink-0 text-muted-foreground text-xs tabular-nums">
        {t('speakerProfileRecordingCount', { count: recordingCount })}
      </span>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <ToolButton label={`${name}: ${t('more')}`}>
            <Ellipsis aria-hidden />
          </ToolButton>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" onCloseAutoFocus={() => field.current?.select()}>
          <DropdownMenuItem onSelect={() => setRenaming(true)}>{t('speakerProfileRename')}</DropdownMenuItem>
          <DropdownMenuItem onSelect={onManage}>{t('speakerProfileManageRecordings')}</DropdownMenuItem>
          <DropdownMenuItem variant="destructive" onSelect={onDelete}>
            {t('speakerProfileDelete')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </li>
  );
}

function RenameField({
  ref,
  id,
  name,
  onClose,
}: {
  /**
   * Handed on to the text field, so that the row can select its content from outside.
   */
  ref: Ref<HTMLInputElement>;
  id: string;
  name: string;
  onClose: () => void;
}) {
  const { t } = useTranslation('common');
  const { rename } = useProfileChanges();
  // Runs when the field is left, by Enter, Escape or a click elsewhere, and closes it each time.
  // `rename` is awaited first and resolves once the list has been refreshed, so the row doesn't
  // flash the old name in between. After a failure the field closes as well; `rename` has shown
  // the error by then.
  const { field } = useNameField(name, async (next) => {
    if (next !== '' && next !== name.trim()) await rename(id, next);
    onClose();
    return true;
  });
  return <TextField ref={ref} {...field} aria-label={t('speakerProfileRename')} className="h-8 flex-1" />;
}
