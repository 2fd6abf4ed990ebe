/*
 * Shows the place in a note that a piece of evidence points to. StudySourceDialog mounts one
 * Source for each evidence; Source loads the content once and shares a single player between the
 * button in its header and the lines of the transcript. Content picks the view by the kind of
 * content, and a PDF page that can't be drawn falls back to its text. Paragraphs and transcript
 * lines that match the excerpt are marked, and the view scrolls to its place when it is first
 * drawn. The loaded content is released when Source goes away.
 */
import { FileQuestion, Pause, Play, X } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Dialog, DialogContent, DialogTitle } from '#renderer/kit/dialog.tsx';
import { IconButton } from '#renderer/kit/icon-button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import type { StudyEvidence } from '#shared/study/study-records.ts';
import { formatStudyTimestamp, studyEvidencePlace } from '#shared/study/study-texts.ts';
import type { StudyApi } from '../generation/generation-store.ts';
import type { LoadSources } from '../session/use-quiz-sources.ts';
import { focusSegment, paragraphHolding, quotedSegments } from './excerpt.ts';
import { loadSource, releaseSource, type SourceContent, textOrMissing } from './load-source.ts';
import { StudyPdfPage } from './study-pdf-page.tsx';
import { useStudyAudio } from './use-study-audio.ts';

/**
 * What the dialog and its inner Source have in common. The evidence is left out because it may be
 * undefined for the dialog, which means closed, while Source needs a record.
 */
interface SourceProps {
  quizId: string;
  api: StudyApi;
  loadSources: LoadSources;
  onClose: () => void;
}

/** The place in a note that an answer comes from, with what stands around it. */
export function StudySourceDialog({
  evidence,
  ...props
}: SourceProps & { evidence: StudyEvidence | undefined }) {
  // It keeps what it shows while it fades away.
  const [shown, setShown] = useState(evidence);
  // Setting state while rendering makes React render again at once, before anything stale is
  // shown. The comparison with shown ends this after one extra pass.
  if (evidence && evidence !== shown) setShown(evidence);
  return (
    <Dialog open={evidence !== undefined} onOpenChange={(open) => !open && props.onClose()}>
      <DialogContent
        showCloseButton={false}
        aria-describedby={undefined}
        className="flex h-[min(760px,calc(100%-6rem))] w-[min(640px,calc(100%-6rem))] max-w-none flex-col gap-0 overflow-hidden p-0"
      >
        {shown && <Source key={JSON.stringify(shown)} evidence={shown} {...props} />}
      </DialogContent>
    </Dialog>
  );
}

/**
 * It is keyed by the evidence as JSON, so different evidence mounts a new element, with its own
 * content, player and scroll position. An equal record in a new object keeps the element and loads
 * nothing again. The hooks below rely on this: the evidence can't change during their lifetime.
 */
function Source({ evidence, quizId, api, loadSources, onClose }: SourceProps & { evidence: StudyEvidence }) {
  const t = useTextLookup('study');
  const { t: tCommon } = useTranslation('common');
  const content = useSourceContent(evidence, { quizId, api, loadSources });
  // Hooks have to run on each render, so while the content loads, and for kinds without sound,
  // this one is called with undefined instead of being skipped.
  const audio = useStudyAudio(content?.kind === 'transcript' ? content.audio : undefined);
  // Evidence without a time counts as the start of the recording. The header button shows only if
  // the sound covers this moment, and after a pause it plays from here again, not from where it
  // stopped.
  const citedMs = evidence.start_ms ?? 0;
  const place = studyEvidencePlace(t, evidence);
  return (
    <>
      <header className="flex shrink-0 items-center gap-2 border-b py-3 pr-3 pl-5">
        <div className="min-w-0 flex-1">
          <DialogTitle className="truncate text-sm">{place}</DialogTitle>
          {evidence.note_title && (
            <p className="truncate text-muted-foreground text-xs">{evidence.note_title}</p>
          )}
        </div>
        {evidence.kind === 'transcript' && audio.canPlay(citedMs) && (
          <Button
            variant="secondary"
            size="sm"
            onClick={() => (audio.isPlaying ? audio.pause() : audio.playFrom(citedMs))}
          >
            {audio.isPlaying ? <Pause aria-hidden /> : <Play aria-hidden />}
            {t(audio.isPlaying ? 'source.pause' : 'source.playFromHere')}
          </Button>
        )}
        <IconButton label={tCommon('close')} onClick={onClose}>
          <X aria-hidden />
        </IconButton>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto p-5">
        {content ? (
          <Content content={content} evidence={evidence} place={place} audio={audio} />
        ) : (
          <Spinner className="mx-auto mt-10 size-5 text-muted-foreground" />
        )}
      </div>
    </>
  );
}

/**
 * Loads the content once for each mount and owns it until the unmount. Undefined means that it is
 * still loading; a load that fails turns into missing, so the spinner ends then as well.
 */
function useSourceContent(
  evidence: StudyEvidence,
  { quizId, api, loadSources }: Omit<SourceProps, 'onClose'>,
): SourceContent | undefined {
  const [content, setContent] = useState<SourceContent>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another source is shown by another element
  useEffect(() => {
    let isClosed = false;
    // Held beside the state because the cleanup belongs to the first render, where content is
    // still undefined.
    let loaded: SourceContent | undefined;
    loadSource({ quizId, api }, evidence, loadSources)
      .catch((error): SourceContent => {
        console.error('[study] source load failed:', error);
        return { kind: 'missing' };
      })
      .then((source) => {
        // A load can't be called off. When it ends after the unmount, the cleanup has already run
        // with nothing in hand, so the content is released here and no state is set.
        if (isClosed) return releaseSource(source);
        loaded = source;
        setContent(source);
      });
    // Releases only what was shown. During a load, loaded is undefined and releaseSource does
    // nothing; the flag then leaves the release to the branch above.
    return () => {
      isClosed = true;
      releaseSource(loaded);
    };
  }, []);
  return content;
}

