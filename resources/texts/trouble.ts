/*
 * Keeps the messages for failures of the notes, the disk, the windows, imports and recordings, in
 * each supported interface language. The English object comes first and its inferred type becomes
 * the contract for the others, so adding a text means adding it to English and then to every
 * language before the code compiles again. Most failures with choices are grouped as a title, a
 * message and often a detail and button labels, while notices that need no choice are single
 * strings. Nothing is filled in here: {{time}} and {{name}} are left for whoever shows the text.
 */
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** What the core says itself when a part of Orvo has failed: the notes' file, their folder, a window or its page. */
const en = {
  notesMissing: {
    title: 'Your notes are missing',
    message: "Orvo can't find your notes on this device.",
  },
  notesDamaged: {
    title: 'Your notes are damaged',
    message: "Orvo can't read some of your notes. The disk may be failing.",
  },
  copy: {
    available: 'The newest copy is from {{time}}. What you wrote after that is only in the damaged notes.',
    availableForMissing: 'The newest copy is from {{time}}.',
    none: 'There is no copy of them on this device. If they are on another disk, connect it and start Orvo again.',
    keepsDamaged: 'The damaged notes are kept beside the copy.',
    restore: 'Put the copy back',
    later: 'Not now',
    startAnew: 'Start without notes',
  },
  hungWindow: {
    title: "Orvo isn't responding",
    message: 'The window has been busy for a while. You can wait, or load it again.',
    detail: 'Loading it again keeps everything that was saved.',
    wait: 'Wait',
    reload: 'Load again',
  },
  failingWindow: {
    title: "Orvo's window keeps failing",
    message: 'The window failed several times in a row.',
    detail: 'Everything that was saved is still there.',
    openAgain: 'Open it again',
  },
  reopenedWindow: 'The window failed and was opened again. Everything that was saved is still there.',
  interruptedImport: 'The import of {{name}} was interrupted. Import it again to have all of it.',
  interruptedNotes:
    'The import of {{name}} was interrupted. Import the same files again for the rest: nothing comes twice.',
  keptFirstPart: 'The part of {{name}} that was imported before stays in your notes, too.',
  recordingWithoutNote:
    'The note you were recording into is no longer there. Your recording is in a new note of your own.',
  recordedElsewhere:
    'This meeting is already being recorded on another computer, so the recording here has stopped.',
  unsentKept:
    "What you wrote in a channel couldn't be sent there. You may no longer be a member. It's now in your personal notes.",
  fullDisk: {
    title: 'Orvo needs more room',
    message: 'The disk is too full to open your notes.',
    detail: 'Nothing is lost. Free some space on the disk that this folder is on, then try again:',
  },
  noScreen: {
    title: "Orvo can't open a window",
    message: 'Orvo needs an X server, and found none.',
    detail:
      'If your desktop runs on Wayland, install XWayland (on Debian and Ubuntu the package “xwayland”) or turn it on, then sign in again.',
  },
  unwritableFolder: {
    title: "Orvo can't save anything",
    message: "Orvo can't write to the folder of your notes:",
    detail: "Make sure that you may write there and that the disk isn't full or locked, then try again.",
    retry: 'Try again',
  },
  quit: 'Quit Orvo',
};

/**
 * Derived from the English object, which is deliberately usable as a type: without as const its
 * values are inferred as string, so a translation may hold other words but must have the same
 * nesting and keys. The type sees only strings, so it can't notice a lost or misspelled slot.
 * Check by hand that {{time}} stays in both copy sentences that carry it, and {{name}} in
 * interruptedImport, interruptedNotes and keptFirstPart.
 */
export type TroubleTexts = typeof en;

/**
 * Some texts differ for a reason. copy.available mentions the damaged notes, which makes no sense
 * when the file is gone, so availableForMissing gives only the time. interruptedNotes promises
 * that importing the same files again adds nothing twice, while interruptedImport makes no such
 * promise; don't merge them. fullDisk.detail and unwritableFolder.message end with a colon because
 * they introduce the folder, so keep the colon last in each language. German, Spanish and Italian
 * address the user informally, French uses vous.
 */
