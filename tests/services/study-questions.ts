/*
 * Cuts each note into sentences, source by source, interleaves the sources, and passes as many
 * sentences as are wanted to the maker for their question kind. The rest of the list supplies
 * wrong words and second topics. Nothing is random: the order, the kind and the place of the right
 * answer follow from positions, so the same notes and settings give the same questions. Essay
 * answers are later compared with their key points through the same word splitting.
 */
import type {
  StudyEvidence,
  StudyNoteSource,
  StudyQuestion,
  StudyQuestionKind,
  StudySettings,
} from '#shared/study/study-records.ts';

/** Makes questions of the very sentences that the service was sent, by leaving out or changing a word. */

interface Sentence {
  readonly text: string;
  /** The longest word, taken for what the sentence is about. */
  readonly word: string;
  readonly evidence: StudyEvidence;
}

/**
 * Splits at line breaks and after end marks that white space follows, so “3.5” stays whole. Pieces
 * of fewer than four words, such as headings, are dropped.
 */
const sentencesIn = (text: string) =>
  text
    .split(/(?<=[.!?。])\s+|\n/)
    .map((sentence) => sentence.trim())
    .filter((sentence) => sentence.split(/\s+/).length >= 4);

const wordsIn = (text: string) => text.match(/[\p{L}\p{N}]{2,}/gu) ?? [];

function sentencesOf(note: StudyNoteSource): Sentence[][] {
  const { note_id, title: note_title } = note;
  const pages = (texts: readonly string[], document: Partial<StudyEvidence> = {}) =>
    texts.flatMap((text, index) => read(text, { kind: 'pdf', page: index + 1, ...document }));
  // Sorting is stable, so the first of equally long words wins. A sentence without any match in
  // `wordsIn` stands in as its own word.
  const read = (text: string, place: Pick<StudyEvidence, 'kind'> & Partial<StudyEvidence>): Sentence[] =>
    sentencesIn(text).map((sentence) => ({
      text: sentence,
      word: wordsIn(sentence).toSorted((one, other) => other.length - one.length)[0] ?? sentence,
      evidence: { note_id, note_title, excerpt: sentence, ...place },
    }));
  return [
    note.transcript.flatMap(({ start_ms, text }) => read(text, { kind: 'transcript', start_ms })),
    pages(note.pdf_pages),
    ...(note.pdfs ?? []).map(({ document_id, title, pages: texts }) =>
      pages(texts, { document_id, document_title: title }),
    ),
    read(note.note_text, { kind: 'note' }),
  ].filter((sentences) => sentences.length > 0);
}

/** Fewer than wanted where the notes hold no more sentences. */
export function makeQuestions(notes: readonly StudyNoteSource[], settings: StudySettings): StudyQuestion[] {
  const sources = notes.flatMap(sentencesOf);
  // Each source gets its turn.
  const longest = Math.max(0, ...sources.map(({ length }) => length));
  // Sources A1, A2, A3 and B1 give A1, B1, A2, A3; a source that has run out adds nothing.
  const sentences = Array.from({ length: longest }, (_, index) =>
    sources.flatMap((source) => source[index] ?? []),
  ).flat();
  return sentences.slice(0, settings.count).map((sentence, index) => {
    // With two kinds, even positions get the first and odd ones the second. An empty list gives
    // NaN as index, hence the fallback.
    const kind = settings.kinds[index % settings.kinds.length] ?? 'multiple_choice';
    // Starts behind the sentence and wraps round: for index 1 of 4 the order is 2, 3, 0.
    const others = [...sentences.slice(index + 1), ...sentences.slice(0, index)];
    return {
      type: kind,
      explanation: `The note says: “${sentence.text}”`,
      evidence: [sentence.evidence],
      ...QUESTIONS[kind](sentence, others, index),
    } as StudyQuestion;
  });
}

type Make = (sentence: Sentence, others: readonly Sentence[], index: number) => Partial<StudyQuestion>;

const withGap = ({ text, word }: Sentence) => `“${text.replace(word, '____')}”`;

const QUESTIONS: Readonly<Record<StudyQuestionKind, Make>> = {
  multiple_choice(sentence, others, index) {
    const wrong = [...new Set(others.map(({ word }) => word))].filter((word) => word !== sentence.word);
    const choices = wrong.slice(0, 3);
    // With three wrong words, index 5 gives 5 % 4 = 1, so the right word comes second. Without
    // wrong words it is the only choice.
    const answer_index = index % (choices.length + 1);
    choices.splice(answer_index, 0, sentence.word);
    return { stem: `Which word is missing? ${withGap(sentence)}`, choices, answer_index };
  },
  true_false(sentence, others, index) {
    const other = others.find(({ word }) => word !== sentence.word);
    // Odd positions become false claims, unless no other sentence offers a different word.
    const isTrue = index % 2 === 0 || !other;
    const claim = isTrue ? sentence.text : sentence.text.replace(sentence.word, other.word);
    return { stem: `Do your notes say this? “${claim}”`, answer_index: isTrue ? 0 : 1 };
  },
  short_answer: (sentence) => ({
    stem: `Fill the gap: ${withGap(sentence)}`,
    answer_text: sentence.word,
    accepted_answers: [`the ${sentence.word}`],
  }),
  // A lone sentence is paired with itself, and the set then leaves one key point.
  essay(sentence, [next = sentence]) {
    const key_points = [...new Set([sentence.text, next.text])];
    return {
      stem: `What do your notes say about “${sentence.word}” and “${next.word}”?`,
      answer_text: key_points.join(' '),
      key_points,
    };
  },
};

/** A point is met when half of its longer words are in the answer. */
export function findMetPoints(points: readonly string[], answer: string): number[] {
  const given = new Set(wordsIn(answer.toLowerCase()));
  return points.flatMap((point, index) => {
    const words = wordsIn(point.toLowerCase()).filter(({ length }) => length > 3);
    const found = words.filter((word) => given.has(word));
    // Five longer words need three hits, as two are below 2.5. A point without longer words is
    // never met, though 0 >= 0 holds.
    return found.length > 0 && found.length >= words.length / 2 ? [index] : [];
  });
}