function Content({
  content,
  evidence,
  place,
  audio,
}: {
  content: SourceContent;
  evidence: StudyEvidence;
  place: string;
  audio: ReturnType<typeof useStudyAudio>;
}) {
  // Nothing sets this back to false; other evidence brings a new Source and with it a new Content.
  const [cannotDraw, setCannotDraw] = useState(false);
  // A page that failed to draw becomes text, or missing if it has no words either, and then takes
  // the same way through the switch as content loaded that way.
  const shown = content.kind === 'pdf' && cannotDraw ? textOrMissing(content.paragraphs) : content;
  switch (shown.kind) {
    case 'missing':
      return <MissingSource />;
    case 'pdf':
      return <StudyPdfPage data={shown.bytes} label={place} onError={() => setCannotDraw(true)} />;
    case 'text':
      return <Paragraphs paragraphs={shown.paragraphs} excerpt={evidence.excerpt ?? ''} />;
    case 'transcript':
      return <Transcript segments={shown.segments} evidence={evidence} audio={audio} />;
  }
}

function MissingSource() {
  const { t } = useTranslation('study');
  return (
    <div className="mt-16 flex flex-col items-center gap-2 text-center">
      <FileQuestion className="size-8 text-muted-foreground" aria-hidden />
      <p className="font-medium text-sm">{t('source.missingTitle')}</p>
      <p className="text-muted-foreground text-sm">{t('source.missingDescription')}</p>
    </div>
  );
}

const MARKED = 'rounded-md bg-primary/12';

/** Brings what is looked for into sight once it is drawn. */
function useShownFirst() {
  // Typed widely because it ends up on a paragraph or on a button; each user narrows it with a
  // cast.
  const element = useRef<HTMLElement>(null);
  // Runs only after the first drawing, so the ref must be attached in that very pass. It is,
  // because Content isn't mounted before its content is there. With no element to find, the view
  // stays at its top. The void keeps a result of the arrow function from being taken for a
  // cleanup.
  useEffect(() => void element.current?.scrollIntoView({ block: 'start' }), []);
  return element;
}

function Paragraphs({ paragraphs, excerpt }: { paragraphs: readonly string[]; excerpt: string }) {
  // This is -1 for an empty excerpt or one that isn't found. No index equals it, so nothing is
  // marked or scrolled to.
  const marked = paragraphHolding(excerpt, paragraphs);
  const first = useShownFirst();
  return paragraphs.map((paragraph, index) => (
    <p
      // biome-ignore lint/suspicious/noArrayIndexKey: the text stays as it is
      key={index}
      ref={index === marked ? (first as React.Ref<HTMLParagraphElement>) : undefined}
      className={cn('whitespace-pre-wrap px-2 py-1.5 text-sm leading-relaxed', index === marked && MARKED)}
    >
      {index === marked ? <Mark>{paragraph}</Mark> : paragraph}
    </p>
  ));
}

/** Also told to those who don't see the colour. */
const Mark = ({ children }: { children: ReactNode }) => (
  <mark className="bg-transparent text-inherit">{children}</mark>
);

/**
 * Draws each segment as a button that plays from the segment's start. Several lines may be marked
 * as quoted, but only the focus line gets the ref and is scrolled to.
 */
function Transcript({
  segments,
  evidence,
  audio,
}: {
  segments: Extract<SourceContent, { kind: 'transcript' }>['segments'];
  evidence: StudyEvidence;
  audio: ReturnType<typeof useStudyAudio>;
}) {
  const quoted = quotedSegments(evidence.excerpt ?? '', segments);
  // Without a quoted line the time decides, so the view can open at a line that isn't marked: with
  // starts at 0, 5000 and 10,000 ms and a cited 6000, it is the one at 10,000.
  const focus = focusSegment(quoted, segments, evidence.start_ms ?? 0);
  const first = useShownFirst();
  return segments.map((segment, index) => {
    // A clip may hold just a part of the recording. Lines that start outside it stay readable, but
    // their buttons are disabled and their times faded.
    const canPlay = audio.canPlay(segment.start_ms);
    // Compares by identity: quotedSegments keeps the very objects of this array, so copies of the
    // segments would match nothing here.
    const isQuoted = quoted.has(segment);
    return (
      <button
        // biome-ignore lint/suspicious/noArrayIndexKey: the text stays as it is
        key={index}
        ref={segment === focus ? (first as React.Ref<HTMLButtonElement>) : undefined}
        type="button"
        disabled={!canPlay}
        onClick={() => audio.playFrom(segment.start_ms)}
        className={cn(
          'flex w-full gap-3 rounded-md px-2 py-1.5 text-left text-sm leading-relaxed outline-none [content-visibility:auto]',
          'enabled:hover:bg-accent/60 focus-visible:ring-2 focus-visible:ring-ring',
          isQuoted && MARKED,
        )}
      >
        <span
          className={cn(
            'w-14 shrink-0 text-right text-muted-foreground tabular-nums',
            !canPlay && 'opacity-50',
          )}
        >
          {formatStudyTimestamp(segment.start_ms)}
        </span>
        <span className="min-w-0 flex-1">{isQuoted ? <Mark>{segment.text}</Mark> : segment.text}</span>
      </button>
    );
  });
}
