/*
 * Holds the words for five situations while the core opens the notes: four in which the start
 * stops and one in which it is still at work. Each situation has the same three parts, a title, a
 * message and a detail, and each language gives all five. There is no lookup function: a caller
 * picks the language first, then the situation. The texts are complete constants without
 * placeholders, so they can be shown before the notes or any setting can be read.
 */
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/**
 * What the core says itself while it opens the notes, before any window with texts of its own exists: the dialogs of
 * a start that stopped, and the window shown while notes are brought to a new version.
 */
export interface DialogTexts {
  /**
   * In each language `generic`, `recovery` and `olderVersionConflict` share one title, which says
   * that Orvo couldn't start. The title alone therefore doesn't tell these failures apart; the
   * message does.
   */
  readonly title: string;
  /**
   * One short statement of what happened, without a full stop. It is the part that names the
   * situation, as in "An older version of Orvo changed your notes".
   */
  readonly message: string;
  /**
   * Full sentences that say how the notes are and, in most situations, what to do next. For
   * `newerDatabase` the next step, updating Orvo, stands in the title instead, so its detail only
   * explains and reassures.
   */
  readonly detail: string;
}

/**
 * None of the situations is optional, so a new one has to be written in all nine languages before
 * the table below passes the type check. The advice differs on purpose between them: `generic` and
 * `olderVersionConflict` ask for the logs, while `recovery` and `newerDatabase` point to a newer
 * Orvo. Showing the wrong entry would send people to the wrong remedy.
 */
export interface DatabaseStartTexts {
  /**
   * The failure that names no cause: it says only that the notes couldn't be opened, that they are
   * still on the device, and that a new start may help. Its wording is close to the `startupLogs`
   * dialog, and in both Chinese tables the detail is the same sentence, yet the strings are
   * separate, so editing one leaves the other as it was.
   */
  readonly generic: DialogTexts;
  /** Bringing the notes to a new version failed; a copy from before exists whether or not it could be put back. */
  readonly recovery: DialogTexts;
  /**
   * For notes that two versions have both written to. It is the one failure whose text offers
   * neither a new start nor an update, because Orvo can't tell which change to keep; it says that
   * nothing is lost and asks for the logs. That promise is made in every language, so it has to
   * hold wherever this entry is shown.
   */
  readonly olderVersionConflict: DialogTexts;
  /**
   * For notes last opened with a newer version, which this one can't read. The detail states that
   * the notes are unchanged, so the entry fits only a start that stopped before writing to them.
   */
  readonly newerDatabase: DialogTexts;
  /**
   * The one entry that reports work in progress and not a failure. Its message ends in an ellipsis
   * in every language, which no other text here does, and its detail asks for patience and for the
   * computer to stay on. If the work fails, `recovery` has the words for that.
   */
  readonly migration: DialogTexts;
}

/**
 * The record type demands every supported language and every situation, so a gap is an error when
 * types are checked and nothing is laid over English at run time, unlike in `coreDialogTexts`. For
 * example, `databaseStartTexts.de.migration.title` is 'Notizen werden aktualisiert'. The
 * translations make the same promises as the English text, such as a copy from before the update
 * being on the device, so a change in what the core does has to be carried into all nine.
 * `Readonly` guards against assignment in typed code only; the object itself isn't frozen.
 */
