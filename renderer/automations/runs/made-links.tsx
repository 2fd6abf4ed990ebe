/*
 * Turns the addresses a run has made into a row of labelled buttons that open outside the app.
 * Each address is classified first, which decides the logo and the wording.
 */
import { ArrowUpRight } from 'lucide-react';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { ServiceMark } from '#renderer/kit/service-mark.tsx';
import { madeThing } from './made-thing.ts';

/** Leads to what a run has made, in the browser. */
export function MadeLinks({ urls, className }: { urls: readonly string[]; className?: string }) {
  const t = useTextLookup('common');
  if (urls.length === 0) return null;
  return (
    <div className={cn('flex flex-wrap gap-x-3 gap-y-1', className)}>
      {urls.map((url) => {
        // `name` is a text key only when `service` is set; otherwise it is shown untranslated.
        const { service, name, number } = madeThing(url);
        // A GitHub address ending in `/pull/12` gives the translated name followed by "#12". An
        // unknown host gives just its host name, as the filter drops the missing number.
        const label = [service ? t(name) : name, number && `#${number}`].filter(Boolean).join(' ');
        return (
          <button
            key={url}
            type="button"
            title={label}
            onClick={() => void api.app.openExternal(url)}
            className="flex min-w-0 items-center gap-1 rounded-sm text-muted-foreground text-xs outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
          >
            {service && <ServiceMark service={service} className="size-3.5" />}
            <span className="truncate">{label}</span>
            <ArrowUpRight aria-hidden className="size-3 shrink-0" />
          </button>
        );
      })}
    </div>
  );
}
