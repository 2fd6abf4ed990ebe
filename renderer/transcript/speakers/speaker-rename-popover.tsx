/*
 * Shows a popover in which a typed text both filters the known voice profiles and serves as the
 * new name. Opening it reads the profiles; a choice then assigns an existing profile, creates one
 * and assigns it, renames the speaker for the note alone, or takes the name away. These choices
 * run through finish, which tells the caller on success and closes the popover. The profile calls
 * go to the account's data API, the plain rename to the caller's onRename.
 */
import { Settings2, UserPlus } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SpeakerProfileSummary, SpeakerRecognitionState } from '#bridge/contract/speaker-profiles.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { openSettingsDialog } from '#renderer/foundation/settings/open-settings.ts';
import { Badge } from '#renderer/kit/badge.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { Command, CommandGroup, CommandInput, CommandItem, CommandList } from '#renderer/kit/command.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { Separator } from '#renderer/kit/separator.tsx';
import { cutText } from '#shared/texts/cut-text.ts';
import { MAX_SPEAKER_NAME_LENGTH } from '#shared/transcript/speaker-settings.ts';
import { initial } from '../view/rows.ts';
import { getProfileColor } from './speaker-color.ts';

type Suggestion = SpeakerRecognitionState['suggestions'][number];

/**
 * Hidden from screen readers, as the full name stands next to it. The colour comes from the
 * profile's id, so a renamed profile keeps it.
 */
function ProfileBadge({ id, name }: { id: string; name: string }) {
  return (
    <span
      aria-hidden
      className="grid size-5 shrink-0 place-items-center rounded-full font-medium text-[11px]"
      style={getProfileColor(id)}
    >
      {initial(name)}
    </span>
  );
}

