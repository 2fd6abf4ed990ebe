import type { Clipboard, ClipboardContent } from '../desktop.ts';
import { SelectionOwner } from './selection-owner.ts';
import { SelectionReader } from './selection-reader.ts';
import type { X11 } from './x11.ts';

const UTF8_TEXT = 'UTF8_STRING';

/** Questions to the owner, not content. */
const NO_CONTENT = new Set(['TARGETS', 'MULTIPLE', 'TIMESTAMP', 'SAVE_TARGETS', 'DELETE']);
/** Other names and encodings of the same text, which every owner of it derives. */
const SAME_TEXT = new Set(['TEXT', 'COMPOUND_TEXT', 'STRING', 'text/plain', 'text/plain;charset=utf-8']);

export interface ClipboardOfProgram extends Clipboard {
  /** Leaves the content to the desktop's clipboard manager, where there is one, and lets go of it. */
  close(): Promise<void>;
}

export function createClipboard(x: X11): ClipboardOfProgram {
  const reader = new SelectionReader(x);
  const owner = new SelectionOwner(x, reader);

  async function snapshot(): Promise<ClipboardContent> {
    const own = owner.content;
    if (own) return { formats: own };
    const offered = (await reader.formats()).filter((format) => !NO_CONTENT.has(format));
    const formats = new Map<string, Uint8Array>();
    for (const format of offered) {
      if (SAME_TEXT.has(format) && offered.includes(UTF8_TEXT)) continue;
      // Programs offer one picture in up to a dozen encodings, each made when asked for; all readers take PNG.
      if (/^image\//.test(format) && format !== 'image/png' && offered.includes('image/png')) continue;
      const bytes = await reader.read(format);
      if (bytes) formats.set(format, bytes);
    }
    return { formats };
  }

  async function restore({ formats }: ClipboardContent): Promise<void> {
    if (formats.size === 0) await owner.clear();
    else await owner.own(formats);
  }

  return {
    snapshot,
    restore,
    async readText() {
      const bytes = owner.content?.get(UTF8_TEXT) ?? (await reader.read(UTF8_TEXT));
      if (bytes) return Buffer.from(bytes).toString('utf8');
      // Very old programs know Latin-1 only.
      return Buffer.from((await reader.read('STRING')) ?? []).toString('latin1');
    },
    writeText: (text) => restore({ formats: new Map([[UTF8_TEXT, Buffer.from(text)]]) }),
    close: () => owner.close(),
  };
}
