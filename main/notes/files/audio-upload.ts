/*
 * Takes an audio file sent by a window and makes it the recording of a note. The checks on format,
 * note and existing recording come before the bytes are stored, and each one that fails ends the
 * upload with a failure answer. Storing then writes the file and creates the component for it,
 * while progress events go back to the sending window. Errors thrown on the way are logged and
 * turned into an answer too, so the caller looks at the result instead of catching.
 */
import type { AudioFileUpload, AudioUploadResult } from '#bridge/contract/note-components.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { safeSend } from '#bridge/server/events.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getStoragePath } from '#main/database/paths.ts';
import { failureAnswer } from '#shared/coded-error.ts';
import { HOME_AUDIO_EXTENSIONS } from '#shared/recording/audio-import.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { DatabaseService } from '../database-service.ts';
import { extensionOf, lastPathPart, storeNewFile, titleOf } from './stored-files.ts';

/** Keeps an audio file as the note's recording. The window that sent it hears how far it is. */
export async function saveAudioFile(sender: Sender, upload: AudioFileUpload): Promise<AudioUploadResult> {
  try {
    // Without `await` here, a rejection of `save` would pass by the `catch` below.
    return await save(sender, upload);
  } catch (error) {
    console.error('오디오 파일 저장 오류:', error);
    return failureAnswer(error, '오디오 파일 저장 중 오류가 발생했습니다.');
  }
}

async function save(
  sender: Sender,
  { fileName, fileData, ...upload }: AudioFileUpload,
): Promise<AudioUploadResult> {
  const extensions: readonly string[] = HOME_AUDIO_EXTENSIONS;
  if (!extensions.includes(extensionOf(fileName))) {
    return failureAnswer(`지원하지 않는 오디오 형식입니다. 지원 형식: ${extensions.join(', ')}`);
  }
  const name = lastPathPart(fileName);
  // A given id wins over `createNewNote`, and an empty one counts as none. Null means that
  // creating the note failed, undefined that no note was asked for, so null has to be tested
  // first.
  const noteId = upload.noteId || (upload.createNewNote ? await createNote(titleOf(name)) : undefined);
  if (noteId === null) return failureAnswer('강의 노트 생성에 실패했습니다.');
  if (!noteId) return failureAnswer('노트 ID가 필요합니다.');

  const { noteComponents } = DatabaseService.getInstance();
  if ((await noteComponents.getNoteComponentsByType(noteId, 'recording')).length > 0) {
    return failureAnswer(
      '이미 오디오 파일이 업로드되어 있습니다. 현재는 노트당 하나의 오디오 파일만 지원합니다.',
    );
  }

  // Read once, so that every progress event of this upload names the same account.
  const accountId = getAccountOperationContext()?.accountId ?? null;
  const report = (progress: number) =>
    safeSend(sender, 'noteComponents:audioUploadProgress', { accountId, noteId, progress });
  report(10);
  const { filePath, component } = await storeNewFile(
    {
      folder: getStoragePath('recordings'),
      originalFileName: name,
      bytes: fileData,
      // Writing covers 30 to 80: with half of the bytes written, 30 + 0.5 * 50 gives 55. For an
      // empty file, `|| 1` avoids a division by zero.
      onWritten: (written) => report(30 + Math.round((written / (fileData.length || 1)) * 50)),
    },
    async (path) => {
      report(85);
      const recording = { note_id: noteId, component_type: 'recording', title: titleOf(name) } as const;
      return {
        filePath: path,
        component: await noteComponents.createNoteComponentWithFile(recording, path),
      };
    },
  );
  // The reason is in the log; the file stays, so that the recording isn't lost.
  if (!component) return failureAnswer('오디오 파일 저장 중 오류가 발생했습니다.');
  report(100);
  return { success: true, noteId, filePath, component };
}

/**
 * Null, after logging, lets `save` answer that the note failed, not the audio file.
 */
async function createNote(title: string): Promise<string | null> {
  try {
    const { lectureNotes } = DatabaseService.getInstance();
    const note = await lectureNotes.createLectureNote({
      title,
      lecture_date: getLocalDateString(new Date()),
    });
    return note.id;
  } catch (error) {
    console.error('오디오 파일 저장 오류:', error);
    return null;
  }
}