/** Names a speaker: for this note alone, or as somebody whose voice is known over notes. */
export function SpeakerRenamePopover({
  speakerId,
  customName,
  noteId,
  suggestion,
  onRename,
  onRecognitionChanged,
  children,
}: {
  speakerId: string;
  customName: string | undefined;
  noteId: string | null;
  suggestion: Suggestion | undefined;
  /** Null takes the name away. */
  onRename: (speakerId: string, name: string | null) => Promise<void>;
  /**
   * Called after each choice that succeeded, a plain rename included, and before the popover
   * closes.
   */
  onRecognitionChanged?: () => void;
  /** The control that it opens from. */
  children: ReactNode;
}) {
  const { t } = useTranslation('transcript');
  const { speakerProfiles } = useAccountDataApi();
  const [isOpen, setIsOpen] = useState(false);
  const [query, setQuery] = useState('');
  // Keeps the last list until a new one arrives, so reopening shows the earlier profiles first.
  const [profiles, setProfiles] = useState<readonly SpeakerProfileSummary[]>([]);

  // Handles only what the popover itself asks for; finish and the settings button set isOpen
  // directly.
  const changeOpen = (open: boolean) => {
    setIsOpen(open);
    if (!open) return;
    // Each opening starts with an empty field and so with the whole list.
    setQuery('');
    // Read on each opening, since profiles may have changed in the meantime. A failed read is only
    // logged; naming for this note alone doesn't need the list.
    speakerProfiles
      .list()
      .then(setProfiles)
      .catch((error) => console.error('[SpeakerRename] Could not read the profiles:', error));
  };

  // The trimmed text becomes the name, its lower-case form serves only for comparing. Typing " Ann
  // " gives the name Ann and the wanted text ann: a profile Anna is listed but is no exact match,
  // so creating Ann is still offered, while a profile ANN would withdraw that offer.
  const name = query.trim();
  const wanted = name.toLowerCase();
  // Profiles with a blank name would be rows without a label.
  const named = profiles.filter((profile) => profile.name.trim() !== '');
  // The filter of Command is switched off, so this decides what is listed. An empty text is
  // contained in every name and lists them all.
  const shown = named.filter((profile) => profile.name.toLowerCase().includes(wanted));
  const hasExactMatch = named.some((profile) => profile.name.trim().toLowerCase() === wanted);

  /** Stays open when it fails, so that it can be tried again. */
  const finish = (work: () => Promise<unknown>) => async () => {
    try {
      await work();
    } catch (error) {
      console.error('[SpeakerRename] Failed:', error);
      // Returning here skips the notice and the closing below.
      return;
    }
    onRecognitionChanged?.();
    setIsOpen(false);
  };
  // Called while drawing: it does no work yet but gives back the handler for one row.
  const assign = (profileId: string) =>
    finish(async () => {
      if (noteId !== null) await speakerProfiles.assignToSpeaker(noteId, speakerId, profileId);
    });
  const createAndAssign = finish(async () => {
    if (noteId === null) return;
    // The assignment needs the id of the new profile, so the two calls run one after the other.
    const created = await speakerProfiles.create(cutText(name, MAX_SPEAKER_NAME_LENGTH, ''));
    await speakerProfiles.assignToSpeaker(noteId, speakerId, created.id);
  });

  return (
    <Popover open={isOpen} onOpenChange={changeOpen}>
      <PopoverTrigger asChild>{children}</PopoverTrigger>
      <PopoverContent align="start" className="w-72 p-0">
        <Command label={t('renameSpeaker')} shouldFilter={false}>
          <CommandInput
            value={query}
            onValueChange={setQuery}
            maxLength={MAX_SPEAKER_NAME_LENGTH}
            placeholder={t('speakerRenameSearchPlaceholder')}
          />
          <CommandList>
            {suggestion && (
              <CommandGroup heading={<GroupHeading>{t('speakerRenameSuggestionGroup')}</GroupHeading>}>
                <CommandItem value="suggestion" onSelect={assign(suggestion.profileId)}>
                  <ProfileBadge id={suggestion.profileId} name={suggestion.profileName} />
                  <span className="truncate">{suggestion.profileName}</span>
                  <Badge variant="secondary" className="ml-auto">
                    {t('speakerRenameVoiceMatch')}
                  </Badge>
                </CommandItem>
              </CommandGroup>
            )}
            {shown.length > 0 && (
              <CommandGroup heading={<GroupHeading>{t('speakerRenameProfilesGroup')}</GroupHeading>}>
                {shown.map((profile) => (
                  <CommandItem key={profile.id} value={profile.id} onSelect={assign(profile.id)}>
                    <ProfileBadge id={profile.id} name={profile.name} />
                    <span className="truncate">{profile.name}</span>
                    {profile.isMe && (
                      <Badge variant="secondary" className="ml-auto">
                        {t('speakerRenameMeBadge')}
                      </Badge>
                    )}
                  </CommandItem>
                ))}
              </CommandGroup>
            )}
            {(suggestion || shown.length > 0) && <Separator className="my-1" />}
            <CommandGroup>
              {wanted !== '' && !hasExactMatch && (
                <CommandItem value="create" onSelect={createAndAssign}>
                  <UserPlus className="text-muted-foreground" aria-hidden />
                  {t('speakerRenameCreateProfile', { name })}
                </CommandItem>
              )}
              <CommandItem
                value="this-note"
                disabled={wanted === ''}
                onSelect={finish(() => onRename(speakerId, name))}
              >
                {t('speakerRenameThisNoteOnly')}
              </CommandItem>
              {customName && (
                <CommandItem value="reset" onSelect={finish(() => onRename(speakerId, null))}>
                  {t('resetSpeakerName')}
                </CommandItem>
              )}
            </CommandGroup>
          </CommandList>
          <div className="border-t p-1">
            <Button
              variant="ghost"
              size="sm"
              className="w-full justify-start font-normal"
              onClick={() => {
                // The popover's open state is its own, so opening the settings wouldn't by itself
                // reset it.
                setIsOpen(false);
                openSettingsDialog('speakers');
              }}
            >
              <Settings2 className="text-muted-foreground" aria-hidden />
              {t('speakerRenameManageProfiles')}
            </Button>
          </div>
        </Command>
      </PopoverContent>
    </Popover>
  );
}

function GroupHeading({ children }: { children: string }) {
  return <span className="block px-2 pt-1.5 pb-1 font-medium text-muted-foreground text-xs">{children}</span>;
}
