import { ImageDown } from 'lucide-react';
import {
  type ComponentProps,
  createContext,
  type ElementType,
  useContext,
  useSyncExternalStore,
} from 'react';
import { useTranslation } from 'react-i18next';
import { cn } from './class-names.ts';

/**
 * Around a text that a model or somebody else has written. A picture's address tells its server whatever was put into
 * it, and a line hidden in a note can make a model put the user's data there: so pictures from outside load only on a
 * click, once the user has seen where they come from.
 */
export const WrittenByOthers = createContext(false);

const STORAGE_KEY = 'loaded-pictures';
const MOST_REMEMBERED = 500;

/** What was loaded once tells its server nothing new, so nobody is asked again. */
let allowed: ReadonlySet<string> = new Set(readAllowed());
const listeners = new Set<() => void>();

function readAllowed(): string[] {
  try {
    const stored: unknown = JSON.parse(globalThis.localStorage?.getItem(STORAGE_KEY) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

/** By a click, or because the user put it there. */
export function allowPictures(addresses: readonly string[]): void {
  const added = addresses.filter((address) => outsidePlace(address) && !allowed.has(address));
  if (added.length === 0) return;
  allowed = new Set([...allowed, ...added].slice(-MOST_REMEMBERED));
  try {
    globalThis.localStorage?.setItem(STORAGE_KEY, JSON.stringify([...allowed]));
  } catch (error) {
    console.warn('[Pictures] The permission holds only for now:', error);
  }
  for (const tell of listeners) tell();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Nothing for a picture of Orvo's own, or one that the text itself holds. */
function outsidePlace(address: string): string | undefined {
  const here = new URL(globalThis.location?.href ?? 'http://orvo.localhost');
  const url = URL.parse(address, here);
  return url && /^https?:$/.test(url.protocol) && url.origin !== here.origin ? url.host : undefined;
}

interface PictureProps extends Omit<ComponentProps<'img'>, 'src'> {
  src?: string;
  /** What draws it once it may load. */
  as?: ElementType;
}

/** An `img`, to be used wherever a text's pictures are drawn. */
export function Picture({ src, as: Image = 'img', ...props }: PictureProps) {
  const isOthers = useContext(WrittenByOthers);
  const known = useSyncExternalStore(
    subscribe,
    () => allowed,
    () => allowed,
  );
  const place = isOthers && src && !known.has(src) ? outsidePlace(src) : undefined;
  if (src && place) return <WaitingPicture address={src} place={place} />;
  return <Image {...props} referrerPolicy="no-referrer" src={src} />;
}

function WaitingPicture({ address, place }: { address: string; place: string }) {
  const { t } = useTranslation('common');
  return (
    <button
      type="button"
      title={address}
      onClick={() => allowPictures([address])}
      className={cn(
        'inline-flex max-w-full items-center gap-3 rounded-md border border-dashed px-3 py-2 text-left text-sm',
        'outline-none hover:bg-muted focus-visible:ring-2 focus-visible:ring-ring',
      )}
    >
      <ImageDown className="size-5 shrink-0 text-muted-foreground" aria-hidden />
      <span className="grid min-w-0">
        <span>{t('loadPictureFrom', { place })}</span>
        <span className="truncate text-muted-foreground text-xs">{address}</span>
      </span>
    </button>
  );
}
