/*
 * Draws one marketplace plugin as a card that can be pressed as a whole, with a smaller button
 * inside that installs the plugin or, once installed, opens it. Because the two targets are
 * nested, clicks and keys of the button must be kept from counting as a press of the card. The
 * card holds no state; the parent says what is installed or being installed.
 */
import { Download, ExternalLink } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Badge } from '#renderer/kit/badge.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { type PluginMarketplaceEntry, resolveLocalizedField } from '#shared/plugins/marketplace.ts';
import { downloadsText } from '#shared/texts/plugin-texts.ts';
import { MarketplaceIcon } from './marketplace-icon.tsx';

export function MarketplaceCard({
  plugin,
  installed,
  installing,
  onOpen,
  onInstall,
  onLaunch,
  retiring = false,
}: {
  plugin: PluginMarketplaceEntry;
  installed: boolean;
  /**
   * Counts only while installed is false: then the button is locked and shows a spinner. Once
   * installed is true, the button can be pressed whatever this says.
   */
  installing: boolean;
  /** The card was pressed. */
  onOpen: () => void;
  /** Its button was. */
  onInstall: () => void;
  /**
   * Called in place of onInstall when the plugin is installed.
   */
  onLaunch: () => void;
  /** It will soon be gone from the marketplace. */
  retiring?: boolean;
}) {
  const { t, i18n } = useTranslation('layout');
  const lookup = useTextLookup('layout');
  const textOf = (field: 'name' | 'description') =>
    resolveLocalizedField(plugin.locales, i18n.language, field, plugin[field]);
  // A retiring plugin shows the hint in place of its own description.
  const description = retiring ? t('plugins.retiringHint') : textOf('description');
  const ButtonIcon = installed ? ExternalLink : Download;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button can't hold another one
    <div
      role="button"
      tabIndex={0}
      onClick={onOpen}
      onKeyDown={(event) => {
        // Key presses on the inner button bubble up to here. Without the comparison of targets,
        // Enter on that button would open the card as well.
        if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
        // Keeps the space bar from scrolling the page, as it would on an element that is no real
        // button.
        event.preventDefault();
        onOpen();
      }}
      className="flex min-h-20 items-center gap-3 rounded-xl border bg-card p-3 outline-none transition-colors hover:bg-accent/60 focus-visible:ring-2 focus-visible:ring-ring"
    >
      <MarketplaceIcon icon={plugin.icon} className="size-10" />
      <div className={cn('min-w-0 flex-1', retiring && 'opacity-60')}>
        <div className="flex items-center gap-2">
          <span className="truncate font-medium text-sm">{textOf('name')}</span>
          {retiring && <Badge variant="outline">{t('plugins.retiring')}</Badge>}
        </div>
        {description && <p className="line-clamp-2 text-muted-foreground text-xs">{description}</p>}
        {!installed && (
          <p className="text-muted-foreground text-xs tabular-nums">
            {downloadsText(plugin.downloads, lookup, i18n.language)}
          </p>
        )}
      </div>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={t(installed ? 'plugins.open' : 'plugins.install')}
        disabled={!installed && installing}
        onClick={(event) => {
          // Otherwise the click would go on to the card and call onOpen too.
          event.stopPropagation();
          if (installed) onLaunch();
          else onInstall();
        }}
      >
        {installing && !installed ? <Spinner /> : <ButtonIcon aria-hidden />}
      </Button>
    </div>
  );
}
