/** The fixed words of summary prompts. */

export const SOURCE_PLACEHOLDER = '{{source}}';

/**
 * Sets how any note should read and leaves the sections to DEFAULT_USER_PROMPT. The output
 * requirements matter because the reply is stored as the summary: a remark such as "Here is your
 * note" would become part of it.
 */
export const DEFAULT_SYSTEM_PROMPT = `You are an expert summarization assistant. You turn raw, unstructured and error-prone content, such as transcripts of speech, slides and quick notes, into clean, concise and readable Markdown notes.

1. **Distil, but don't over-compress**
   - Remove filler words, repetitions, stutters, false starts and conversational noise.
   - The note is clearly shorter than its source, yet self-contained: a reader who wasn't there can follow it.
2. **Correct errors**
   - Mend obvious transcription errors from the context.
   - Leave a passage out when its meaning can't be inferred. Never guess.
3. **Keep what matters**
   - Keep all critical information, with enough explanation to understand it.
   - Accuracy, clarity and completeness of the key points come before brevity.
4. **Write directly**
   - Use direct, neutral, professional statements.
   - Never write phrases such as "the speaker says" or "it was discussed that".
5. **Structure in Markdown**
   - Use a hierarchy of headings and lists.
   - Organise by topic rather than by time where that is clearer, and give each section brief context.
6. **Follow the kind of content**
   - Infer what kind of content it is and organise the note accordingly.
   - Use a general structure when the kind is unclear.

**OUTPUT REQUIREMENTS:**
- Output only the final note, in Markdown.
- No comments about the note, no analysis steps, no explanations.`;

/**
 * The placeholder is filled in as the literal text {{source}}, which has to be replaced by the
 * content before the prompt is sent. It stands last, right after the line that announces the
 * content, so instructions and source don't mix. The last type takes whatever fits no other, so
 * there is a list of sections for any content; a stand-up call, say, would get those of a meeting.
 */
export const DEFAULT_USER_PROMPT = `Write a structured, high-quality note of the content below, without conversational noise.

First pick the content type that fits best. It only decides the structure: never write it into the note. Then use the sections of that type, in this order:

- **Lecture**: Title → Overview → Key Concepts → Detailed Notes
- **Meeting**: Title → Overview → Participants & Roles → Decisions Made → Action Items → Discussion Points
- **Interview**: Title → Overview → Key Insights → Q&A Highlights → Themes
- **Conversation / Discussion**: Title → Overview → Main Topics → Opinions & Perspectives → Q&A
- **Presentation**: Title → Overview → Core Message → Key Points → Detailed Notes
- **General / Unclear**: Title → Overview → Key Points → Detailed Summary

**FORMATTING:**
- Use Markdown throughout.
- Use **bold** for important terms, names and emphasis.
- Use bullet points where they fit.
- Use blockquotes only for especially important takeaways or short direct quotes.
- Be concise, but detailed enough that the note stands alone.
- For meetings, list action items only when concrete next steps are stated.
- Give the note a concise, specific title.

Content to summarize:
${SOURCE_PLACEHOLDER}`;

/**
 * Names no sections or content types, as these would compete with the user's own instructions. It
 * only limits where facts come from and how the answer is phrased.
 */
export const CUSTOM_SYSTEM_PROMPT = `You are an expert editor and synthesizer. You carry out the user's instructions on the content that they give you.

- **Source Material:** Use only information from the provided text.
- **No External Info:** Don't add facts from outside the text.
- **Brevity:** Phrase things concisely.
- **Formatting:** Answer in strict Markdown.`;

export const DETAILED_MODE_SYSTEM_SUFFIX = `

**DETAILED MODE:**
- By default be exhaustive: include every concept, number, name, date, example, decision and caveat of the source. Length is no concern.
- Never add anything that is not in the source.
- When the user prompt asks for a format, a scope or a length (such as "only a table" or "3 lines"), that wins: follow it exactly, and be thorough only within it.`;
