/*
 * Draws one plugin's page in a dialog, along with the button that installs or opens it. The record
 * is fetched over the bridge by plugin id; until it arrives the dialog holds a spinner, then the
 * body is drawn from it. Whether the plugin is installed or being installed isn't part of that
 * record: the caller owns both flags and hands them down, so the button follows the caller's state
 * without another fetch. Clicks go the other way, up to the caller with the plugin's id.
 */
import { useQuery } from '@tanstack/react-query';
import { Download, ExternalLink, ShieldCheck } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Badge } from '#renderer/kit/badge.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { Dialog, DialogContent, DialogTitle } from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import {
  type PluginMarketplaceDetail as PluginDetail,
  resolveLocalizedField,
} from '#shared/plugins/marketplace.ts';
import { MarketplaceIcon } from './marketplace-icon.tsx';

/**
 * Both flags may be true at once, and then installed decides.
 */
interface InstallProps {
  installed: boolean;
  installing: boolean;
}

/**
 * Checks installed first, so a plugin with installed and installing both true gets the open
 * button, which isn't disabled. Otherwise the same button serves before and during an
 * installation, with the icon and words changing.
 */
export function InstallButton({
  installed,
  installing,
  onInstall,
  onLaunch,
}: InstallProps & { onInstall: () => void; onLaunch: () => void }) {
  const { t } = useTranslation('layout');
  if (installed) {
    return (
      <Button className="w-full" onClick={onLaunch}>
        <ExternalLink aria-hidden />
        {t('plugins.open')}
      </Button>
    );
  }
  // Being disabled while installing keeps a second click from starting the same installation
  // again.
  return (
    <Button className="w-full" disabled={installing} onClick={onInstall}>
      {installing ? <Spinner /> : <Download aria-hidden />}
      {t(installing ? 'plugins.installing' : 'plugins.install')}
    </Button>
  );
}

/** All that the marketplace tells of a plugin; open as long as it is drawn. */
export function PluginMarketplaceDetail({
  pluginId,
  onClose,
  ...props
}: InstallProps & {
  pluginId: string;
  onInstall: (pluginId: string) => void;
  onLaunch: (pluginId: string) => void;
  onClose: () => void;
}) {
  const { t } = useTranslation('layout');
  // The id is part of the key, so another plugin is another query and can't be drawn with the
  // former one's data.
  const { data } = useQuery({
    queryKey: ['plugin-detail', pluginId],
    // Read at each opening: an old one would tell old permissions.
    gcTime: 0,
    // The failure is logged and then thrown on, because the query must count as failed; swallowing
    // the error would end the function with undefined as its result.
    queryFn: async () => {
      try {
        return await api.pluginMarketplace.getDetail(pluginId);
      } catch (error) {
        console.error('Failed to load plugin detail:', error);
        throw error;
      }
    },
  });
  // The dialog has no open state of its own. A wish to close it is passed to onClose, and it goes
  // away when the caller stops drawing this component. Both branches hold a title, so that the
  // dialog has a name for screen readers while it is still loading.
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="max-h-[85vh]" aria-describedby={undefined}>
        {data ? (
          <Detail detail={data} {...props} />
        ) : (
          <div className="grid h-40 place-items-center">
            <DialogTitle className="sr-only">{t('plugins.detailLoading')}</DialogTitle>
            <Spinner />
          </div>
        )}
      </DialogContent>
    </Dialog>
  );
}

const HEADING = 'mb-2 font-semibold text-sm';

/** "notes:read" as words; the codes are those of the plugin's own manifest. */
const pluginPermissionLabel = (permission: string) => permission.replace(/[:._-]+/g, ' ');

/**
 * Is drawn only once the record is there, so it needs no loading case. Permission codes are turned
 * into words for display alone: "files.read_write" becomes "files read write", while the raw code
 * stays the key of its row.
 */
function Detail({
  detail,
  installed,
  installing,
  onInstall,
  onLaunch,
}: InstallProps & {
  detail: PluginDetail;
  onInstall: (pluginId: string) => void;
  onLaunch: (pluginId: string) => void;
}) {
  const { t, i18n } = useTranslation('layout');
  // The defaults stand in for lists that are left out: no screenshots drops that section, and no
  // permissions leads to the words that say so.
  const { id, locales, screenshots = [], permissions = [] } = detail;
  // Hands over the plugin's own field for the current language to be resolved against, with ''
  // where the field is missing. An empty result hides the paragraph or section that would have
  // shown it.
  const textOf = (field: 'name' | 'description' | 'longDescription') =>
    resolveLocalizedField(locales, i18n.language, field, detail[field] ?? '');
  const description = textOf('description');
  const about = textOf('longDescription');
  return (
    <>
      <header className="flex items-center gap-4 pr-6">
        <MarketplaceIcon icon={detail.icon} className="size-14" />
        <div className="min-w-0">
          <DialogTitle className="truncate">{textOf('name')}</DialogTitle>
          <p className="flex flex-wrap items-center gap-x-2 text-muted-foreground text-xs">
            {detail.author && <span>{detail.author}</span>}
            <span>
              {t('plugins.detailVersion')} {detail.version}
            </span>
            <span>
              {detail.downloads} {t('plugins.downloads')}
            </span>
            {detail.category && <Badge variant="outline">{detail.category}</Badge>}
          </p>
        </div>
      </header>
      <InstallButton
        installed={installed}
        installing={installing}
        onInstall={() => onInstall(id)}
        onLaunch={() => onLaunch(id)}
      />
      {description && <p className="select-text text-sm">{description}</p>}
      {screenshots.length > 0 && (
        <section>
          <h3 className={HEADING}>{t('plugins.screenshots')}</h3>
          <div className="flex gap-2 overflow-x-auto">
            {screenshots.map((address) => (
              <img key={address} src={address} alt="" className="h-44 rounded-lg border" />
            ))}
          </div>
        </section>
      )}
      {about && (
        <section>
          <h3 className={HEADING}>{t('plugins.aboutSection')}</h3>
          <p className="select-text whitespace-pre-wrap text-muted-foreground text-sm">{about}</p>
        </section>
      )}
      <section className="text-muted-foreground text-sm">
        <h3 className={`${HEADING} text-foreground`}>{t('plugins.permissions')}</h3>
        {permissions.length === 0 && t('plugins.noPermissions')}
        {permissions.map((permission) => (
          <p key={permission} className="flex items-center gap-2">
            <ShieldCheck className="size-4 shrink-0" aria-hidden />
            {pluginPermissionLabel(permission)}
          </p>
        ))}
      </section>
    </>
  );
}
