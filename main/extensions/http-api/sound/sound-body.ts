import { MAX_SOUND_BODY_BYTES } from '../constants.ts';

const QUOTE = 0x22;
const BACKSLASH = 0x5c;
/** Enough for the sound's name and what may stand around it. */
const LOOK_BACK = 64;
const BEFORE_SOUND = /[{,]\s*"audio"\s*:\s*$/;

/**
 * Takes a JSON body apart while it arrives. An hour of sound is a text of 300 MB; read in one piece it would be in memory
 * four times.
 */
export class SoundBody {
  readonly #sound = new ArrayBuffer(0, { maxByteLength: MAX_SOUND_BODY_BYTES });
  /** The JSON with an empty text in the place of the sound. */
  #rest = '';
  #state: 'between' | 'text' | 'sound' = 'between';
  #isEscaped = false;
  /** What came of the sound's text and can't be decoded before more has come. */
  #undecoded = '';

  add(piece: Uint8Array): void {
    const bytes = Buffer.from(piece.buffer, piece.byteOffset, piece.length);
    let at = 0;
    while (at < bytes.length) {
      if (this.#state === 'sound') {
        const end = bytes.indexOf(QUOTE, at);
        this.#decode(bytes.toString('latin1', at, end < 0 ? bytes.length : end));
        if (end < 0) return;
        at = end;
        this.#state = 'text';
      }
      at = this.#readRest(bytes, at);
    }
  }

  /** Up to where the sound begins, or the piece ends. */
  #readRest(bytes: Buffer, start: number): number {
    let at = start;
    while (at < bytes.length && this.#state !== 'sound') {
      const byte = bytes[at++];
      if (this.#isEscaped) this.#isEscaped = false;
      else if (byte === BACKSLASH) this.#isEscaped = true;
      else if (byte === QUOTE && this.#state === 'text') this.#state = 'between';
      else if (byte === QUOTE) {
        const before = (this.#rest + bytes.toString('latin1', start, at - 1)).slice(-LOOK_BACK);
        this.#state = BEFORE_SOUND.test(before) ? 'sound' : 'text';
      }
    }
    this.#rest += bytes.toString('latin1', start, at);
    return at;
  }

  #decode(text: string): void {
    let known = this.#undecoded + text;
    // Some programs write "\/" for a slash, and break long lines.
    const cut = known.endsWith('\\') ? known.length - 1 : known.length;
    const held = known.slice(cut);
    known = known.slice(0, cut);
    if (known.includes('\\')) known = known.replaceAll(/\\[nr]/g, '').replaceAll('\\/', '/');
    const whole = known.length - (known.length % 4);
    this.#undecoded = known.slice(whole) + held;
    this.#keep(known.slice(0, whole));
  }

  #keep(text: string): void {
    const decoded = Buffer.from(text, 'base64');
    const length = this.#sound.byteLength;
    this.#sound.resize(length + decoded.length);
    new Uint8Array(this.#sound, length).set(decoded);
  }

  /** Throws when the body is no JSON. Bytes at the end that make no sample don't count. */
  finish(): { sound: ArrayBuffer; fields: unknown } {
    this.#keep(this.#undecoded);
    const { byteLength } = this.#sound;
    const whole = byteLength - (byteLength % Float32Array.BYTES_PER_ELEMENT);
    const fields: unknown = JSON.parse(Buffer.from(this.#rest, 'latin1').toString('utf8'));
    return { sound: this.#sound.transferToFixedLength(whole), fields };
  }
}
