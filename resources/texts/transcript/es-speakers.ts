/*
 * Provides the Spanish texts for telling speakers apart and naming them, along with those for
 * cloud transcription, summary options, speaking shares and the choice of GPU. The entries form
 * one flat object without nesting or logic. esTranscript spreads it after the summary table and
 * before the sections table, so a key repeated in the summary table would take its value from
 * here, while one repeated in the sections table would lose to that later one. The type import
 * ties the entries to the English table during type checking and disappears from the running
 * program.
 */
import type { Translation } from '../text-table.ts';
import type { enTranscriptSpeakers } from './en-speakers.ts';

/**
 * The percent sign in diarizeTranscriptRunning belongs to the text, so progress has to arrive as a
 * bare number: 40 gives "Distinguiendo hablantes 40%". Likewise speaker with number 2 gives
 * "Hablante 2". The locked and upload messages cover three states of a note: speakers separated,
 * not separated, or separated in parts. In the first two the user is told which way to switch the
 * option before adding audio; in the mixed state neither setting fits, so the text points to a new
 * note. gpuErrorUseAuto quotes the label in gpuDeviceAuto, so change the word "Auto" in both
 * together.
 */
export const esTranscriptSpeakers: Translation<typeof enTranscriptSpeakers> = {
  // cloud transcription and speaker separation
  diarization: 'Distinguir hablantes',
  diarizationDescription: 'La transcripción muestra quién dijo qué',
  diarizationClear: 'No distinguir hablantes',
  diarizationClearDescription: 'La transcripción no mostrará quién dijo qué',
  recordingOptionsTranscription: 'Transcripción',
  cloudTranscription: 'Transcripción en la nube',
  cloudTranscriptionDescription:
    'Transcribe más rápido y con más precisión. Para ello, tu audio se envía a la nube.',
  cloudTranscriptionIntelMacOnly: 'Los Mac con procesador Intel solo transcriben en la nube.',
  cloudTranscriptionAlwaysOn: 'Siempre activada',
  chatgptTranscription: 'Transcribir con ChatGPT',
  chatgptTranscriptionDescription: 'Usa tu cuenta de ChatGPT para transcribir grabaciones',
  cloudTranscriptionLoginRequired: 'Inicia sesión para usar la transcripción en la nube.',
  diarizationInitializing: 'Preparando la distinción de hablantes...',
  diarizationFinalizing: 'Terminando la distinción de hablantes...',

  // speakers, and separating them in a saved transcript
  speaker: 'Hablante {{number}}',
  renameSpeaker: 'Cambiar el nombre del hablante',
  renameSpeakerScope: 'El nuevo nombre se aplica a toda la nota.',
  resetSpeakerName: 'Restablecer el nombre',
  speakerRenameFailed: 'No se pudo cambiar el nombre del hablante',
  speakerSuggestionChip: 'Sugerido',
  speakerSuggestionAccept: 'Usar este nombre',
  speakerSuggestionDismiss: 'Descartar este nombre',
  speakerAutoRecognized: 'Reconocido',
  speakerAutoRecognizedTooltip: 'Orvo reconoció a este hablante por su voz',
  speakerRenameSearchPlaceholder: 'Busca o escribe un nombre...',
  speakerRenameSuggestionGroup: 'Sugerencia',
  speakerRenameVoiceMatch: 'La voz coincide',
  speakerRenameProfilesGroup: 'Perfiles de hablantes',
  speakerRenameMeBadge: 'Yo',
  speakerRenameCreateProfile: 'Crear un perfil de hablante para {{name}}',
  speakerRenameThisNoteOnly: 'Usar este nombre solo en esta nota',
  speakerRenameManageProfiles: 'Gestionar los perfiles de hablantes',
  diarizationError: 'No se pudieron distinguir los hablantes',
  diarizationBatteryWarning: 'Distinguir hablantes gasta más batería.',
  diarizationLockedOn: 'Los hablantes de esta transcripción ya están distinguidos.',
  diarizationLockedOff: 'Esta transcripción se hizo sin distinguir hablantes.',
  diarizationUploadRequiresDiarized:
    'La transcripción de esta nota distingue hablantes. Activa esa opción para añadir este audio.',
  diarizationUploadRequiresStandard:
    'La transcripción de esta nota no distingue hablantes. Desactiva esa opción para añadir este audio.',
  diarizationLockedMixed:
    'Solo partes de la transcripción de esta nota distinguen hablantes, así que no se puede añadir audio. Añádelo a una nota nueva.',
  diarizeTranscript: 'Distinguir hablantes',
  diarizeTranscriptRunning: 'Distinguiendo hablantes {{progress}}%',
  diarizeTranscriptConfirmTitle: '¿Distinguir los hablantes de esta transcripción?',
  diarizeTranscriptConfirmDescription:
    'Orvo reconoce a los hablantes en la grabación guardada y divide la transcripción por hablante. El texto se queda como está; solo se vuelven a transcribir las secciones largas en las que hablan varias personas.',
  diarizeSpeakerlessConfirmDescription:
    'Orvo reconoce a los hablantes en la grabación guardada y los completa donde faltan.',
  diarizeTranscriptDone: 'Hablantes distinguidos',
  diarizeTranscriptRecordingMissing: 'Esta nota no tiene ninguna grabación en la que reconocer hablantes',
  transcriptionRestartRequired:
    'El motor de voz ha dejado de responder. Reinicia Orvo y vuelve a intentarlo.',

  // options of a summary
  addInstruction: 'Añadir instrucciones',
  additionalInstructionPlaceholder: 'Añade instrucciones concretas...',
  summaryOptions: 'Opciones del resumen',
  summaryModeLabel: 'Plantilla',
  summaryContextLabel: 'Fuentes',
  summaryModelLabel: 'Modelo',

  // notes beside a running recording, and speaking shares
  collectingAudio: 'Escuchando...',
  processingRemainingAudio: 'Procesando el audio restante...',
  speakerRecognitionAccuracyInfo: 'Puede que no siempre se reconozca bien a los hablantes.',
  recordingConsentNotice: 'Avisa a todos de que estás grabando.',
  speakerShare: 'Tiempo de palabra',
  generateSpeakerSummaries: 'Resumir por hablante',
  speakerSummariesGenerating: 'Resumiendo por hablante...',
  regenerateSpeakerSummaries: 'Volver a resumir por hablante',
  speakerSummariesFailed: 'No se pudo resumir por hablante',

  // choosing the GPU, and its failures
  gpuDevice: 'GPU',
  gpuDeviceAuto: 'Auto',
  gpuDeviceAutoDescription: 'Orvo elige la mejor GPU',
  gpuDeviceDescription: 'La GPU que se usa para el reconocimiento de voz',
  gpuInitTrying: 'Probando {{deviceName}}...',
  gpuInitFailed: 'No se pudo iniciar la GPU',
  gpuInitFailedDescription:
    'El reconocimiento de voz no pudo iniciarse en esta GPU. Prueba con otra o deja que Orvo elija.',
  gpuInitAllFailed: 'No se pudo iniciar ninguna GPU',
  gpuInitAllFailedDescription:
    'No se pudo iniciar ninguna de las GPU disponibles. Puede que el reconocimiento de voz no funcione en este sistema.',
  gpuInitAllFailedDetail: 'Se probaron estos dispositivos:',
  gpuErrorReportTitle: 'Informe de error de GPU',
  gpuErrorCopyReport: 'Copiar informe de error',
  gpuErrorReportCopied: 'Informe de error copiado al portapapeles',
  gpuErrorReportFeedback: 'Envía este informe para que podamos investigarlo:',
  gpuErrorFeedbackLink: 'Enviar comentarios',
  gpuErrorTryAnother: 'Probar otra GPU',
  gpuErrorUseAuto: 'Usar el modo Auto',
};
