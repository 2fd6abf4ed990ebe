/*
 * Supplies the words for five kinds of note template in each supported interface language. A
 * lookup goes by language first and then by kind, and gives a list of section headings with a list
 * of field labels. The two lists belong together: the labels go under the first heading, and the
 * later headings stand over empty lists. Everything here is constant data without layout or
 * markup, so turning it into a note is left to the code that reads it.
 */
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** What a template of a note says: its first heading has things to fill in, the others have empty lists. */
export interface TemplateText {
  /**
   * Order carries meaning: index 0 is the section that takes the fields, and the rest follow in
   * the order given. Moving another heading to the front would put the labels under the wrong
   * section. The English meeting has five headings, so 'Meeting' gets the fields and the four from
   * 'Agenda' to 'Next steps' get empty lists. The type sets no length, so an empty array would
   * also compile.
   */
  readonly headings: readonly string[];
  /**
   * Labels for the things to fill in, without a colon or other punctuation, which leaves the
   * separator to the reader of this table. Their number is independent of the number of headings:
   * the interview has four labels for five headings, while sales has three for six. Only the
   * wording is stored, so nothing here tells a date label from a name label.
   */
  readonly fields: readonly string[];
}

/**
 * Because this is a Record over a closed set of names, a language entry that leaves out a kind
 * does not compile. Adding a sixth kind to the union thus calls for its text in all nine languages
 * at once.
 */
type TemplateTexts = Readonly<
  Record<'meeting' | 'interview' | 'sales' | 'lecture' | 'seminar', TemplateText>
>;

/**
 * Across languages, the same index means the same section or field: the third interview field is
 * the date in each of them, as in '일시', 'Date' and 'Datum'. The compiler checks languages and
 * kinds but not array lengths or order, so edit all nine entries together. Each kind has five
 * headings except sales, which has six. Where sales spreads two arrays, the result is still one
 * flat list: four plus two gives six, just like the single array in Korean. The Chinese keys are
 * quoted because of their hyphen.
 */
