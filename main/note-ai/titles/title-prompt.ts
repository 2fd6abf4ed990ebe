/*
 * Builds the request that asks a model for a title. The fixed system prompt holds the rules and
 * examples, while the user message carries what differs between recordings: language, number of
 * speakers and transcript. The builder collects these three in any order, and build() shortens the
 * transcript and joins the lines. The length limit is shared with the cleaning of answers, so the
 * model is told the same maximum at which its title is cut.
 */
import type { ModelPrompt } from '../summaries/summary-prompt.ts';

/** In UTF-16 code units, as everywhere here. */
export const MAX_NOTE_TITLE_LENGTH = 50;
/**
 * Only a wish in the prompt: a title of 45 characters is over this target and is still kept whole,
 * since cutting starts above 50.
 */
const TITLE_TARGET_LENGTH = 40;

/** What a recording is about is said at its beginning; glimpses of the rest show whether it stayed there. */
const TITLE_SOURCE_LIMITS = { maxFullLength: 4000, headLength: 3000, middleLength: 500, tailLength: 500 };
/**
 * Rule 6 of the system prompt explains "[...]" to the model, so the two have to change together.
 */
const EXCERPT_GAP_MARKER = '\n[...]\n';

/**
 * Both lengths are filled in from the constants above. The examples give a number of speakers
 * because the user message may carry the same hint.
 */
const TITLE_SYSTEM_PROMPT = `You title transcribed recordings: classes, meetings, 1:1s, interviews, calls, talks and voice memos. Their owner sees the titles in a list and has to recognise each recording at a glance.

**SHAPE:** A short noun phrase with the most distinctive words first.
- A class or lecture: "Subject: topic".
- An internal meeting: the topic first, ending with the kind of session when that is useful (review, planning, retro, kickoff).
- A conversation remembered by its format (1:1, coffee chat, interview, book club, study group, seminar or talk, client or partner call): "Format: topic". The topic is required.
- A solo voice memo, or an unclear format: the topic only.

**NO PEOPLE'S NAMES:** Never use a person's name, even when it is spoken. Names of companies, products, books and courses are allowed when they are the topic.

**RULES:**
1. Specific: the one main subject in 2-5 words. No list of subtopics. Never a generic word ("Meeting", "Discussion", "Notes", "Summary", "Recording") alone or as filler.
2. No dates, weekdays, times or words like "today".
3. Length: 3-8 words, under ${TITLE_TARGET_LENGTH} characters (about 20 for Chinese, Japanese or Korean), never over ${MAX_NOTE_TITLE_LENGTH}.
4. One language: the whole title is in the required language, the format word too ("인터뷰: …", "面接：…", "Vorstellungsgespräch: …"). Only proper nouns and established terms stay as they are.
5. Style: sentence case in languages with capitals (the first word, the first word after a colon, and proper nouns). Use the language's own colon (the full-width "：" in Chinese and Japanese). No quotes, emoji, hashtags, markdown or trailing period.
6. Faithful: only what the transcript supports. It comes from speech recognition: look past errors, filler and small talk. "[...]" marks omitted parts.
7. Output only the title.

**FORMAT WORDS:**
- Korean: 1:1 면담, 커피챗, 인터뷰, 독서 모임, 스터디, 세미나, 고객 통화, 회의, 회고, 킥오프
- Japanese: 1on1, カジュアル面談, 面接, 読書会, 勉強会, セミナー, 顧客との通話, 会議, 振り返り, キックオフ
- German: 1:1, Kaffeegespräch, Vorstellungsgespräch, Buchclub, Lerngruppe, Seminar, Kundengespräch, Besprechung, Retro, Kickoff
- Spanish: 1:1, charla de café, entrevista, club de lectura, grupo de estudio, seminario, llamada con cliente, reunión, retro, arranque

**EXAMPLES** (shown in English; write yours in the required language):
- Class, 1 speaker: "Okay, let's continue. Last week we looked at demand curves, today we ask how strongly buyers react when a price goes up." → Microeconomics: price elasticity
- Meeting, 4 speakers: "So we have to move about a fifth of the fourth-quarter marketing money from events to search. Where do we take it from?" → Q4 marketing budget reallocation
- Meeting, 5 speakers: "Let's go through the timeline. The checkout went down at nine, and the alert came only twenty minutes later." → Checkout outage postmortem
- Coffee chat, 2 speakers: "Hi, I'm Dana, thanks for taking the time! I've been an engineer for four years and wonder how you got into product management." → Coffee chat: moving into PM
- Interview, 2 speakers: "Great, Marcus, then let's start with the design part. How would you build a rate limiter for a public API?" → Interview: rate limiter design
- Partner call, 3 speakers: "This is the team from Acme. We would like to talk about what resellers pay from next year on." → Acme partner call: reseller pricing
- Book club, 6 speakers: "Who finished One Hundred Years of Solitude? I kept mixing up the generations, but the ending got me." → Book club: One Hundred Years of Solitude
- Voice memo, 1 speaker: "Note to self for the Jeju trip: book the car, ask about the ferry, and find a place near the beach." → Jeju trip planning`;