export const troubleTexts: Readonly<Record<SupportedUiLanguage, TroubleTexts>> = {
  en,
  ko: {
    notesMissing: {
      title: '노트를 찾을 수 없습니다',
      message: '이 기기에서 노트를 찾지 못했습니다.',
    },
    notesDamaged: {
      title: '노트가 손상되었습니다',
      message: '일부 노트를 읽을 수 없습니다. 디스크에 문제가 있을 수 있습니다.',
    },
    copy: {
      available: '가장 최근 사본은 {{time}}에 만들어졌습니다. 그 뒤에 쓴 내용은 손상된 노트에만 있습니다.',
      availableForMissing: '가장 최근 사본은 {{time}}에 만들어졌습니다.',
      none: '이 기기에 사본이 없습니다. 노트가 다른 디스크에 있다면 연결한 뒤 Orvo를 다시 시작해 주세요.',
      keepsDamaged: '손상된 노트는 사본 옆에 그대로 보관됩니다.',
      restore: '사본으로 되돌리기',
      later: '나중에',
      startAnew: '노트 없이 시작',
    },
    hungWindow: {
      title: 'Orvo가 응답하지 않습니다',
      message: '창이 한동안 응답하지 않습니다. 기다리거나 다시 불러올 수 있습니다.',
      detail: '다시 불러와도 저장된 내용은 그대로 남습니다.',
      wait: '기다리기',
      reload: '다시 불러오기',
    },
    failingWindow: {
      title: 'Orvo 창에 문제가 계속됩니다',
      message: '창이 여러 번 연달아 종료되었습니다.',
      detail: '저장된 내용은 그대로 있습니다.',
      openAgain: '다시 열기',
    },
    reopenedWindow: '창에 문제가 생겨 다시 열었습니다. 저장된 내용은 그대로 있습니다.',
    interruptedImport: '{{name}} 가져오기가 중단되었습니다. 전체 내용을 보려면 다시 가져오세요.',
    interruptedNotes: '{{name}} 가져오기가 중단되었습니다. 같은 파일을 다시 가져오면 나머지만 추가됩니다.',
    keptFirstPart: '{{name}}에서 이전에 가져온 부분도 노트에 그대로 남아 있습니다.',
    recordingWithoutNote: '녹음하던 노트가 더 이상 없습니다. 녹음은 새 개인 노트에 있습니다.',
    recordedElsewhere: '이 회의는 이미 다른 컴퓨터에서 녹음되고 있어 여기서는 녹음이 중지되었습니다.',
    unsentKept:
      '채널에 작성한 내용을 보내지 못했습니다. 더 이상 멤버가 아닐 수 있습니다. 내용은 이제 개인 노트에 있습니다.',
    fullDisk: {
      title: '저장 공간이 부족합니다',
      message: '디스크가 가득 차 노트를 열 수 없습니다.',
      detail: '사라진 내용은 없습니다. 이 폴더가 있는 디스크의 공간을 확보한 뒤 다시 시도해 주세요:',
    },
    noScreen: {
      title: 'Orvo가 창을 열 수 없습니다',
      message: 'Orvo에 필요한 X 서버를 찾지 못했습니다.',
      detail:
        "Wayland 데스크톱이라면 XWayland를 설치하거나(Debian과 Ubuntu에서는 'xwayland' 패키지) 켠 다음 다시 로그인해 주세요.",
    },
    unwritableFolder: {
      title: '저장할 수 없습니다',
      message: '노트 폴더에 쓸 수 없습니다:',
      detail: '폴더에 쓸 권한이 있는지, 디스크가 가득 차거나 잠기지 않았는지 확인한 뒤 다시 시도해 주세요.',
      retry: '다시 시도',
    },
    quit: 'Orvo 종료',
  },
  de: {
    notesMissing: {
      title: 'Deine Notizen fehlen',
      message: 'Orvo findet deine Notizen auf diesem Gerät nicht.',
    },
    notesDamaged: {
      title: 'Deine Notizen sind beschädigt',
      message: 'Orvo kann einige Notizen nicht lesen. Vielleicht ist der Datenträger defekt.',
    },
    copy: {
      available:
        'Die neueste Kopie ist vom {{time}}. Was du danach geschrieben hast, steht nur in den beschädigten Notizen.',
      availableForMissing: 'Die neueste Kopie ist vom {{time}}.',
      none: 'Auf diesem Gerät gibt es keine Kopie. Liegen die Notizen auf einem anderen Datenträger, verbinde ihn und starte Orvo neu.',
      keepsDamaged: 'Die beschädigten Notizen bleiben neben der Kopie erhalten.',
      restore: 'Kopie zurückholen',
      later: 'Nicht jetzt',
      startAnew: 'Ohne Notizen starten',
    },
    hungWindow: {
      title: 'Orvo reagiert nicht',
      message: 'Das Fenster ist seit einer Weile beschäftigt. Du kannst warten oder es neu laden.',
      detail: 'Alles Gespeicherte bleibt beim Neuladen erhalten.',
      wait: 'Warten',
      reload: 'Neu laden',
    },
    failingWindow: {
      title: 'Das Fenster von Orvo stürzt immer wieder ab',
      message: 'Das Fenster ist mehrmals hintereinander abgestürzt.',
      detail: 'Alles Gespeicherte ist noch da.',
      openAgain: 'Wieder öffnen',
    },
    reopenedWindow: 'Das Fenster ist abgestürzt und wurde wieder geöffnet. Alles Gespeicherte ist noch da.',
    interruptedImport:
      'Der Import von {{name}} wurde unterbrochen. Importiere die Aufnahme noch einmal, um alles zu haben.',
    interruptedNotes:
      'Der Import von {{name}} wurde unterbrochen. Importiere dieselben Dateien noch einmal für den Rest: Nichts kommt doppelt.',
    keptFirstPart: 'Der schon importierte Teil von {{name}} bleibt auch in deinen Notizen.',
    recordingWithoutNote:
      'Die Notiz, in die du aufgenommen hast, gibt es nicht mehr. Deine Aufnahme ist in einer neuen eigenen Notiz.',
    recordedElsewhere:
      'Dieses Meeting wird schon auf einem anderen Computer aufgenommen. Die Aufnahme hier wurde beendet.',
    unsentKept:
      'Was du in einem Kanal geschrieben hast, konnte nicht dorthin gesendet werden. Vielleicht bist du kein Mitglied mehr. Es ist jetzt in deinen persönlichen Notizen.',
    fullDisk: {
      title: 'Orvo braucht mehr Platz',
      message: 'Der Datenträger ist zu voll, um deine Notizen zu öffnen.',
      detail:
        'Nichts ist verloren. Schaffe Platz auf dem Datenträger dieses Ordners und versuche es dann erneut:',
    },
    noScreen: {
      title: 'Orvo kann kein Fenster öffnen',
      message: 'Orvo braucht einen X-Server und hat keinen gefunden.',
      detail:
        'Läuft dein Desktop mit Wayland, dann installiere XWayland (unter Debian und Ubuntu das Paket „xwayland“) oder schalte es ein und melde dich neu an.',
    },
    unwritableFolder: {
      title: 'Orvo kann nichts speichern',
      message: 'Orvo kann nicht in den Ordner deiner Notizen schreiben:',
      detail:
        'Prüfe, ob du dort schreiben darfst und ob der Datenträger voll oder gesperrt ist, und versuche es dann erneut.',
      retry: 'Erneut versuchen',
    },
    quit: 'Orvo beenden',
  },
  es: {
    notesMissing: {
      title: 'Faltan tus notas',
      message: 'Orvo no encuentra tus notas en este dispositivo.',
    },
    notesDamaged: {
      title: 'Tus notas están dañadas',
      message: 'Orvo no puede leer algunas notas. Puede que el disco esté fallando.',
    },
    copy: {
      available:
        'La copia más reciente es del {{time}}. Lo que escribiste después solo está en las notas dañadas.',
      availableForMissing: 'La copia más reciente es del {{time}}.',
      none: 'No hay ninguna copia en este dispositivo. Si están en otro disco, conéctalo y vuelve a iniciar Orvo.',
      keepsDamaged: 'Las notas dañadas se conservan junto a la copia.',
      restore: 'Recuperar la copia',
      later: 'Ahora no',
      startAnew: 'Empezar sin notas',
    },
    hungWindow: {
      title: 'Orvo no responde',
      message: 'La ventana lleva un rato ocupada. Puedes esperar o cargarla de nuevo.',
      detail: 'Al cargarla de nuevo se conserva todo lo guardado.',
      wait: 'Esperar',
      reload: 'Cargar de nuevo',
    },
    failingWindow: {
      title: 'La ventana de Orvo falla una y otra vez',
      message: 'La ventana ha fallado varias veces seguidas.',
      detail: 'Todo lo guardado sigue ahí.',
      openAgain: 'Abrirla de nuevo',
    },
    reopenedWindow: 'La ventana falló y se abrió de nuevo. Todo lo guardado sigue ahí.',
    interruptedImport: 'Se interrumpió la importación de {{name}}. Impórtalo de nuevo para tenerlo completo.',
    interruptedNotes:
      'Se interrumpió la importación de {{name}}. Importa de nuevo los mismos archivos para tener el resto: nada se duplica.',
    keptFirstPart: 'La parte de {{name}} que ya se había importado también se queda en tus notas.',
    recordingWithoutNote: 'La nota en la que grababas ya no está. Tu grabación está en una nota nueva tuya.',
    recordedElsewhere:
      'Esta reunión ya se está grabando en otro ordenador. La grabación de aquí se ha detenido.',
    unsentKept:
      'Lo que escribiste en un canal no se pudo enviar. Puede que ya no seas miembro. Ahora está en tus notas personales.',
    fullDisk: {
      title: 'Orvo necesita más espacio',
      message: 'El disco está demasiado lleno para abrir tus notas.',
      detail: 'No se ha perdido nada. Libera espacio en el disco de esta carpeta y vuelve a intentarlo:',
    },
    noScreen: {
      title: 'Orvo no puede abrir ninguna ventana',
      message: 'Orvo necesita un servidor X y no ha encontrado ninguno.',
      detail:
        'Si tu escritorio usa Wayland, instala XWayland (en Debian y Ubuntu, el paquete «xwayland») o actívalo y vuelve a iniciar sesión.',
    },
    unwritableFolder: {
      title: 'Orvo no puede guardar nada',
      message: 'Orvo no puede escribir en la carpeta de tus notas:',
      detail:
        'Comprueba que puedes escribir en ella y que el disco no está lleno ni bloqueado, y vuelve a intentarlo.',
      retry: 'Volver a intentar',
    },
    quit: 'Salir de Orvo',
  },
  fr: {
    notesMissing: {
      title: 'Vos notes sont introuvables',
      message: 'Orvo ne trouve pas vos notes sur cet appareil.',
    },
    notesDamaged: {
      title: 'Vos notes sont endommagées',
      message: 'Orvo ne peut pas lire certaines notes. Le disque est peut-être défaillant.',
    },
    copy: {
      available:
        'La copie la plus récente date du {{time}}. Ce que vous avez écrit ensuite ne se trouve que dans les notes endommagées.',
      availableForMissing: 'La copie la plus récente date du {{time}}.',
      none: "Il n'y a aucune copie sur cet appareil. Si vos notes sont sur un autre disque, connectez-le et redémarrez Orvo.",
      keepsDamaged: 'Les notes endommagées sont conservées à côté de la copie.',
      restore: 'Rétablir la copie',
      later: 'Pas maintenant',
      startAnew: 'Démarrer sans notes',
    },
    hungWindow: {
      title: 'Orvo ne répond pas',
      message: 'La fenêtre est occupée depuis un moment. Vous pouvez attendre ou la recharger.',
      detail: 'Tout ce qui a été enregistré est conservé.',
      wait: 'Attendre',
      reload: 'Recharger',
    },
    failingWindow: {
      title: "La fenêtre d'Orvo se ferme sans cesse",
      message: "La fenêtre s'est arrêtée plusieurs fois de suite.",
      detail: 'Tout ce qui a été enregistré est toujours là.',
      openAgain: 'La rouvrir',
    },
    reopenedWindow:
      "La fenêtre s'est arrêtée et a été rouverte. Tout ce qui a été enregistré est toujours là.",
    interruptedImport:
      "L'importation de {{name}} a été interrompue. Importez-le à nouveau pour l'avoir en entier.",
    interruptedNotes:
      'L’importation de {{name}} a été interrompue. Importez à nouveau les mêmes fichiers pour avoir le reste : rien n’est ajouté deux fois.',
    keptFirstPart: 'La partie de {{name}} déjà importée reste aussi dans vos notes.',
    recordingWithoutNote:
      'La note dans laquelle vous enregistriez n’est plus là. Votre enregistrement est dans une nouvelle note à vous.',
    recordedElsewhere:
      'Cette réunion est déjà enregistrée sur un autre ordinateur. L’enregistrement ici s’est arrêté.',
    unsentKept:
      'Ce que vous avez écrit dans un canal n’a pas pu y être envoyé. Vous n’en êtes peut-être plus membre. C’est maintenant dans vos notes personnelles.',
    fullDisk: {
      title: "Orvo a besoin de plus d'espace",
      message: 'Le disque est trop plein pour ouvrir vos notes.',
      detail: "Rien n'est perdu. Libérez de l'espace sur le disque de ce dossier, puis réessayez :",
    },
    noScreen: {
      title: 'Orvo ne peut pas ouvrir de fenêtre',
      message: 'Orvo a besoin d’un serveur X et n’en a trouvé aucun.',
      detail:
        'Si votre bureau utilise Wayland, installez XWayland (sous Debian et Ubuntu, le paquet « xwayland ») ou activez-le, puis reconnectez-vous.',
    },
    unwritableFolder: {
      title: 'Orvo ne peut rien enregistrer',
      message: 'Orvo ne peut pas écrire dans le dossier de vos notes :',
      detail:
        "Vérifiez que vous pouvez y écrire et que le disque n'est ni plein ni verrouillé, puis réessayez.",
      retry: 'Réessayer',
    },
    quit: 'Quitter Orvo',
  },
  it: {
    notesMissing: {
      title: 'Le tue note non ci sono',
      message: 'Orvo non trova le tue note su questo dispositivo.',
    },
    notesDamaged: {
      title: 'Le tue note sono danneggiate',
      message: 'Orvo non riesce a leggere alcune note. Il disco potrebbe essere guasto.',
    },
    copy: {
      available: 'Copia più recente: {{time}}. Quello che hai scritto dopo è solo nelle note danneggiate.',
      availableForMissing: 'Copia più recente: {{time}}.',
      none: 'Su questo dispositivo non ce n’è una copia. Se sono su un altro disco, collegalo e riavvia Orvo.',
      keepsDamaged: 'Le note danneggiate restano accanto alla copia.',
      restore: 'Ripristina la copia',
      later: 'Non ora',
      startAnew: 'Inizia senza note',
    },
    hungWindow: {
      title: 'Orvo non risponde',
      message: 'La finestra è occupata da un po’. Puoi aspettare o ricaricarla.',
      detail: 'Ricaricandola resta tutto ciò che è stato salvato.',
      wait: 'Aspetta',
      reload: 'Ricarica',
    },
    failingWindow: {
      title: 'La finestra di Orvo continua a chiudersi',
      message: 'La finestra si è interrotta più volte di seguito.',
      detail: 'Tutto ciò che è stato salvato è ancora lì.',
      openAgain: 'Riaprila',
    },
    reopenedWindow:
      'La finestra si è interrotta ed è stata riaperta. Tutto ciò che è stato salvato è ancora lì.',
    interruptedImport: "L'importazione di {{name}} si è interrotta. Importalo di nuovo per averlo completo.",
    interruptedNotes:
      'L’importazione di {{name}} è stata interrotta. Importa di nuovo gli stessi file per avere il resto: nulla viene duplicato.',
    keptFirstPart: 'Anche la parte di {{name}} già importata resta nelle tue note.',
    recordingWithoutNote:
      'La nota in cui stavi registrando non c’è più. La tua registrazione è in una nuova nota personale.',
    recordedElsewhere:
      'Questa riunione è già in registrazione su un altro computer. La registrazione qui è terminata.',
    unsentKept:
      'Ciò che hai scritto in un canale non è stato inviato. Forse non ne fai più parte. Ora è nelle tue note personali.',
    fullDisk: {
      title: 'Orvo ha bisogno di più spazio',
      message: 'Il disco è troppo pieno per aprire le tue note.',
      detail: 'Non si è perso nulla. Libera spazio sul disco di questa cartella, poi riprova:',
    },
    noScreen: {
      title: 'Orvo non può aprire finestre',
      message: 'Orvo ha bisogno di un server X e non ne ha trovato nessuno.',
      detail:
        'Se il tuo desktop usa Wayland, installa XWayland (su Debian e Ubuntu il pacchetto “xwayland”) o attivalo, poi accedi di nuovo.',
    },
    unwritableFolder: {
      title: 'Orvo non può salvare nulla',
      message: 'Orvo non può scrivere nella cartella delle tue note:',
      detail: 'Controlla di poterci scrivere e che il disco non sia pieno o bloccato, poi riprova.',
      retry: 'Riprova',
    },
    quit: 'Esci da Orvo',
  },
  ja: {
    notesMissing: {
      title: 'ノートが見つかりません',
      message: 'このデバイスにノートが見つかりませんでした。',
    },
    notesDamaged: {
      title: 'ノートが破損しています',
      message: '一部のノートを読み込めません。ディスクに問題がある可能性があります。',
    },
    copy: {
      available: '最新のコピーは{{time}}のものです。それ以降に書いた内容は破損したノートにのみあります。',
      availableForMissing: '最新のコピーは{{time}}のものです。',
      none: 'このデバイスにコピーはありません。ノートが別のディスクにある場合は、接続してからOrvoを再起動してください。',
      keepsDamaged: '破損したノートはコピーとは別に残ります。',
      restore: 'コピーに戻す',
      later: '今はしない',
      startAnew: 'ノートなしで開始',
    },
    hungWindow: {
      title: 'Orvoが応答していません',
      message: 'ウィンドウがしばらく応答していません。待つか、再読み込みできます。',
      detail: '再読み込みしても、保存済みの内容は残ります。',
      wait: '待つ',
      reload: '再読み込み',
    },
    failingWindow: {
      title: 'Orvoのウィンドウで問題が続いています',
      message: 'ウィンドウが続けて何度も終了しました。',
      detail: '保存済みの内容は残っています。',
      openAgain: 'もう一度開く',
    },
    reopenedWindow: 'ウィンドウに問題が起きたため、開き直しました。保存済みの内容は残っています。',
    interruptedImport:
      '{{name}} のインポートが中断されました。すべてを入れるには、もう一度インポートしてください。',
    interruptedNotes:
      '{{name}}の読み込みが中断されました。同じファイルをもう一度読み込むと、残りだけが追加されます。',
    keptFirstPart: '{{name}} のすでにインポートした部分も、ノートに残ります。',
    recordingWithoutNote: '録音していたノートはもうありません。録音は新しい個人ノートにあります。',
    recordedElsewhere: 'この会議はすでに別のコンピューターで録音されているため、ここでの録音は停止しました。',
    unsentKept:
      'チャンネルに書いた内容を送信できませんでした。メンバーではなくなった可能性があります。内容は個人のノートにあります。',
    fullDisk: {
      title: '空き容量が足りません',
      message: 'ディスクの空き容量が足りないため、ノートを開けません。',
      detail:
        '失われた内容はありません。このフォルダがあるディスクの空き容量を増やして、もう一度お試しください:',
    },
    noScreen: {
      title: 'ウィンドウを開けません',
      message: 'Orvoに必要なXサーバーが見つかりませんでした。',
      detail:
        'Waylandのデスクトップをお使いの場合は、XWaylandをインストールするか（DebianとUbuntuでは「xwayland」パッケージ）オンにして、ログインし直してください。',
    },
    unwritableFolder: {
      title: '保存できません',
      message: 'ノートのフォルダに書き込めません:',
      detail:
        '書き込む権限があるか、ディスクがいっぱいまたはロックされていないかを確認して、もう一度お試しください。',
      retry: '再試行',
    },
    quit: 'Orvoを終了',
  },
  'zh-Hans': {
    notesMissing: {
      title: '找不到你的笔记',
      message: 'Orvo 在此设备上找不到你的笔记。',
    },
    notesDamaged: {
      title: '你的笔记已损坏',
      message: 'Orvo 无法读取部分笔记。磁盘可能有故障。',
    },
    copy: {
      available: '最新的副本来自 {{time}}。此后写的内容只在损坏的笔记中。',
      availableForMissing: '最新的副本来自 {{time}}。',
      none: '此设备上没有副本。如果笔记在其他磁盘上，请连接该磁盘后重新启动 Orvo。',
      keepsDamaged: '损坏的笔记会保留在副本旁边。',
      restore: '恢复副本',
      later: '暂不',
      startAnew: '不带笔记启动',
    },
    hungWindow: {
      title: 'Orvo 没有响应',
      message: '窗口已有一段时间没有响应。你可以等待，或重新加载。',
      detail: '重新加载后，已保存的内容仍会保留。',
      wait: '等待',
      reload: '重新加载',
    },
    failingWindow: {
      title: 'Orvo 的窗口反复出错',
      message: '窗口连续多次意外结束。',
      detail: '已保存的内容都还在。',
      openAgain: '再次打开',
    },
    reopenedWindow: '窗口出错后已重新打开。已保存的内容都还在。',
    interruptedImport: '{{name}} 的导入已中断。请重新导入以获得全部内容。',
    interruptedNotes: '{{name}} 的导入已中断。请重新导入相同的文件以补全其余内容，不会重复。',
    keptFirstPart: '{{name}} 之前已导入的部分也会保留在笔记中。',
    recordingWithoutNote: '你录音的笔记已不存在。录音在一篇新的个人笔记中。',
    recordedElsewhere: '此会议已在另一台电脑上录音，因此这里的录音已停止。',
    unsentKept: '你在频道中写的内容无法发送。你可能已不再是成员。内容现在在你的个人笔记中。',
    fullDisk: {
      title: 'Orvo 需要更多空间',
      message: '磁盘空间不足，无法打开你的笔记。',
      detail: '没有丢失任何内容。请在此文件夹所在的磁盘上腾出空间，然后重试：',
    },
    noScreen: {
      title: 'Orvo 无法打开窗口',
      message: 'Orvo 需要 X 服务器，但没有找到。',
      detail:
        '如果你的桌面使用 Wayland，请安装 XWayland（在 Debian 和 Ubuntu 上是“xwayland”软件包）或将其打开，然后重新登录。',
    },
    unwritableFolder: {
      title: 'Orvo 无法保存任何内容',
      message: 'Orvo 无法写入你的笔记文件夹：',
      detail: '请确认你有写入权限，且磁盘未满、未锁定，然后重试。',
      retry: '重试',
    },
    quit: '退出 Orvo',
  },
  'zh-Hant': {
    notesMissing: {
      title: '找不到你的筆記',
      message: 'Orvo 在此裝置上找不到你的筆記。',
    },
    notesDamaged: {
      title: '你的筆記已損毀',
      message: 'Orvo 無法讀取部分筆記。磁碟可能有故障。',
    },
    copy: {
      available: '最新的副本來自 {{time}}。之後寫的內容只在損毀的筆記中。',
      availableForMissing: '最新的副本來自 {{time}}。',
      none: '此裝置上沒有副本。如果筆記在其他磁碟上，請連接該磁碟後重新啟動 Orvo。',
      keepsDamaged: '損毀的筆記會保留在副本旁邊。',
      restore: '還原副本',
      later: '暫時不要',
      startAnew: '不帶筆記啟動',
    },
    hungWindow: {
      title: 'Orvo 沒有回應',
      message: '視窗已有一段時間沒有回應。你可以等待，或重新載入。',
      detail: '重新載入後，已儲存的內容仍會保留。',
      wait: '等待',
      reload: '重新載入',
    },
    failingWindow: {
      title: 'Orvo 的視窗不斷發生錯誤',
      message: '視窗連續多次意外結束。',
      detail: '已儲存的內容都還在。',
      openAgain: '再次開啟',
    },
    reopenedWindow: '視窗發生錯誤後已重新開啟。已儲存的內容都還在。',
    interruptedImport: '{{name}} 的匯入已中斷。請重新匯入以取得全部內容。',
    interruptedNotes: '{{name}} 的匯入已中斷。請重新匯入相同的檔案以補齊其餘內容，不會重複。',
    keptFirstPart: '{{name}} 先前已匯入的部分也會保留在筆記中。',
    recordingWithoutNote: '你錄音的筆記已不存在。錄音在一則新的個人筆記中。',
    recordedElsewhere: '此會議已在另一台電腦上錄音，因此這裡的錄音已停止。',
    unsentKept: '你在頻道中寫的內容無法傳送。你可能已不再是成員。內容現在在你的個人筆記中。',
    fullDisk: {
      title: 'Orvo 需要更多空間',
      message: '磁碟空間不足，無法開啟你的筆記。',
      detail: '沒有遺失任何內容。請在此資料夾所在的磁碟上騰出空間，然後再試一次：',
    },
    noScreen: {
      title: 'Orvo 無法開啟視窗',
      message: 'Orvo 需要 X 伺服器，但找不到。',
      detail:
        '如果你的桌面使用 Wayland，請安裝 XWayland（在 Debian 和 Ubuntu 上是「xwayland」套件）或將其開啟，然後重新登入。',
    },
    unwritableFolder: {
      title: 'Orvo 無法儲存任何內容',
      message: 'Orvo 無法寫入你的筆記資料夾：',
      detail: '請確認你有寫入權限，且磁碟未滿、未鎖定，然後再試一次。',
      retry: '再試一次',
    },
    quit: '結束 Orvo',
  },
};
