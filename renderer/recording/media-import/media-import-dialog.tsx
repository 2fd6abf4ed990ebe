/*
 * Shows the import dialog, with a switch between YouTube and Instagram and the panel of the chosen
 * site. The panel reports when it is busy; that state is kept above the content, where it blocks
 * closing and locks the tabs. Each panel closes the dialog through onOpenChange.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { TabSwitcher } from '#renderer/kit/tab-switcher.tsx';
import { InstagramImportPanel } from './instagram-import-panel.tsx';
import { InstagramLogoIcon, YoutubeLogoIcon } from './site-logos.tsx';
import { YoutubeImportPanel } from './youtube-import-panel.tsx';

interface MediaImportDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Makes notes of videos and reels on the web. */
export function MediaImportDialog({ open, onOpenChange }: MediaImportDialogProps) {
  // Kept here and not in Content, because the decision whether the dialog may close is made here.
  const [isBusy, setBusy] = useState(false);
  // Opening always passes, closing only when no import is busy. Panels get the plain onOpenChange,
  // so their own closing isn't held up by this check.
  return (
    <Dialog open={open} onOpenChange={(next) => (next || !isBusy) && onOpenChange(next)}>
      <DialogContent showCloseButton={false}>
        <Content isBusy={isBusy} onBusyChange={setBusy} onOpenChange={onOpenChange} />
      </DialogContent>
    </Dialog>
  );
}

/**
 * Translation keys of title and description. The names of the entries are also the keys of the
 * tabs, which the cast in onTabChange relies on.
 */
const SOURCES = {
  youtube: ['youtubeImportTitle', 'youtubeImportDescription'],
  instagram: ['instagramImportTitle', 'instagramImportDescription'],
} as const;

/** Goes away with the closed dialog, which so begins anew. */
function Content({
  isBusy,
  onBusyChange,
  onOpenChange,
}: Pick<MediaImportDialogProps, 'onOpenChange'> & {
  isBusy: boolean;
  onBusyChange: (isBusy: boolean) => void;
}) {
  const { t } = useTranslation('emptyState');
  // Only the chosen panel is mounted, so switching sites discards what was typed in the other.
  const [source, setSource] = useState<keyof typeof SOURCES>('youtube');
  // Only the YouTube panel can change this, to hide the tabs.
  const [showSourceSwitcher, setShowSourceSwitcher] = useState(true);
  const [title, description] = SOURCES[source];
  return (
    <>
      {showSourceSwitcher && (
        <TabSwitcher
          fullWidth
          activeTab={source}
          onTabChange={(key) => setSource(key as keyof typeof SOURCES)}
          tabs={[
            {
              key: 'youtube',
              label: 'YouTube',
              icon: <YoutubeLogoIcon className="size-4" />,
              disabled: isBusy,
            },
            {
              key: 'instagram',
              label: 'Instagram',
              icon: <InstagramLogoIcon className="size-4" />,
              disabled: isBusy,
            },
          ]}
        />
      )}
      <DialogHeader>
        <DialogTitle>{t(title)}</DialogTitle>
        <DialogDescription>{t(description)}</DialogDescription>
      </DialogHeader>
      {source === 'youtube' ? (
        <YoutubeImportPanel
          onOpenChange={onOpenChange}
          onBusyChange={onBusyChange}
          onSourceSwitcherVisibleChange={setShowSourceSwitcher}
        />
      ) : (
        <InstagramImportPanel onOpenChange={onOpenChange} onBusyChange={onBusyChange} />
      )}
    </>
  );
}
