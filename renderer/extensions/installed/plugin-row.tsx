/*
 * Draws one installed plugin with its icon, texts, version, a menu for removing it and a switch.
 * It keeps no state of its own: the switch shows plugin.enabled and reports the wanted position to
 * the parent, and moves only once the parent passes a changed plugin.
 */
import { MoreHorizontal } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#renderer/kit/dropdown-menu.tsx';
import { Switch } from '#renderer/kit/switch.tsx';
import { pluginIconUrl } from '#shared/plugins/icon.ts';
import { type InstalledPluginInfo, resolveLocalizedField } from '#shared/plugins/marketplace.ts';
import { MarketplaceIcon } from '../marketplace/marketplace-icon.tsx';

export function PluginRow({
  plugin,
  isPending,
  onToggle,
  onRemove,
}: {
  plugin: InstalledPluginInfo;
  /**
   * Locks the switch while an earlier change is under way; the menu stays usable.
   */
  isPending: boolean;
  /**
   * Gets the position that the user wants, not the present one.
   */
  onToggle: (isOn: boolean) => void;
  /**
   * Called as soon as the menu item is chosen. Nothing is asked here, so a confirmation is the
   * caller's task.
   */
  onRemove: () => void;
}) {
  const { t, i18n } = useTranslation('layout');
  // A plugin may lack a description; the empty string then stands in as the fallback, and an empty
  // result leaves the paragraph out.
  const textOf = (field: 'name' | 'description') =>
    resolveLocalizedField(plugin.locales, i18n.language, field, plugin[field] ?? '');
  const [name, description] = [textOf('name'), textOf('description')];
  return (
    <li className="group flex items-center gap-3 rounded-xl border bg-card p-3">
      <MarketplaceIcon icon={pluginIconUrl(plugin)} className="size-10" />
      <div className="min-w-0 flex-1">
        <p className="flex min-w-0 items-baseline gap-2">
          <span className="truncate font-medium text-sm">{name}</span>
          <span className="shrink-0 text-muted-foreground text-xs">v{plugin.version}</span>
        </p>
        {description && <p className="line-clamp-2 text-muted-foreground text-xs">{description}</p>}
      </div>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label={`${t('plugins.more')}: ${name}`}
            className="opacity-0 focus-visible:opacity-100 group-hover:opacity-100 data-[state=open]:opacity-100"
          >
            <MoreHorizontal aria-hidden />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem variant="destructive" onSelect={onRemove}>
            {t('plugins.remove')}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <Switch
        aria-label={`${t(plugin.enabled ? 'plugins.disablePlugin' : 'plugins.enablePlugin')}: ${name}`}
        checked={plugin.enabled}
        disabled={isPending}
        onCheckedChange={onToggle}
      />
    </li>
  );
}
