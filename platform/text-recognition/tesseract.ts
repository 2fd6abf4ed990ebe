import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { TextRecognition } from './text-recognition.ts';

/** The names that tesseract gives to languages. It reads those whose data is installed. */
const NAMES: Readonly<Record<string, string>> = {
  ...{ ko: 'kor', ja: 'jpn', 'zh-Hans': 'chi_sim', 'zh-Hant': 'chi_tra', en: 'eng', de: 'deu', es: 'spa' },
  ...{ fr: 'fra', it: 'ita', pt: 'por', nl: 'nld', pl: 'pol', ru: 'rus', uk: 'ukr', tr: 'tur', vi: 'vie' },
  ...{ id: 'ind', ms: 'msa', th: 'tha', ar: 'ara', he: 'heb', fa: 'fas', hi: 'hin', bn: 'ben', ta: 'tam' },
  ...{ sv: 'swe', da: 'dan', no: 'nor', fi: 'fin', cs: 'ces', sk: 'slk', hu: 'hun', ro: 'ron', bg: 'bul' },
  ...{ hr: 'hrv', sr: 'srp', sl: 'slv', el: 'ell', ca: 'cat', lt: 'lit', lv: 'lav', et: 'est', ur: 'urd' },
};

const LAYOUT = [
  // One column of letters of all sizes: with its own guess it misses most of a Korean slide with large letters.
  ...['--psm', '4'],
  // Pictures come without a resolution, and a wrong guess would cost small letters.
  ...['--dpi', '150'],
];
const LONGEST_OUTPUT = 16 * 1024 * 1024;

const run = promisify(execFile);
let installed: Promise<ReadonlySet<string>> | null = null;

async function listInstalled(): Promise<ReadonlySet<string>> {
  try {
    const { stdout } = await run('tesseract', ['--list-langs']);
    return new Set(stdout.split('\n').map((line) => line.trim()));
  } catch (error) {
    console.warn('[TextRecognition] Text in pictures cannot be read:', (error as Error).message);
    installed = null;
    return new Set();
  }
}

async function namesOf(languages: readonly string[]): Promise<string[]> {
  installed ??= listInstalled();
  const readable = await installed;
  return languages.map((language) => NAMES[language] ?? '').filter((name) => readable.has(name));
}

export const textRecognition: TextRecognition = {
  async recognizeText(image, languages) {
    const names = await namesOf(languages);
    if (names.length === 0) throw new Error(`No text can be read in ${languages.join(', ')}`);
    const reading = run('tesseract', ['stdin', 'stdout', '-l', names.join('+'), ...LAYOUT], {
      maxBuffer: LONGEST_OUTPUT,
      // More threads hardly make a page faster, and keep the whole machine busy.
      env: { ...process.env, OMP_THREAD_LIMIT: '1' },
    });
    // It may end before it has read everything; the exit tells why.
    reading.child.stdin?.on('error', () => {});
    reading.child.stdin?.end(image);
    const { stdout } = await reading;
    return stdout
      .split(/[\n\f]/)
      .map((line) => line.trim())
      .filter(Boolean);
  },
  isLanguageSupported: async (language) => (await namesOf([language])).length > 0,
};
