import { Languages, Settings, SunMoon, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { type Theme, useTheme } from '#renderer/foundation/settings/theme-provider.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { SidebarMenuButton } from '#renderer/kit/sidebar.tsx';
import { WRITTEN_LANGUAGES } from '#resources/texts/resources.ts';
import { DeletedNotesDialog } from '../note-actions/deleted-notes-dialog.tsx';

const THEMES = { system: 'themeSystem', light: 'themeLight', dark: 'themeDark' } as const;

/** The foot of the sidebar: how Orvo looks, its language, and the notes that were deleted. */
export function SidebarAccountSettingsMenu() {
  const { t } = useTranslation('common');
  const { theme, setTheme } = useTheme();
  const { currentLanguage, changeLanguage, languageNames } = useLanguage();
  const [showsDeletedNotes, setShowsDeletedNotes] = useState(false);

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <SidebarMenuButton>
            <Settings aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
            {t('settings')}
          </SidebarMenuButton>
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" align="start" className="min-w-56">
          <DropdownMenuSub>
            <DropdownMenuSubTrigger>
              <SunMoon aria-hidden />
              {t('theme')}
            </DropdownMenuSubTrigger>
            <DropdownMenuSubContent>
              <DropdownMenuRadioGroup value={theme} onValueChange={(value) => setTheme(value as Theme)}>
                {Object.entries(THEMES).map(([value, text]) => (
                  <DropdownMenuRadioItem key={value} value={value}>
                    {t(text)}
                  </DropdownMenuRadioItem>
                ))}
              </DropdownMenuRadioGroup>
            </DropdownMenuSubContent>
          </DropdownMenuSub>
          <DropdownMenuSub>
            <DropdownMenuSubTrigger>
              <Languages aria-hidden />
              {t('language')}
            </DropdownMenuSubTrigger>
            <DropdownMenuSubContent>
              <DropdownMenuRadioGroup value={currentLanguage} onValueChange={changeLanguage}>
                {WRITTEN_LANGUAGES.map((code) => (
                  <DropdownMenuRadioItem key={code} value={code} lang={code}>
                    {languageNames[code]}
                  </DropdownMenuRadioItem>
                ))}
              </DropdownMenuRadioGroup>
            </DropdownMenuSubContent>
          </DropdownMenuSub>
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={() => setShowsDeletedNotes(true)}>
            <Trash2 aria-hidden />
            {t('noteTrash.title')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <DeletedNotesDialog open={showsDeletedNotes} onOpenChange={setShowsDeletedNotes} />
    </>
  );
}
