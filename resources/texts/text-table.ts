/*
 * The words we use, so that one thing has one name on every screen.
 *
 *   note            노트            team space       팀 스페이스
 *   folder          폴더            channel          채널 (of a workspace)
 *   recording       녹음            workspace        워크스페이스
 *   transcript      음성 기록       account          계정
 *   transcribe      음성 기록 만들기  sign in / out    로그인 / 로그아웃
 *   summary         요약            trash            휴지통
 *   slides          슬라이드        delete / restore 삭제 / 복원
 *   memo            메모            device           기기
 *   speaker         화자            computer audio   컴퓨터 소리
 *   automation      자동화          cloud            클라우드
 *   plugin          플러그인        settings         설정
 *   quiz            퀴즈            separate speakers 화자 구분
 *   wiki, article   위키, 문서      speech model     음성 인식 모델
 *
 * English: sentence case; American spelling; a comma before the last "and" of a list; contractions with a
 * straight apostrophe; failures begin with "Couldn't" and say what to do next where the user can do something.
 * Korean: labels are noun phrases. Results and failures end in -습니다, requests in -해 주세요, questions in
 * -하시겠어요?, hints and invitations in -요. 님 joins the name before it ({{name}}님), and a particle after an
 * inserted word has to fit any word: 에서, 에, or a noun in between ({{name}} 노트를).
 * Both: no full stop after a label or a short notice. Where systems differ, name neither: "system settings",
 * "your computer", "the tray".
 */

/** One namespace of interface texts in one language: texts by key, or sections of texts. */
export interface TextTable {
  readonly [key: string]: string | TextTable;
}

/**
 * The same table in another language: exactly the English keys, each with a text of its own.
 * A forgotten or misspelt key is a type error.
 */
export type Translation<English> = {
  readonly [Key in keyof English]: English[Key] extends string ? string : Translation<English[Key]>;
};
