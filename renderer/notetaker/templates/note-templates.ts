import type { RichTextElement, RichTextValue } from '#shared/rich-text/value.ts';

export const TEMPLATE_TYPES = ['meeting', 'interview', 'sales', 'lecture', 'seminar'] as const;
export type TemplateType = (typeof TEMPLATE_TYPES)[number];

const listItem = (properties: Partial<RichTextElement>): RichTextElement => ({
  type: 'p',
  indent: 1,
  children: [{ text: '' }],
  ...properties,
});
const heading = (text: string): RichTextElement => ({ type: 'h2', children: [{ text }] });
const blank = (): RichTextElement => ({ type: 'p', children: [{ text: '' }] });
const bullet = () => listItem({ listStyleType: 'disc' });
const numbered = (n: number) => listItem({ listStyleType: 'decimal', listStart: n });
const todo = () => listItem({ listStyleType: 'todo', checked: false });
/** Something to fill in, such as a date. */
const metadata = (label: string) =>
  listItem({ listStyleType: 'disc', children: [{ text: label, bold: true }, { text: ': ' }] });
const repeat = (count: number, build: (n: number) => RichTextElement) =>
  Array.from({ length: count }, (_, index) => build(index + 1));

/** Each under its heading, with a line between them. */
function sections(blocks: Record<string, RichTextValue>): RichTextValue {
  return Object.entries(blocks).flatMap(([title, content], index) => [
    ...(index > 0 ? [blank()] : []),
    heading(title),
    ...content,
  ]);
}

type Templates = Record<TemplateType, RichTextValue>;

const ENGLISH: Templates = {
  meeting: sections({
    Meeting: ['Date', 'Participants', 'Topic'].map(metadata),
    Agenda: repeat(3, numbered),
    Discussion: repeat(3, bullet),
    Decisions: repeat(2, bullet),
    'Next steps': repeat(3, todo),
  }),
  interview: sections({
    Candidate: ['Name', 'Position', 'Date', 'Interviewer'].map(metadata),
    'Questions and answers': repeat(5, numbered),
    Strengths: repeat(2, bullet),
    Concerns: repeat(2, bullet),
    'Overall impression': [blank()],
  }),
  sales: sections({
    Customer: ['Company', 'Contact', 'Date'].map(metadata),
    'Current situation': repeat(2, bullet),
    Needs: repeat(3, bullet),
    'Our proposal': repeat(2, bullet),
    'Budget and schedule': repeat(2, bullet),
    'Next steps': repeat(3, todo),
  }),
  lecture: sections({
    Lecture: ['Course', 'Lecturer', 'Date'].map(metadata),
    'Key points': repeat(3, numbered),
    Notes: repeat(3, bullet),
    Questions: repeat(2, bullet),
    'To review': repeat(2, todo),
  }),
  seminar: sections({
    Seminar: ['Title', 'Speaker', 'Date'].map(metadata),
    'Main ideas': repeat(3, numbered),
    Notes: repeat(3, bullet),
    'Questions and answers': repeat(2, bullet),
    Takeaways: repeat(2, bullet),
  }),
};

const KOREAN: Templates = {
  meeting: sections({
    '회의 정보': ['일시', '참석자', '주제'].map(metadata),
    안건: repeat(3, numbered),
    '논의 내용': repeat(3, bullet),
    '결정 사항': repeat(2, bullet),
    '후속 조치': repeat(3, todo),
  }),
  interview: sections({
    '지원자 정보': ['이름', '지원 직무', '일시', '면접관'].map(metadata),
    '질문과 답변': repeat(5, numbered),
    강점: repeat(2, bullet),
    '우려되는 점': repeat(2, bullet),
    '종합 평가': [blank()],
  }),
  sales: sections({
    '고객 정보': ['회사', '담당자', '일시'].map(metadata),
    '현재 상황': repeat(2, bullet),
    '요구 사항': repeat(3, bullet),
    '제안 내용': repeat(2, bullet),
    '예산과 일정': repeat(2, bullet),
    '후속 조치': repeat(3, todo),
  }),
  lecture: sections({
    '강의 정보': ['과목', '강사', '일시'].map(metadata),
    '핵심 내용': repeat(3, numbered),
    필기: repeat(3, bullet),
    질문: repeat(2, bullet),
    '복습할 내용': repeat(2, todo),
  }),
  seminar: sections({
    '세미나 정보': ['제목', '발표자', '일시'].map(metadata),
    '주요 내용': repeat(3, numbered),
    필기: repeat(3, bullet),
    질의응답: repeat(2, bullet),
    '배운 점': repeat(2, bullet),
  }),
};

const TEMPLATES: Readonly<Record<string, Templates | undefined>> = { en: ENGLISH, ko: KOREAN };

/** A copy, to be written in. */
export function getTemplateContent(type: TemplateType, language = 'ko'): RichTextValue {
  return structuredClone((TEMPLATES[language] ?? KOREAN)[type]);
}