/** The part of a long text that the model gets to see. */
export function selectTitleSourceExcerpt(sourceText: string): string {
  const { maxFullLength, headLength, middleLength, tailLength } = TITLE_SOURCE_LIMITS;
  // Trimmed before measuring, so blank space around a text does not push it over the limit.
  const text = sourceText.trim();
  if (text.length <= maxFullLength) return text;
  // Start of the piece that sits in the centre. A text of 10000 characters gives (10000 - 500) / 2
  // = 4750, so the model sees 0 to 3000, 4750 to 5250 and 9500 to 10000.
  const middle = Math.floor((text.length - middleLength) / 2);
  // The three lengths add up to 4000, the same as the limit for a full text, so an excerpt is
  // longer than that only by its two markers. A cut can fall beside a space or line break, hence
  // the trimming of each piece.
  return [text.slice(0, headLength), text.slice(middle, middle + middleLength), text.slice(-tailLength)]
    .map((piece) => piece.trim())
    .join(EXCERPT_GAP_MARKER);
}

/** For small models every wording of the request counts, so it is put together in one place. */
export class TitlePromptBuilder {
  /**
   * The values stay after build(), so a builder can be changed and built again; a later call of
   * the same setter replaces the earlier value.
   */
  #sourceText = '';
  #outputLanguage = '';
  #speakerCount: number | undefined;

  withSource(text: string): this {
    this.#sourceText = text;
    return this;
  }

  /** The name of a language, best in that language. */
  withOutputLanguage(language: string): this {
    // After trimming, a name made of spaces is empty and is refused by build() like a missing one.
    this.#outputLanguage = language.trim();
    return this;
  }

  withSpeakerCount(count: number | undefined): this {
    // 0, negative numbers and NaN all become undefined, so the prompt never speaks of zero
    // speakers.
    this.#speakerCount = count && count > 0 ? count : undefined;
    return this;
  }

  build(): ModelPrompt {
    const language = this.#outputLanguage;
    // The language is the only value that must be set. Without this check the prompt would ask for
    // a title in no language at all.
    if (!language) throw new Error('TitlePromptBuilder: outputLanguage is required');
    const speakers = this.#speakerCount;
    // When the count is unknown an empty list is spread, which adds no line, not even a blank one.
    const user = [
      'Write a title for this recording.',
      `The title must be written in ${language}.`,
      ...(speakers ? [`Distinct speakers: ${speakers} (a hint to the format of the recording)`] : []),
      '',
      '**TRANSCRIPT:**',
      selectTitleSourceExcerpt(this.#sourceText),
      '',
      // Once more at the very end: small models else drift into English or the language of the examples.
      `**TITLE** (${language}):`,
    ];
    return { system: TITLE_SYSTEM_PROMPT, user: user.join('\n') };
  }
}
