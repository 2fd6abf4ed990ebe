/*
 * Provides the wording of the dialogs about a sync store that belongs to another environment,
 * complete for each interface language. A caller picks the language first and then the situation:
 * an offer to recover once the safety copies exist, a refusal when they could not be made, and one
 * of two outcomes after an attempt at recovery. The first two share a shape with three buttons,
 * the outcomes one with a single button. The texts make promises about what has happened to the
 * data, such as that copies exist or that sync stays off, so they have to change together with the
 * behavior they describe.
 */
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** What the start says when it finds notes of another cloud; `{{folder}}` holds the copies. */

export interface RecoveryDialogTexts {
  /**
   * Names the situation in one short line. It carries no placeholder in any language, so it can be
   * shown as it stands.
   */
  readonly title: string;
  /**
   * Says what has happened to the data so far. In the offer that is that Orvo stopped before
   * opening the store, which is why this text only fits a moment when the store is still closed.
   * It has no placeholder either.
   */
  readonly message: string;
  /**
   * Gives the longer explanation, and is the only one of these fields that may contain {{folder}}.
   * The offer has it in each language, backupFailed in none, since without copies there is no
   * folder to name. With /backups/a as the folder, the English offer ends in "Backup folder:
   * /backups/a". Whoever shows the text has to put the path in first, or the braces appear on
   * screen.
   */
  readonly detail: string;
  /**
   * Labels the button that agrees to the recovery. In the offer, several languages name both the
   * backup and the recovery, as in "Back Up & Recover", though the detail says that the copies
   * have already been created. The shared shape makes backupFailed fill this label too, there with
   * the bare word for recovering.
   */
  readonly recoverButton: string;
  /**
   * Changes its meaning with the situation. In the offer it opens the folder with the copies; in
   * backupFailed the same field holds a plain acknowledgement, "OK" in English and "Aceptar" in
   * Spanish, as there is no folder to open. Code that handles this button therefore can't go by
   * the field name alone.
   */
  readonly openBackupButton: string;
  /**
   * Labels the way out without recovering. Its text is the same in the offer and in backupFailed
   * within each language, and leaving is what the detail of backupFailed asks the user to do.
   */
  readonly quitButton: string;
}

/**
 * Describes a dialog shown after the attempt, when nothing is left to choose: hence one button
 * instead of three. Success and failure share the shape, so one function can show either, and only
 * the texts tell them apart.
 */
export interface RecoveryOutcomeTexts {
  /**
   * States the result at once, recovered or not finished, so that the user knows it before reading
   * the rest.
   */
  readonly title: string;
  /**
   * Says whether the sync store of this environment was rebuilt. On success most languages add
   * that the local database or local data was its source, which tells the user where the contents
   * come from.
   */
  readonly message: string;
  /**
   * Contains {{folder}} in both outcomes and in each language, because the copies are kept whether
   * the recovery worked or not. The path has to be put in here just as in the offer, and it should
   * be the same folder the offer named, since both speak of the same copies.
   */
  readonly detail: string;
  /**
   * Tells what comes next as well as closing the dialog: "Continue" after a success, "Quit" after
   * a failure. The action behind the button has to differ in the same way, or the label would be
   * untrue.
   */
  readonly buttonLabel: string;
}

/**
 * Bundles the four situations of one language. It isn't exported, so other modules get at it by
 * indexing syncRecoveryTexts, while the two exported shapes let them type a function that shows a
 * single dialog. All four members are required, so a language can't be added with only part of its
 * dialogs.
 */
interface SyncRecoveryTexts {
  /**
   * Fits only after both databases and the sync state have been copied, because its detail says so
   * in the past tense and names the folder. Showing it earlier would promise copies that don't
   * exist yet; when the copying fails, backupFailed takes its place.
   */
  readonly offer: RecoveryDialogTexts;
  /** No copies could be made. */
  readonly backupFailed: RecoveryDialogTexts;
  /**
   * Promises three things: the store was rebuilt from local data, the previous store and both
   * copies are still in the folder, and sync stays off until the user turns it on. Code that
   * deleted the old store or switched sync on again by itself would make this text false.
   */
  readonly recovered: RecoveryOutcomeTexts;
  /**
   * Tells the user that the safety copies are still there although the store could not be rebuilt.
   * It sends them to support, and its button quits in each language, so the app isn't meant to
   * carry on from here.
   */
  readonly notRecovered: RecoveryOutcomeTexts;
}

