import type { X11 } from './x11.ts';

/** The resolution of texts that desktops without a scale tell. */
const PLAIN_RESOLUTION = 96;

/**
 * How large things are, as the desktop's toolkit sees it. A desktop that scales its windows often tells a resolution of
 * texts that has the factor in it already, so the larger one counts; nothing is ever drawn smaller than it is.
 */
export async function readScaleFactor(x: X11): Promise<number> {
  const [resources, settings] = await Promise.all([
    x.property(x.root, 'RESOURCE_MANAGER'),
    readDesktopSettings(x),
  ]);
  const text = resources?.data.toString('latin1') ?? '';
  const resolution = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(text)?.[1] ?? PLAIN_RESOLUTION);
  const ofTexts = Math.round((resolution / PLAIN_RESOLUTION) * 4) / 4 || 1;
  const ofWindows = Number.parseInt(process.env.GDK_SCALE ?? '', 10) || windowScaleIn(settings);
  return Math.max(1, ofTexts, ofWindows);
}

/** What the desktop's settings service tells every program of the X server, or nothing. */
async function readDesktopSettings(x: X11): Promise<Buffer | undefined> {
  const service = await x.atom('_XSETTINGS_S0');
  const owner = await x.ask<number>((answer) => x.client.GetSelectionOwner(service, answer));
  return owner ? (await x.property(owner, '_XSETTINGS_SETTINGS'))?.data : undefined;
}

const WINDOW_SCALE = 'Gdk/WindowScalingFactor';
const HEADER_BYTES = 12;
const KINDS = { number: 0, text: 1, colour: 2 };

/** The settings are a list of records: kind, name, serial number, value, each padded to four bytes. */
export function windowScaleIn(settings: Buffer | undefined): number {
  if (!settings || settings.length < HEADER_BYTES) return 1;
  const isBigEndian = settings[0] === 1;
  const number = (at: number) => (isBigEndian ? settings.readInt32BE(at) : settings.readInt32LE(at));
  const padded = (length: number) => Math.ceil(length / 4) * 4;
  try {
    let at = HEADER_BYTES;
    for (let left = number(8); left > 0; left--) {
      const kind = settings[at];
      const nameLength = isBigEndian ? settings.readUInt16BE(at + 2) : settings.readUInt16LE(at + 2);
      const name = settings.toString('latin1', at + 4, at + 4 + nameLength);
      at += 4 + padded(nameLength) + 4;
      if (name === WINDOW_SCALE && kind === KINDS.number) return number(at);
      at += kind === KINDS.text ? 4 + padded(number(at)) : kind === KINDS.colour ? 8 : 4;
    }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error;
    console.warn('[Desktop] The settings of the desktop end in the middle.');
  }
  return 1;
}
