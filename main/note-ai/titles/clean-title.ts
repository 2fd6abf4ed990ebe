import { cutText } from '#shared/texts/cut-text.ts';
import { MAX_NOTE_TITLE_LENGTH } from './title-prompt.ts';

/** Small models put all sorts of things around a title. */

/** "<|channel|>", "<end_of_turn>" and their like. */
const SPECIAL_TOKEN = /<\|[^|>]*\|?>|<\/?[a-z]+_[a-z_]+>|<\/?s>/gi;
const HEADING = /^#{1,6}\s+/;
/** Around the whole title or a part of it, such as the subject before a colon; the stars of "2 * 3 * 4" are none. */
const EMPHASIS = /(?<![\w*])(\*{1,3}|_{1,3}|`)(?=\S)(.+?)(?<=\S)\1(?![\w*])/g;
const QUOTES = /^(?:"([^"]*)"|'(.*)'|“(.*)”|‘(.*)’|„(.*)[“”]|«(.*)»|「(.*)」|『(.*)』|《(.*)》)$/;
const LABEL =
  /^\**(?:(?:(?:note|session|chat) )?title|(?:세션 )?제목|タイトル|标题|標題|titel|título|titre|titolo)\**\s*[:：]\s*\**\s*/i;
const TRAILING_PUNCTUATION = /(?<![\s.,;:!…。、，；：])[\s.,;:!…。、，；：]+$/;

/** Empty when nothing is left. */
export function cleanGeneratedTitle(rawTitle: string): string {
  const line = rawTitle
    .split(/\r?\n/)
    .map((text) => text.trim())
    .find(Boolean);
  if (!line) return '';
  const bare = line.replace(SPECIAL_TOKEN, '').trim().replace(HEADING, '').replace(EMPHASIS, '$2').trim();
  const title = unquoted(unquoted(bare).replace(LABEL, '')).trim();
  return cutAtWord(title).replace(TRAILING_PUNCTUATION, '').trim();
}

function unquoted(text: string): string {
  const inside = QUOTES.exec(text)
    ?.slice(1)
    .find((group) => group !== undefined);
  return inside ?? text;
}

function cutAtWord(title: string): string {
  if (title.length <= MAX_NOTE_TITLE_LENGTH) return title;
  const end = title.lastIndexOf(' ', MAX_NOTE_TITLE_LENGTH);
  return end > 0 ? title.slice(0, end) : cutText(title, MAX_NOTE_TITLE_LENGTH, '');
}
