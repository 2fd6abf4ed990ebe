/*
 * Holds the texts for sending logs from the settings, one table for each of nine languages. The
 * English table sets the keys, and the other eight are typed against it, so a key is added or
 * renamed there first. All nine are gathered in one object under their language codes, from which
 * a language's own text file takes its entry, as the German one does for `common.supportLogs`.
 */
import type { TextTable, Translation } from '../text-table.ts';

/**
 * `satisfies` checks the shape while `as const` keeps the exact keys, which the other tables
 * derive their type from through `typeof en`. The failure texts differ in their advice, and
 * translations have to keep that: `timeout` and `error` say to try again, `rateLimited` and
 * `unavailable` to try later, `settingsError` to open the settings again.
 */
const en = {
  title: 'Send logs',
  description:
    "If something isn't working, the logs help us find the cause. They hold technical details and the email addresses you're signed in with.",
  send: 'Send',
  sending: 'Sending...',
  sent: 'Sent',
  noLogs: 'There are no logs to send yet.',
  timeout: 'Sending took too long. Try again.',
  rateLimited: "You've sent logs several times. Try again later.",
  unavailable: "Logs can't be received right now. Try again later.",
  error: "Couldn't send the logs. Try again.",
  settingsError: "Couldn't get the logs ready. Open the settings again.",
} as const satisfies TextTable;

/**
 * The description tells people that the logs hold their email addresses. The Korean
 * `startupLogs.disclosure` says the same in its own string, so a change to what the logs hold
 * concerns both.
 */
const ko: Translation<typeof en> = {
  title: '로그 보내기',
  description:
    '문제가 생겼을 때 로그를 보내 주시면 원인을 찾는 데 도움이 됩니다. 로그에는 기술 정보와 로그인한 이메일 주소가 담겨 있습니다.',
  send: '보내기',
  sending: '보내는 중...',
  sent: '보냄',
  noLogs: '아직 보낼 로그가 없습니다.',
  timeout: '보내는 데 너무 오래 걸립니다. 다시 시도해 주세요.',
  rateLimited: '로그를 여러 번 보냈습니다. 나중에 다시 시도해 주세요.',
  unavailable: '지금은 로그를 받을 수 없습니다. 나중에 다시 시도해 주세요.',
  error: '로그를 보내지 못했습니다. 다시 시도해 주세요.',
  settingsError: '로그를 준비하지 못했습니다. 설정을 다시 열어 주세요.',
};

/**
 * Speaks to the reader as "du", as the German texts of the database start do.
 */
const de: Translation<typeof en> = {
  title: 'Protokolle senden',
  description:
    'Wenn etwas nicht funktioniert, helfen uns die Protokolle, die Ursache zu finden. Sie enthalten technische Details und die E-Mail-Adressen, mit denen du angemeldet bist.',
  send: 'Senden',
  sending: 'Wird gesendet...',
  sent: 'Gesendet',
  noLogs: 'Es gibt noch keine Protokolle zum Senden.',
  timeout: 'Das Senden hat zu lange gedauert. Versuche es erneut.',
  rateLimited: 'Du hast schon mehrmals Protokolle gesendet. Versuche es später erneut.',
  unavailable: 'Zurzeit können keine Protokolle empfangen werden. Versuche es später erneut.',
  error: 'Die Protokolle konnten nicht gesendet werden. Versuche es erneut.',
  settingsError: 'Die Protokolle konnten nicht vorbereitet werden. Öffne die Einstellungen erneut.',
};

/**
 * Uses the informal "tú" forms throughout, as in "has iniciado" and "Vuelve".
 */
const es: Translation<typeof en> = {
  title: 'Enviar registros',
  description:
    'Si algo no funciona, los registros nos ayudan a encontrar la causa. Contienen detalles técnicos y las direcciones de correo con las que has iniciado sesión.',
  send: 'Enviar',
  sending: 'Enviando...',
  sent: 'Enviado',
  noLogs: 'Todavía no hay registros que enviar.',
  timeout: 'El envío ha tardado demasiado. Vuelve a intentarlo.',
  rateLimited: 'Has enviado registros varias veces. Vuelve a intentarlo más tarde.',
  unavailable: 'Ahora mismo no se pueden recibir registros. Vuelve a intentarlo más tarde.',
  error: 'No se pudieron enviar los registros. Vuelve a intentarlo.',
  settingsError: 'No se pudieron preparar los registros. Vuelve a abrir los ajustes.',
};

/**
 * Speaks to the reader as "vous". The apostrophes are typographic, so they don't end the
 * single-quoted strings.
 */