export const databaseStartTexts: Readonly<Record<SupportedUiLanguage, DatabaseStartTexts>> = {
  en: {
    generic: {
      title: "Orvo couldn't start",
      message: "Couldn't open your notes",
      detail:
        'Your notes are still on this device. Start Orvo again, and send us the logs if it keeps happening.',
    },
    recovery: {
      title: "Orvo couldn't start",
      message: "Couldn't bring your notes to this version",
      detail:
        'A copy of your notes from before the update is on this device. Install the latest version of Orvo to try again.',
    },
    olderVersionConflict: {
      title: "Orvo couldn't start",
      message: 'An older version of Orvo changed your notes',
      detail:
        "Both versions wrote to the same notes, and Orvo can't tell which change to keep. Nothing is lost. Send us the logs so that we can help.",
    },
    newerDatabase: {
      title: 'Update Orvo to open your notes',
      message: 'Your notes were last opened with a newer version of Orvo',
      detail: "This version can't read them. Your notes are unchanged.",
    },
    migration: {
      title: 'Updating your notes',
      message: 'Updating your notes…',
      detail: 'This can take a few minutes. Please leave your computer on.',
    },
  },
  ko: {
    generic: {
      title: 'Orvo를 시작하지 못했습니다',
      message: '노트를 열지 못했습니다',
      detail: '노트는 이 기기에 그대로 있습니다. Orvo를 다시 시작하고, 문제가 계속되면 로그를 보내 주세요.',
    },
    recovery: {
      title: 'Orvo를 시작하지 못했습니다',
      message: '노트를 이 버전으로 업데이트하지 못했습니다',
      detail: '업데이트 전 노트의 사본이 이 기기에 있습니다. 최신 버전의 Orvo를 설치해 다시 시도해 주세요.',
    },
    olderVersionConflict: {
      title: 'Orvo를 시작하지 못했습니다',
      message: '이전 버전의 Orvo가 노트를 변경했습니다',
      detail:
        '두 버전이 같은 노트에 기록해 어느 변경을 남길지 정할 수 없습니다. 사라진 내용은 없습니다. 도와드릴 수 있도록 로그를 보내 주세요.',
    },
    newerDatabase: {
      title: '노트를 열려면 Orvo를 업데이트해 주세요',
      message: '더 최신 버전의 Orvo에서 연 노트입니다',
      detail: '이 버전에서는 노트를 읽을 수 없습니다. 노트는 변경되지 않았습니다.',
    },
    migration: {
      title: '노트 업데이트',
      message: '노트를 업데이트하는 중…',
      detail: '몇 분 정도 걸릴 수 있습니다. 컴퓨터를 끄지 말아 주세요.',
    },
  },
  de: {
    generic: {
      title: 'Orvo konnte nicht starten',
      message: 'Deine Notizen konnten nicht geöffnet werden',
      detail:
        'Deine Notizen sind weiterhin auf diesem Gerät. Starte Orvo neu und sende uns die Protokolle, wenn es wieder passiert.',
    },
    recovery: {
      title: 'Orvo konnte nicht starten',
      message: 'Deine Notizen konnten nicht auf diese Version gebracht werden',
      detail:
        'Eine Kopie deiner Notizen von vor der Aktualisierung ist auf diesem Gerät. Installiere die neueste Version von Orvo, um es erneut zu versuchen.',
    },
    olderVersionConflict: {
      title: 'Orvo konnte nicht starten',
      message: 'Eine ältere Version von Orvo hat deine Notizen geändert',
      detail:
        'Beide Versionen haben in dieselben Notizen geschrieben, und Orvo kann nicht entscheiden, welche Änderung bleibt. Es ist nichts verloren. Sende uns die Protokolle, damit wir helfen können.',
    },
    newerDatabase: {
      title: 'Aktualisiere Orvo, um deine Notizen zu öffnen',
      message: 'Deine Notizen wurden zuletzt mit einer neueren Version von Orvo geöffnet',
      detail: 'Diese Version kann sie nicht lesen. Deine Notizen sind unverändert.',
    },
    migration: {
      title: 'Notizen werden aktualisiert',
      message: 'Notizen werden aktualisiert…',
      detail: 'Das kann einige Minuten dauern. Bitte lass deinen Computer eingeschaltet.',
    },
  },
  es: {
    generic: {
      title: 'No se pudo iniciar Orvo',
      message: 'No se pudieron abrir tus notas',
      detail:
        'Tus notas siguen en este dispositivo. Vuelve a iniciar Orvo y, si sigue ocurriendo, envíanos los registros.',
    },
    recovery: {
      title: 'No se pudo iniciar Orvo',
      message: 'No se pudieron pasar tus notas a esta versión',
      detail:
        'En este dispositivo hay una copia de tus notas anterior a la actualización. Instala la última versión de Orvo para volver a intentarlo.',
    },
    olderVersionConflict: {
      title: 'No se pudo iniciar Orvo',
      message: 'Una versión anterior de Orvo modificó tus notas',
      detail:
        'Las dos versiones escribieron en las mismas notas y Orvo no puede decidir qué cambio conservar. No se ha perdido nada. Envíanos los registros para que podamos ayudarte.',
    },
    newerDatabase: {
      title: 'Actualiza Orvo para abrir tus notas',
      message: 'Tus notas se abrieron por última vez con una versión más reciente de Orvo',
      detail: 'Esta versión no puede leerlas. Tus notas no han cambiado.',
    },
    migration: {
      title: 'Actualizando tus notas',
      message: 'Actualizando tus notas…',
      detail: 'Puede tardar unos minutos. Deja el ordenador encendido.',
    },
  },
  fr: {
    generic: {
      title: "Orvo n'a pas pu démarrer",
      message: "Impossible d'ouvrir vos notes",
      detail:
        'Vos notes sont toujours sur cet appareil. Redémarrez Orvo et envoyez-nous les journaux si le problème persiste.',
    },
    recovery: {
      title: "Orvo n'a pas pu démarrer",
      message: 'Impossible de passer vos notes à cette version',
      detail:
        "Une copie de vos notes d'avant la mise à jour se trouve sur cet appareil. Installez la dernière version d'Orvo pour réessayer.",
    },
    olderVersionConflict: {
      title: "Orvo n'a pas pu démarrer",
      message: "Une ancienne version d'Orvo a modifié vos notes",
      detail:
        "Les deux versions ont écrit dans les mêmes notes et Orvo ne peut pas choisir la modification à garder. Rien n'est perdu. Envoyez-nous les journaux pour que nous puissions vous aider.",
    },
    newerDatabase: {
      title: 'Mettez Orvo à jour pour ouvrir vos notes',
      message: "Vos notes ont été ouvertes avec une version plus récente d'Orvo",
      detail: "Cette version ne peut pas les lire. Vos notes n'ont pas changé.",
    },
    migration: {
      title: 'Mise à jour de vos notes',
      message: 'Mise à jour de vos notes…',
      detail: 'Cela peut prendre quelques minutes. Laissez votre ordinateur allumé.',
    },
  },
  it: {
    generic: {
      title: 'Impossibile avviare Orvo',
      message: 'Impossibile aprire le tue note',
      detail:
        'Le tue note sono ancora su questo dispositivo. Riavvia Orvo e, se il problema persiste, inviaci i log.',
    },
    recovery: {
      title: 'Impossibile avviare Orvo',
      message: 'Impossibile portare le tue note a questa versione',
      detail:
        "Su questo dispositivo c'è una copia delle note precedente all'aggiornamento. Installa l'ultima versione di Orvo per riprovare.",
    },
    olderVersionConflict: {
      title: 'Impossibile avviare Orvo',
      message: 'Una versione precedente di Orvo ha modificato le tue note',
      detail:
        'Entrambe le versioni hanno scritto nelle stesse note e Orvo non può decidere quale modifica tenere. Non è andato perso nulla. Inviaci i log per permetterci di aiutarti.',
    },
    newerDatabase: {
      title: 'Aggiorna Orvo per aprire le tue note',
      message: "Le tue note sono state aperte l'ultima volta con una versione più recente di Orvo",
      detail: 'Questa versione non può leggerle. Le tue note non sono cambiate.',
    },
    migration: {
      title: 'Aggiornamento delle note',
      message: 'Aggiornamento delle note…',
      detail: 'Può richiedere alcuni minuti. Lascia acceso il computer.',
    },
  },
  ja: {
    generic: {
      title: 'Orvoを起動できませんでした',
      message: 'ノートを開けませんでした',
      detail: 'ノートはこのデバイスに残っています。Orvoを再起動し、問題が続く場合はログを送信してください。',
    },
    recovery: {
      title: 'Orvoを起動できませんでした',
      message: 'ノートをこのバージョンに更新できませんでした',
      detail:
        '更新前のノートのコピーがこのデバイスにあります。最新バージョンのOrvoをインストールして、もう一度お試しください。',
    },
    olderVersionConflict: {
      title: 'Orvoを起動できませんでした',
      message: '以前のバージョンのOrvoがノートを変更しました',
      detail:
        '両方のバージョンが同じノートに書き込んだため、どちらの変更を残すか判断できません。失われたものはありません。解決のため、ログを送信してください。',
    },
    newerDatabase: {
      title: 'ノートを開くにはOrvoを更新してください',
      message: 'このノートは新しいバージョンのOrvoで開かれています',
      detail: 'このバージョンでは読み込めません。ノートは変更されていません。',
    },
    migration: {
      title: 'ノートの更新',
      message: 'ノートを更新しています…',
      detail: '数分かかることがあります。パソコンの電源を切らないでください。',
    },
  },
  'zh-Hans': {
    generic: {
      title: 'Orvo 无法启动',
      message: '无法打开你的笔记',
      detail: '你的笔记仍在此设备上。请重新启动 Orvo；如果问题持续出现，请向我们发送日志。',
    },
    recovery: {
      title: 'Orvo 无法启动',
      message: '无法将你的笔记更新到此版本',
      detail: '此设备上保留了更新前的笔记副本。请安装最新版本的 Orvo 后重试。',
    },
    olderVersionConflict: {
      title: 'Orvo 无法启动',
      message: '旧版本的 Orvo 更改了你的笔记',
      detail:
        '两个版本写入了相同的笔记，Orvo 无法判断应保留哪个更改。没有内容丢失。请向我们发送日志，以便我们提供帮助。',
    },
    newerDatabase: {
      title: '请更新 Orvo 以打开你的笔记',
      message: '你的笔记上次由更新版本的 Orvo 打开',
      detail: '此版本无法读取这些笔记。你的笔记没有改变。',
    },
    migration: {
      title: '正在更新笔记',
      message: '正在更新你的笔记…',
      detail: '这可能需要几分钟。请不要关闭电脑。',
    },
  },
  'zh-Hant': {
    generic: {
      title: 'Orvo 無法啟動',
      message: '無法開啟你的筆記',
      detail: '你的筆記仍在此裝置上。請重新啟動 Orvo；如果問題持續發生，請將記錄檔傳送給我們。',
    },
    recovery: {
      title: 'Orvo 無法啟動',
      message: '無法將你的筆記更新到此版本',
      detail: '此裝置上保留了更新前的筆記副本。請安裝最新版本的 Orvo 後再試一次。',
    },
    olderVersionConflict: {
      title: 'Orvo 無法啟動',
      message: '舊版本的 Orvo 變更了你的筆記',
      detail:
        '兩個版本寫入了相同的筆記，Orvo 無法判斷該保留哪項變更。沒有內容遺失。請將記錄檔傳送給我們，讓我們協助你。',
    },
    newerDatabase: {
      title: '請更新 Orvo 以開啟你的筆記',
      message: '你的筆記上次由較新版本的 Orvo 開啟',
      detail: '此版本無法讀取這些筆記。你的筆記沒有變更。',
    },
    migration: {
      title: '正在更新筆記',
      message: '正在更新你的筆記…',
      detail: '這可能需要幾分鐘。請不要關閉電腦。',
    },
  },
};
