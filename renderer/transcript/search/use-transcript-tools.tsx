import { useMemo, useRef } from 'react';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { transcriptEntryHasSpeakerLabels } from '#shared/transcript/speakers.ts';
import { getTranslatedText } from '#shared/transcript/text.ts';
import type { TranscriptWithAudio } from '../playback/use-transcript-with-audio.ts';
import { TranscriptCopyMenuContent, useCopyIncludeTimestamps } from './copy-menu.tsx';
import { useCopyTranscript } from './use-copy-transcript.ts';
import { useTranscriptSearch } from './use-transcript-search.ts';

/** What can be done with a transcript as a whole, wherever it is shown: searching and copying it. */
export function useTranscriptTools(noteId: string | null, transcript: TranscriptWithAudio) {
  const scrollArea = useRef<HTMLDivElement>(null);
  const { sections } = transcript;
  const { targetTranslationLanguage } = useTranscription();
  // While the recording plays, this is drawn again several times a second.
  const { translated, hasSpeakers } = useMemo(
    () => ({
      translated: sections.find((entry) => getTranslatedText(entry)?.trim()),
      hasSpeakers: sections.some(transcriptEntryHasSpeakerLabels),
    }),
    [sections],
  );
  // Rows show a translation wherever there is one, also when nothing is translated any more.
  const shownLanguage = translated?.targetLanguage ?? targetTranslationLanguage;
  const search = useTranscriptSearch(sections, shownLanguage, scrollArea, noteId);

  const [includeTimestamps, setIncludeTimestamps] = useCopyIncludeTimestamps();
  const copy = useCopyTranscript(noteId, transcript, includeTimestamps);
  const copyMenu = (
    <TranscriptCopyMenuContent
      hasTranslations={translated !== undefined}
      hasSpeakers={hasSpeakers}
      includeTimestamps={includeTimestamps}
      onToggleIncludeTimestamps={setIncludeTimestamps}
      onCopyTranscript={copy}
    />
  );
  return { scrollArea, search, copyMenu };
}