export const noteTemplateTexts: Readonly<Record<SupportedUiLanguage, TemplateTexts>> = {
  ko: {
    meeting: {
      headings: ['회의 정보', '안건', '논의 내용', '결정 사항', '후속 조치'],
      fields: ['일시', '참석자', '주제'],
    },
    interview: {
      headings: ['지원자 정보', '질문과 답변', '강점', '우려되는 점', '종합 평가'],
      fields: ['이름', '지원 직무', '일시', '면접관'],
    },
    sales: {
      headings: ['고객 정보', '현재 상황', '요구 사항', '제안 내용', '예산과 일정', '후속 조치'],
      fields: ['회사', '담당자', '일시'],
    },
    lecture: {
      headings: ['강의 정보', '핵심 내용', '필기', '질문', '복습할 내용'],
      fields: ['과목', '강사', '일시'],
    },
    seminar: {
      headings: ['세미나 정보', '주요 내용', '필기', '질의응답', '배운 점'],
      fields: ['제목', '발표자', '일시'],
    },
  },
  en: {
    meeting: {
      headings: ['Meeting', 'Agenda', 'Discussion', 'Decisions', 'Next steps'],
      fields: ['Date', 'Participants', 'Topic'],
    },
    interview: {
      headings: ['Candidate', 'Questions and answers', 'Strengths', 'Concerns', 'Overall impression'],
      fields: ['Name', 'Position', 'Date', 'Interviewer'],
    },
    sales: {
      headings: [
        ...['Customer', 'Current situation', 'Needs', 'Our proposal'],
        ...['Budget and schedule', 'Next steps'],
      ],
      fields: ['Company', 'Contact', 'Date'],
    },
    lecture: {
      headings: ['Lecture', 'Key points', 'Notes', 'Questions', 'To review'],
      fields: ['Course', 'Lecturer', 'Date'],
    },
    seminar: {
      headings: ['Seminar', 'Main ideas', 'Notes', 'Questions and answers', 'Takeaways'],
      fields: ['Title', 'Speaker', 'Date'],
    },
  },
  de: {
    meeting: {
      headings: ['Meeting', 'Tagesordnung', 'Diskussion', 'Beschlüsse', 'Nächste Schritte'],
      fields: ['Datum', 'Teilnehmende', 'Thema'],
    },
    interview: {
      headings: ['Zur Person', 'Fragen und Antworten', 'Stärken', 'Bedenken', 'Gesamteindruck'],
      fields: ['Name', 'Stelle', 'Datum', 'Gespräch geführt von'],
    },
    sales: {
      headings: [
        ...['Kunde', 'Aktuelle Situation', 'Bedarf', 'Unser Vorschlag'],
        ...['Budget und Zeitplan', 'Nächste Schritte'],
      ],
      fields: ['Firma', 'Kontakt', 'Datum'],
    },
    lecture: {
      headings: ['Vorlesung', 'Kernpunkte', 'Notizen', 'Fragen', 'Zu wiederholen'],
      fields: ['Fach', 'Gehalten von', 'Datum'],
    },
    seminar: {
      headings: ['Seminar', 'Wichtigste Gedanken', 'Notizen', 'Fragen und Antworten', 'Erkenntnisse'],
      fields: ['Titel', 'Vortrag von', 'Datum'],
    },
  },
  es: {
    meeting: {
      headings: ['Reunión', 'Orden del día', 'Temas tratados', 'Decisiones', 'Próximos pasos'],
      fields: ['Fecha', 'Participantes', 'Tema'],
    },
    interview: {
      headings: ['Candidatura', 'Preguntas y respuestas', 'Puntos fuertes', 'Dudas', 'Impresión general'],
      fields: ['Nombre', 'Puesto', 'Fecha', 'Entrevista realizada por'],
    },
    sales: {
      headings: [
        ...['Cliente', 'Situación actual', 'Necesidades', 'Nuestra propuesta'],
        ...['Presupuesto y plazos', 'Próximos pasos'],
      ],
      fields: ['Empresa', 'Contacto', 'Fecha'],
    },
    lecture: {
      headings: ['Clase', 'Ideas clave', 'Apuntes', 'Preguntas', 'Para repasar'],
      fields: ['Asignatura', 'Docente', 'Fecha'],
    },
    seminar: {
      headings: ['Seminario', 'Ideas principales', 'Apuntes', 'Preguntas y respuestas', 'Conclusiones'],
      fields: ['Título', 'Ponente', 'Fecha'],
    },
  },
  fr: {
    meeting: {
      headings: ['Réunion', 'Ordre du jour', 'Discussion', 'Décisions', 'Prochaines étapes'],
      fields: ['Date', 'Participants', 'Sujet'],
    },
    interview: {
      headings: ['Candidature', 'Questions et réponses', 'Points forts', 'Réserves', 'Impression générale'],
      fields: ['Nom', 'Poste', 'Date', 'Entretien mené par'],
    },
    sales: {
      headings: [
        ...['Client', 'Situation actuelle', 'Besoins', 'Notre proposition'],
        ...['Budget et calendrier', 'Prochaines étapes'],
      ],
      fields: ['Entreprise', 'Contact', 'Date'],
    },
    lecture: {
      headings: ['Cours', 'Points clés', 'Notes', 'Questions', 'À revoir'],
      fields: ['Matière', 'Donné par', 'Date'],
    },
    seminar: {
      headings: ['Séminaire', 'Idées principales', 'Notes', 'Questions et réponses', 'À retenir'],
      fields: ['Titre', 'Présenté par', 'Date'],
    },
  },
  it: {
    meeting: {
      headings: ['Riunione', 'Ordine del giorno', 'Discussione', 'Decisioni', 'Prossimi passi'],
      fields: ['Data', 'Partecipanti', 'Argomento'],
    },
    interview: {
      headings: ['Candidatura', 'Domande e risposte', 'Punti di forza', 'Dubbi', 'Impressione generale'],
      fields: ['Nome', 'Posizione', 'Data', 'Colloquio condotto da'],
    },
    sales: {
      headings: [
        ...['Cliente', 'Situazione attuale', 'Esigenze', 'La nostra proposta'],
        ...['Budget e tempi', 'Prossimi passi'],
      ],
      fields: ['Azienda', 'Contatto', 'Data'],
    },
    lecture: {
      headings: ['Lezione', 'Punti chiave', 'Appunti', 'Domande', 'Da ripassare'],
      fields: ['Materia', 'Docente', 'Data'],
    },
    seminar: {
      headings: ['Seminario', 'Idee principali', 'Appunti', 'Domande e risposte', 'Conclusioni'],
      fields: ['Titolo', 'Presentato da', 'Data'],
    },
  },
  ja: {
    meeting: {
      headings: ['会議の情報', '議題', '話し合った内容', '決定事項', '次のステップ'],
      fields: ['日時', '参加者', 'テーマ'],
    },
    interview: {
      headings: ['応募者の情報', '質問と回答', '強み', '気になる点', '総合評価'],
      fields: ['氏名', '応募職種', '日時', '面接官'],
    },
    sales: {
      headings: ['お客様の情報', '現状', '要望', '提案内容', '予算とスケジュール', '次のステップ'],
      fields: ['会社名', '担当者', '日時'],
    },
    lecture: {
      headings: ['講義の情報', '要点', 'メモ', '質問', '復習すること'],
      fields: ['科目', '講師', '日時'],
    },
    seminar: {
      headings: ['セミナーの情報', '主な内容', 'メモ', '質疑応答', '学んだこと'],
      fields: ['タイトル', '発表者', '日時'],
    },
  },
  'zh-Hans': {
    meeting: {
      headings: ['会议信息', '议程', '讨论内容', '决定事项', '后续步骤'],
      fields: ['日期', '参会人', '主题'],
    },
    interview: {
      headings: ['候选人信息', '问题与回答', '优势', '顾虑', '总体评价'],
      fields: ['姓名', '应聘职位', '日期', '面试官'],
    },
    sales: {
      headings: ['客户信息', '现状', '需求', '我们的方案', '预算与时间安排', '后续步骤'],
      fields: ['公司', '联系人', '日期'],
    },
    lecture: {
      headings: ['课程信息', '要点', '笔记', '疑问', '待复习'],
      fields: ['课程', '讲师', '日期'],
    },
    seminar: {
      headings: ['研讨会信息', '主要内容', '笔记', '问答', '收获'],
      fields: ['标题', '主讲人', '日期'],
    },
  },
  'zh-Hant': {
    meeting: {
      headings: ['會議資訊', '議程', '討論內容', '決議事項', '後續步驟'],
      fields: ['日期', '與會者', '主題'],
    },
    interview: {
      headings: ['應徵者資訊', '問題與回答', '優勢', '疑慮', '整體評價'],
      fields: ['姓名', '應徵職位', '日期', '面試官'],
    },
    sales: {
      headings: ['客戶資訊', '現況', '需求', '我們的方案', '預算與時程', '後續步驟'],
      fields: ['公司', '聯絡人', '日期'],
    },
    lecture: {
      headings: ['課程資訊', '重點', '筆記', '疑問', '待複習'],
      fields: ['課程', '講師', '日期'],
    },
    seminar: {
      headings: ['研討會資訊', '主要內容', '筆記', '問答', '收穫'],
      fields: ['標題', '講者', '日期'],
    },
  },
};
