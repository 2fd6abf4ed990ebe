import { ImageOff } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { defaultComponents, type ExtraProps } from 'streamdown';

const LoadedImage = defaultComponents.img;

/**
 * A picture in a text that a model has written. Its address can carry out what the model has read, so only a click loads
 * it.
 */
export function OutsideImage(props: ComponentProps<'img'> & ExtraProps) {
  const { t } = useTranslation('chat');
  const [isWanted, setWanted] = useState(false);
  const { src, alt } = props;
  const address = URL.parse(String(src ?? ''));
  // What is still being written has no address yet.
  if (!address || !/^https?:$/.test(address.protocol)) return alt || null;
  if (isWanted) return <LoadedImage {...props} referrerPolicy="no-referrer" />;
  return (
    <button
      type="button"
      title={address.href}
      onClick={() => setWanted(true)}
      className="my-1 inline-flex max-w-full items-center gap-2 rounded-md border bg-muted/40 px-3 py-2 text-left text-muted-foreground text-sm outline-none hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
    >
      <ImageOff aria-hidden className="size-4 shrink-0" />
      <span className="truncate">
        {alt && `${alt} · `}
        {t('streamdown.loadImage', { host: address.host })}
      </span>
    </button>
  );
}