const fr: Translation<typeof en> = {
  title: 'Envoyer les journaux',
  description:
    'Si quelque chose ne fonctionne pas, les journaux nous aident à en trouver la cause. Ils contiennent des détails techniques et les adresses e-mail avec lesquelles vous êtes connecté.',
  send: 'Envoyer',
  sending: 'Envoi...',
  sent: 'Envoyé',
  noLogs: 'Il n’y a pas encore de journaux à envoyer.',
  timeout: 'L’envoi a pris trop de temps. Réessayez.',
  rateLimited: 'Vous avez déjà envoyé des journaux plusieurs fois. Réessayez plus tard.',
  unavailable: 'Les journaux ne peuvent pas être reçus pour le moment. Réessayez plus tard.',
  error: 'Impossible d’envoyer les journaux. Réessayez.',
  settingsError: 'Impossible de préparer les journaux. Rouvrez les réglages.',
};

/**
 * `sent` is the plural "Inviati" because it agrees with "i log". Texts with a straight apostrophe
 * stand in double quotes.
 */
const it: Translation<typeof en> = {
  title: 'Invia i log',
  description:
    "Se qualcosa non funziona, i log ci aiutano a trovarne la causa. Contengono dettagli tecnici e gli indirizzi email con cui hai effettuato l'accesso.",
  send: 'Invia',
  sending: 'Invio in corso...',
  sent: 'Inviati',
  noLogs: 'Non ci sono ancora log da inviare.',
  timeout: "L'invio ha richiesto troppo tempo. Riprova.",
  rateLimited: 'Hai già inviato i log più volte. Riprova più tardi.',
  unavailable: 'In questo momento non è possibile ricevere i log. Riprova più tardi.',
  error: 'Impossibile inviare i log. Riprova.',
  settingsError: 'Impossibile preparare i log. Riapri le impostazioni.',
};

/**
 * `rateLimited` says that logs have been sent several times without naming the reader as the
 * sender, unlike the English text.
 */
const ja: Translation<typeof en> = {
  title: 'ログを送信',
  description:
    'うまく動かないときにログを送っていただくと、原因を調べる手がかりになります。ログには技術的な情報と、ログイン中のメールアドレスが含まれます。',
  send: '送信',
  sending: '送信中...',
  sent: '送信しました',
  noLogs: '送信できるログはまだありません。',
  timeout: '送信に時間がかかりすぎています。もう一度お試しください。',
  rateLimited: 'ログがすでに何度か送信されています。しばらくしてからもう一度お試しください。',
  unavailable: '現在ログを受け付けていません。しばらくしてからもう一度お試しください。',
  error: 'ログを送信できませんでした。もう一度お試しください。',
  settingsError: 'ログを準備できませんでした。設定を開き直してください。',
};

/**
 * The constant is named `zhHans` because a hyphen can't stand in an identifier; the exported
 * object quotes the real code, 'zh-Hans'.
 */
const zhHans: Translation<typeof en> = {
  title: '发送日志',
  description: '如果遇到问题，日志可以帮助我们找到原因。日志包含技术信息和你登录所用的邮箱地址。',
  send: '发送',
  sending: '正在发送...',
  sent: '已发送',
  noLogs: '还没有可发送的日志。',
  timeout: '发送时间过长，请重试。',
  rateLimited: '你已多次发送日志，请稍后再试。',
  unavailable: '目前无法接收日志，请稍后再试。',
  error: '无法发送日志，请重试。',
  settingsError: '无法准备日志，请重新打开设置。',
};

/**
 * Worded separately from the Simplified table, not converted sign by sign: logs are 記錄檔 here and
 * 日志 there, so an edit to one has to be made by hand in the other.
 */
const zhHant: Translation<typeof en> = {
  title: '傳送記錄檔',
  description: '如果遇到問題，記錄檔可以協助我們找出原因。記錄檔包含技術資訊和你登入所用的電子郵件地址。',
  send: '傳送',
  sending: '正在傳送...',
  sent: '已傳送',
  noLogs: '還沒有可傳送的記錄檔。',
  timeout: '傳送時間過長，請再試一次。',
  rateLimited: '你已多次傳送記錄檔，請稍後再試。',
  unavailable: '目前無法接收記錄檔，請稍後再試。',
  error: '無法傳送記錄檔，請再試一次。',
  settingsError: '無法準備記錄檔，請重新開啟設定。',
};

/** The texts of the support-log row in the settings: the section `supportLogs` of the common texts. */
export const supportLogMessages = {
  ko,
  en,
  de,
  es,
  fr,
  it,
  ja,
  'zh-Hans': zhHans,
  'zh-Hant': zhHant,
};
