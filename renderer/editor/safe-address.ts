import { MEDIA_PATH } from '#shared/media-address.ts';
import { LINK_SCHEMES } from '#shared/rich-text/link-schemes.ts';

/**
 * Notes come from elsewhere too: shared, pasted, written by a model. An address in one only works as a link or a
 * picture when it can do nothing else.
 */

function schemeOf(address: string): string | undefined {
  try {
    return new URL(address).protocol.slice(0, -1);
  } catch {
    return undefined;
  }
}

/** The address that a link may open, or nothing. "example.com" without a scheme means the web site. */
export function safeLinkAddress(address: unknown): string | undefined {
  if (typeof address !== 'string' || address.trim() === '') return undefined;
  const trimmed = address.trim();
  const scheme = schemeOf(trimmed);
  if (scheme) return LINK_SCHEMES.includes(scheme) ? trimmed : undefined;
  return /^[^\s/?#:]+\.[^\s/?#:]+/.test(trimmed) && schemeOf(`https://${trimmed}`)
    ? `https://${trimmed}`
    : undefined;
}

const MEDIA_SCHEMES = ['http', 'https', 'blob'];

/** The address that a picture or player may load, or nothing. */
export function safeMediaAddress(address: unknown): string | undefined {
  if (typeof address !== 'string') return undefined;
  if (/^data:(?:image|audio|video)\/(?!svg)/i.test(address)) return address;
  // Served by the program itself.
  if (address.startsWith(MEDIA_PATH)) return address;
  return MEDIA_SCHEMES.includes(schemeOf(address) ?? '') ? address : undefined;
}
