import type { ComponentProps } from 'react';
import { defaultComponents, type ExtraProps } from 'streamdown';
import { Picture, WrittenByOthers } from '#renderer/kit/picture.tsx';

/** A picture in a text that a model has written. */
export function OutsideImage({ src, alt, ...props }: ComponentProps<'img'> & ExtraProps) {
  const address = URL.parse(String(src ?? ''));
  // What is still being written has no address yet.
  if (!address || !/^https?:$/.test(address.protocol)) return alt || null;
  return (
    <WrittenByOthers value>
      <Picture {...props} alt={alt} src={address.href} as={defaultComponents.img} />
    </WrittenByOthers>
  );
}