/**
 * Being a full Record and not a partial one, this table can be indexed with any supported language
 * without a check for undefined, and no fallback to English is needed. A language newly added to
 * SupportedUiLanguage is a type error here until its four dialogs are written. When editing a
 * detail, keep {{folder}} spelled exactly so: it stands in three of the four situations of each
 * language, and the compiler sees only a string and won't notice its loss.
 */
export const syncRecoveryTexts: Readonly<Record<SupportedUiLanguage, SyncRecoveryTexts>> = {
  ko: {
    offer: {
      title: '다른 동기화 환경의 데이터를 발견했어요',
      message: '데이터가 섞이기 전에 Orvo가 동기화 저장소 열기를 중단했어요.',
      detail:
        '두 데이터베이스와 동기화 상태의 안전 백업을 만들었습니다. 복구하면 기존 동기화 저장소는 백업 폴더에 보관하고 이 환경용 저장소를 로컬 데이터에서 다시 만듭니다. 백업 위치: {{folder}}',
      recoverButton: '백업 후 복구',
      openBackupButton: '백업 폴더 열기',
      quitButton: '종료',
    },
    backupFailed: {
      title: '동기화 데이터를 안전하게 열 수 없어요',
      message: '이 프로필은 다른 동기화 환경의 데이터를 포함하고 있어요.',
      detail:
        'Orvo는 데이터를 열거나 변경하지 않았지만 안전 백업을 만들 수 없었습니다. 앱을 종료하고 지원팀에 문의해 주세요.',
      recoverButton: '복구',
      openBackupButton: '확인',
      quitButton: '종료',
    },
    recovered: {
      title: '동기화 프로필을 복구했어요',
      message: '이 환경용 동기화 저장소를 로컬 데이터에서 다시 만들었습니다.',
      detail:
        '이전 저장소와 두 안전 백업은 다음 위치에 보관되어 있습니다: {{folder}}. 동기화는 다시 켤 때까지 꺼진 상태로 유지됩니다.',
      buttonLabel: '계속',
    },
    notRecovered: {
      title: '복구를 완료할 수 없어요',
      message: 'Orvo가 동기화 저장소를 다시 만들지 못했습니다.',
      detail:
        '안전 백업은 다음 위치에 보관되어 있습니다: {{folder}}. Orvo를 종료한 뒤 지원팀에 문의해 주세요.',
      buttonLabel: '종료',
    },
  },
  en: {
    offer: {
      title: 'Orvo found data from another sync environment',
      message: 'Orvo stopped before opening the store so your data cannot be mixed.',
      detail:
        "Safety copies of both databases and the sync claim were created. Recovering quarantines the existing sync store in that folder and rebuilds this environment's store from the local database. Backup folder: {{folder}}",
      recoverButton: 'Back Up & Recover',
      openBackupButton: 'Open Backup Folder',
      quitButton: 'Quit',
    },
    backupFailed: {
      title: 'Orvo could not safely open sync data',
      message: 'This profile contains data from another or unknown sync environment.',
      detail:
        'Orvo did not open or change it, but could not create the required safety backups. Quit and contact support before trying to sync again.',
      recoverButton: 'Recover',
      openBackupButton: 'OK',
      quitButton: 'Quit',
    },
    recovered: {
      title: 'Sync profile recovered',
      message: "Orvo rebuilt this environment's sync store from the local database.",
      detail:
        'The previous store and both safety copies remain at {{folder}}. Sync stays off until you explicitly enable it again.',
      buttonLabel: 'Continue',
    },
    notRecovered: {
      title: 'Recovery could not finish',
      message: 'Orvo could not rebuild the sync store.',
      detail:
        'Your safety backups remain at {{folder}}. Orvo will quit without connecting; contact support before trying again.',
      buttonLabel: 'Quit',
    },
  },
  de: {
    offer: {
      title: 'Orvo hat Daten aus einer anderen Synchronisierungsumgebung gefunden',
      message: 'Orvo wurde vor dem Öffnen des Speichers angehalten, damit die Daten nicht vermischt werden.',
      detail:
        'Sicherungen beider Datenbanken und des Synchronisierungsstatus wurden erstellt. Bei der Wiederherstellung wird der vorhandene Synchronisierungsspeicher dort verwahrt und für diese Umgebung aus der lokalen Datenbank neu erstellt. Sicherungsordner: {{folder}}',
      recoverButton: 'Sichern und wiederherstellen',
      openBackupButton: 'Sicherungsordner öffnen',
      quitButton: 'Beenden',
    },
    backupFailed: {
      title: 'Orvo konnte die Synchronisierungsdaten nicht sicher öffnen',
      message: 'Dieses Profil enthält Daten aus einer anderen oder unbekannten Synchronisierungsumgebung.',
      detail:
        'Orvo hat die Daten weder geöffnet noch verändert, konnte aber die erforderlichen Sicherungen nicht erstellen. Beenden Sie Orvo und wenden Sie sich an den Support.',
      recoverButton: 'Wiederherstellen',
      openBackupButton: 'OK',
      quitButton: 'Beenden',
    },
    recovered: {
      title: 'Synchronisierungsprofil wiederhergestellt',
      message:
        'Orvo hat den Synchronisierungsspeicher für diese Umgebung aus der lokalen Datenbank neu erstellt.',
      detail:
        'Der vorherige Speicher und beide Sicherungen bleiben unter {{folder}} erhalten. Die Synchronisierung bleibt deaktiviert, bis Sie sie erneut aktivieren.',
      buttonLabel: 'Fortfahren',
    },
    notRecovered: {
      title: 'Die Wiederherstellung konnte nicht abgeschlossen werden',
      message: 'Orvo konnte den Synchronisierungsspeicher nicht neu erstellen.',
      detail:
        'Ihre Sicherungen bleiben unter {{folder}} erhalten. Orvo wird ohne Verbindung beendet; wenden Sie sich vor einem erneuten Versuch an den Support.',
      buttonLabel: 'Beenden',
    },
  },
  es: {
    offer: {
      title: 'Orvo encontró datos de otro entorno de sincronización',
      message: 'Orvo se detuvo antes de abrir el almacén para que tus datos no se mezclen.',
      detail:
        'Se crearon copias de seguridad de ambas bases de datos y del estado de sincronización. Al recuperar, el almacén de sincronización existente se guarda en esa carpeta y se reconstruye el almacén de este entorno a partir de la base de datos local. Carpeta de copias de seguridad: {{folder}}',
      recoverButton: 'Hacer copia y recuperar',
      openBackupButton: 'Abrir carpeta de copias',
      quitButton: 'Salir',
    },
    backupFailed: {
      title: 'Orvo no pudo abrir los datos de sincronización de forma segura',
      message: 'Este perfil contiene datos de otro entorno de sincronización o de uno desconocido.',
      detail:
        'Orvo no los abrió ni los modificó, pero no pudo crear las copias de seguridad necesarias. Sal de la aplicación y contacta con el soporte antes de volver a sincronizar.',
      recoverButton: 'Recuperar',
      openBackupButton: 'Aceptar',
      quitButton: 'Salir',
    },
    recovered: {
      title: 'Perfil de sincronización recuperado',
      message:
        'Orvo reconstruyó el almacén de sincronización de este entorno a partir de la base de datos local.',
      detail:
        'El almacén anterior y las dos copias de seguridad permanecen en {{folder}}. La sincronización seguirá desactivada hasta que la actives de nuevo.',
      buttonLabel: 'Continuar',
    },
    notRecovered: {
      title: 'No se pudo completar la recuperación',
      message: 'Orvo no pudo reconstruir el almacén de sincronización.',
      detail:
        'Tus copias de seguridad permanecen en {{folder}}. Sal de Orvo y contacta con el soporte antes de volver a intentarlo.',
      buttonLabel: 'Salir',
    },
  },
  fr: {
    offer: {
      title: "Orvo a trouvé des données d'un autre environnement de synchronisation",
      message: "Orvo s'est arrêté avant d'ouvrir le magasin afin que vos données ne soient pas mélangées.",
      detail:
        "Des copies de sécurité des deux bases de données et de l'état de synchronisation ont été créées. La récupération met en quarantaine le magasin de synchronisation existant dans ce dossier et reconstruit le magasin de cet environnement à partir de la base de données locale. Dossier de sauvegarde : {{folder}}",
      recoverButton: 'Sauvegarder et récupérer',
      openBackupButton: 'Ouvrir le dossier de sauvegarde',
      quitButton: 'Quitter',
    },
    backupFailed: {
      title: "Orvo n'a pas pu ouvrir les données de synchronisation en toute sécurité",
      message:
        "Ce profil contient des données provenant d'un autre environnement de synchronisation ou d'un environnement inconnu.",
      detail:
        "Orvo ne les a ni ouvertes ni modifiées, mais n'a pas pu créer les sauvegardes de sécurité requises. Quittez l'application et contactez l'assistance avant de réessayer la synchronisation.",
      recoverButton: 'Récupérer',
      openBackupButton: 'OK',
      quitButton: 'Quitter',
    },
    recovered: {
      title: 'Profil de synchronisation récupéré',
      message:
        'Orvo a reconstruit le magasin de synchronisation de cet environnement à partir de la base de données locale.',
      detail:
        "Le magasin précédent et les deux copies de sécurité restent dans {{folder}}. La synchronisation reste désactivée jusqu'à ce que vous la réactiviez.",
      buttonLabel: 'Continuer',
    },
    notRecovered: {
      title: "La récupération n'a pas pu se terminer",
      message: "Orvo n'a pas pu reconstruire le magasin de synchronisation.",
      detail:
        "Vos copies de sécurité restent dans {{folder}}. Quittez Orvo et contactez l'assistance avant de réessayer.",
      buttonLabel: 'Quitter',
    },
  },
  it: {
    offer: {
      title: 'Orvo ha trovato dati di un altro ambiente di sincronizzazione',
      message: "Orvo si è fermato prima di aprire l'archivio, così i tuoi dati non possono mescolarsi.",
      detail:
        "Sono state create copie di sicurezza di entrambi i database e dello stato di sincronizzazione. Il ripristino conserva l'archivio di sincronizzazione esistente in quella cartella e ricrea l'archivio di questo ambiente dal database locale. Cartella di backup: {{folder}}",
      recoverButton: 'Esegui backup e ripristina',
      openBackupButton: 'Apri cartella di backup',
      quitButton: 'Esci',
    },
    backupFailed: {
      title: 'Orvo non è riuscito ad aprire in sicurezza i dati di sincronizzazione',
      message: 'Questo profilo contiene dati di un altro ambiente di sincronizzazione o di uno sconosciuto.',
      detail:
        "Orvo non li ha aperti né modificati, ma non è riuscito a creare i backup di sicurezza necessari. Esci dall'app e contatta il supporto prima di riprovare la sincronizzazione.",
      recoverButton: 'Ripristina',
      openBackupButton: 'OK',
      quitButton: 'Esci',
    },
    recovered: {
      title: 'Profilo di sincronizzazione ripristinato',
      message: "Orvo ha ricreato l'archivio di sincronizzazione di questo ambiente dal database locale.",
      detail:
        "L'archivio precedente ed entrambe le copie di sicurezza restano in {{folder}}. La sincronizzazione resta disattivata finché non la riattivi.",
      buttonLabel: 'Continua',
    },
    notRecovered: {
      title: 'Impossibile completare il ripristino',
      message: "Orvo non è riuscito a ricreare l'archivio di sincronizzazione.",
      detail:
        'I tuoi backup di sicurezza restano in {{folder}}. Esci da Orvo e contatta il supporto prima di riprovare.',
      buttonLabel: 'Esci',
    },
  },
  ja: {
    offer: {
      title: '別の同期環境のデータが見つかりました',
      message: 'データが混ざらないよう、Orvoはストアを開く前に停止しました。',
      detail:
        '両方のデータベースと同期状態の安全バックアップを作成しました。復旧すると、既存の同期ストアはバックアップフォルダに保管され、この環境用のストアをローカルデータから作り直します。バックアップの場所: {{folder}}',
      recoverButton: 'バックアップして復旧',
      openBackupButton: 'バックアップフォルダを開く',
      quitButton: '終了',
    },
    backupFailed: {
      title: '同期データを安全に開けませんでした',
      message: 'このプロファイルには、別の同期環境または不明な同期環境のデータが含まれています。',
      detail:
        'Orvoはデータを開いたり変更したりしていませんが、必要な安全バックアップを作成できませんでした。アプリを終了し、サポートにお問い合わせください。',
      recoverButton: '復旧',
      openBackupButton: 'OK',
      quitButton: '終了',
    },
    recovered: {
      title: '同期プロファイルを復旧しました',
      message: 'この環境用の同期ストアをローカルデータから作り直しました。',
      detail:
        '以前のストアと2つの安全バックアップは {{folder}} に保管されています。同期は再びオンにするまでオフのままです。',
      buttonLabel: '続行',
    },
    notRecovered: {
      title: '復旧を完了できませんでした',
      message: 'Orvoは同期ストアを作り直せませんでした。',
      detail:
        '安全バックアップは {{folder}} に保管されています。Orvoを終了し、サポートにお問い合わせください。',
      buttonLabel: '終了',
    },
  },
  'zh-Hans': {
    offer: {
      title: '发现来自其他同步环境的数据',
      message: '为避免数据混杂，Orvo 在打开同步存储前已停止。',
      detail:
        '已为两个数据库和同步状态创建安全备份。恢复时会将现有同步存储保留在备份文件夹中，并根据本地数据重建此环境的存储。备份位置：{{folder}}',
      recoverButton: '备份并恢复',
      openBackupButton: '打开备份文件夹',
      quitButton: '退出',
    },
    backupFailed: {
      title: '无法安全打开同步数据',
      message: '此配置文件包含来自其他或未知同步环境的数据。',
      detail: 'Orvo 没有打开或更改这些数据，但无法创建所需的安全备份。请退出应用并联系支持团队后再尝试同步。',
      recoverButton: '恢复',
      openBackupButton: '确定',
      quitButton: '退出',
    },
    recovered: {
      title: '已恢复同步配置文件',
      message: '已根据本地数据重建此环境的同步存储。',
      detail: '之前的存储和两份安全备份保留在 {{folder}}。同步将保持关闭，直到你再次开启。',
      buttonLabel: '继续',
    },
    notRecovered: {
      title: '无法完成恢复',
      message: 'Orvo 无法重建同步存储。',
      detail: '安全备份保留在 {{folder}}。请退出 Orvo 并联系支持团队后再重试。',
      buttonLabel: '退出',
    },
  },
  'zh-Hant': {
    offer: {
      title: '發現來自其他同步環境的資料',
      message: '為避免資料混雜，Orvo 在開啟同步儲存區前已停止。',
      detail:
        '已為兩個資料庫和同步狀態建立安全備份。復原時會將現有同步儲存區保留在備份資料夾中，並根據本機資料重建此環境的儲存區。備份位置：{{folder}}',
      recoverButton: '備份並復原',
      openBackupButton: '開啟備份資料夾',
      quitButton: '結束',
    },
    backupFailed: {
      title: '無法安全開啟同步資料',
      message: '此設定檔包含來自其他或未知同步環境的資料。',
      detail:
        'Orvo 沒有開啟或變更這些資料，但無法建立所需的安全備份。請結束應用程式並聯絡支援團隊後再嘗試同步。',
      recoverButton: '復原',
      openBackupButton: '確定',
      quitButton: '結束',
    },
    recovered: {
      title: '已復原同步設定檔',
      message: '已根據本機資料重建此環境的同步儲存區。',
      detail: '先前的儲存區和兩份安全備份保留在 {{folder}}。同步將維持關閉，直到你再次開啟。',
      buttonLabel: '繼續',
    },
    notRecovered: {
      title: '無法完成復原',
      message: 'Orvo 無法重建同步儲存區。',
      detail: '安全備份保留在 {{folder}}。請結束 Orvo 並聯絡支援團隊後再重試。',
      buttonLabel: '結束',
    },
  },
};
