/*
 * Plays five short scenes in which an AI app is asked something and works with Orvo's notes. A
 * scene holds no state of its own: it hands fixed times, in seconds on the clock behind
 * `useSceneTime`, to the windows and words, and these work out how they look at that moment. The
 * question is typed first, then the calls to Orvo appear, and the Orvo window comes forward to
 * show the effect. Times in one scene depend on each other, so moving one usually means moving
 * those after it.
 */
import { FileText } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { progress, type Span, useSceneTime } from './scene-time.ts';
import { ChatWin, Command, OrvoWin, UsedOrvo } from './windows.tsx';
import { Answer, Appearing, Line, Misheard, Swap, Typed } from './words.tsx';

/** Highlights go when the scene does. */
const SCENE_END = 9.6;

/**
 * Three of the five lines light up at 4.5, 5 and 5.5, all while Orvo is in front. The answer
 * starts at 6.6, after the chat has come back at 6.4, and its four parts follow without a gap,
 * each starting when the one before ends: 6.6 to 7, 7 to 7.5, 7.5 to 8, 8 to 8.5.
 */
export function MeetingScene() {
  const { t } = useTranslation('agentAppsTour');
  // Both windows get this same span, since one takes its focus from it and the other the opposite.
  // With two different spans both could be in front at once, or neither.
  const front: Span = [3.9, 6.4];
  return (
    <>
      <OrvoWin
        front={front}
        heading={t('recent')}
        notes={[t('mkt'), t('c3'), t('product'), t('oneOnOne')]}
        subtitle={t('sub1')}
      >
        <Line label="12:04" highlight={[4.5, SCENE_END]}>
          {t('m1')}
        </Line>
        <Line label="18:30">{t('m2')}</Line>
        <Line label="23:41" highlight={[5, SCENE_END]}>
          {t('m3')}
        </Line>
        <Line label="27:15">{t('m4')}</Line>
        <Line label="31:10" highlight={[5.5, SCENE_END]}>
          {t('m5')}
        </Line>
      </OrvoWin>
      <ChatWin app="claude" orvoFront={front} ask={t('ask1')} askedBy={2.2}>
        <UsedOrvo at={2.6} call="lectureNotes:search" />
        <UsedOrvo at={3.2} call="noteComponents:getByNoteId" />
        <Answer span={[6.6, 7]} text={t('a0')} />
        <Answer span={[7, 7.5]} text={t('a1')} />
        <Answer span={[7.5, 8]} text={t('a2')} />
        <Answer span={[8, 8.5]} text={t('a3')} />
      </ChatWin>
    </>
  );
}

/**
 * Here the answer comes before Orvo's window does: it is typed from 3.8 to 4.4, the file's chip
 * shows at 4.5, and only then do transcript and file come up side by side. The highlights at 5.7
 * and 6.3 fall within the typing of the file, from 5.5 to 7.2, so a line is marked about when its
 * subtitle is written.
 */
export function SubtitlesScene() {
  const { t } = useTranslation('agentAppsTour');
  // The end lies far beyond `SCENE_END`, so Orvo stays in front until the scene is over.
  const front: Span = [5, 20];
  return (
    <>
      <OrvoWin
        front={front}
        heading={t('lectures')}
        notes={[t('c3'), t('c2'), t('stats')]}
        subtitle={t('sub2')}
      >
        <Line label="00:01" highlight={[5.7, SCENE_END]}>
          {t('l1')}
        </Line>
        <Line label="00:05" highlight={[6.3, SCENE_END]}>
          {t('l2')}
        </Line>
        <Line label="00:09">{t('l3')}</Line>
        <Line label="00:14">{t('l4')}</Line>
      </OrvoWin>
      <ChatWin app="chatgpt" orvoFront={front} ask={t('ask2')} askedBy={2.2}>
        <Command at={2.6} line={`orvo call lectureNotes:search "${t('c3')}"`} />
        <Command at={3.1} line="orvo call noteComponents:getByNoteId … --out transcript.json" />
        <Answer span={[3.8, 4.4]} text={t('done2')} />
        <Appearing
          at={4.5}
          className="flex items-center gap-1.5 justify-self-start rounded-md border border-slate-200 px-2 py-1.5"
        >
          <FileText className="size-3 text-slate-500" />
          {t('srtFile')} · {t('min52')}
        </Appearing>
      </ChatWin>
      <SubtitleFile />
    </>
  );
}

/**
 * The card lies above both windows, as its z-index of 3 beats their 1 and 2. Its first two entries
 * reuse the transcript's own lines `l1` and `l2`, so that both sides show the same words. They are
 * joined by blank lines, which `whitespace-pre-wrap` keeps.
 */
function SubtitleFile() {
  const { t } = useTranslation('agentAppsTour');
  // Drives fading and sliding together: at 0 the card is unseen and 24px to the right, at 0.5 it
  // is half seen and 12px off, at 1 it is in place.
  const shown = progress(useSceneTime(), 5.3, 5.7);
  return (
    <div
      className="absolute right-7 bottom-4 z-3 w-66 rounded-lg bg-slate-800 p-3 font-mono text-[10px] text-slate-200 leading-snug shadow-xl"
      style={{ opacity: shown, transform: `translateX(${24 * (1 - shown)}px)` }}
    >
      <p className="mb-1.5 text-slate-400">{t('srtFile')}</p>
      <p className="whitespace-pre-wrap">
        <Typed
          span={[5.5, 7.2]}
          text={[
            `1\n00:00:01,200 --> 00:00:04,800\n${t('l1')}`,
            `2\n00:00:05,100 --> 00:00:08,700\n${t('l2')}`,
            t('srtMore'),
          ].join('\n\n')}
        />
      </p>
    </div>
  );
}

/**
 * The words are put right at 4.9, 5.4 and 5.9. `Swap` marks a wrong word 1.2 seconds ahead, so the
 * first is struck out from 3.7, just before Orvo comes forward at 4. The green behind the last one
 * has faded at 6.9, when the answer starts.
 */
export function FixWordsScene() {
  const { t } = useTranslation('agentAppsTour');
  const front: Span = [4, 6.6];
  // `Misheard` reads the same two texts, so the question names exactly the words that are then
  // swapped in the transcript.
  const words = { wrong: t('wrong'), right: t('right') };
  return (
    <>
      <OrvoWin
        front={front}
        heading={t('lectureFolder')}
        notes={[t('c3'), t('c2'), t('c1'), t('special')]}
        subtitle={t('sub2')}
      >
        <Line label="00:01">
          <Misheard text={t('f1')} at={4.9} />
        </Line>
        <Line label="03:22">
          <Misheard text={t('f2')} at={5.4} />
        </Line>
        <Line label="07:48">{t('f3')}</Line>
        <Line label="12:05">
          <Misheard text={t('f4')} at={5.9} />
        </Line>
      </OrvoWin>
      <ChatWin app="claude" orvoFront={front} ask={t('ask3', words)} askedBy={2.4}>
        <UsedOrvo at={2.8} call="lectureNotes:getAll" />
        <UsedOrvo at={3.4} call="noteComponents:update ×4" />
        <Answer span={[6.9, 8.1]} text={t('done3')} />
      </ChatWin>
    </>
  );
}

/**
 * The labels hold speakers here, not times, and change from numbers to names one after the other.
 */
export function SpeakersScene() {
  const { t } = useTranslation('agentAppsTour');
  const front: Span = [3.9, 6.3];
  // Makes a label that turns from the numbered speaker into a name at `at`. The first and third
  // line both pass number 1 and `n1`: the same speaker must get the same name wherever they talk.
  const named = (at: number, n: number, name: string) => <Swap at={at} from={t('sp', { n })} to={name} />;
  return (
    <>
      <OrvoWin
        front={front}
        heading={t('thisWeek')}
        notes={[t('weekly'), t('product'), t('oneOnOne')]}
        subtitle={t('sub4')}
      >
        <Line label={named(4.6, 1, t('n1'))}>{t('w1')}</Line>
        <Line label={named(5, 2, t('n2'))}>{t('w2')}</Line>
        <Line label={named(5.4, 1, t('n1'))}>{t('w3')}</Line>
        <Line label={named(5.8, 3, t('n3'))}>{t('w4')}</Line>
      </OrvoWin>
      <ChatWin app="chatgpt" orvoFront={front} ask={t('ask4')} askedBy={2.2}>
        <Command at={2.8} line="orvo call speakerProfiles:renameSpeakerForNote … ×3" />
        <Answer span={[6.4, 7.4]} text={t('done4')} />
      </ChatWin>
    </>
  );
}

/**
 * The translations are written back to back, from 4.5 to 5.2, 5.8 and 6.5, all before Orvo steps
 * back at 7. The language switch shows at 4.2, ahead of the first one. `Typed` lays out unwritten
 * text unseen, so the lines below don't move while it writes.
 */
export function TranslateScene() {
  const { t } = useTranslation('agentAppsTour');
  const front: Span = [3.9, 7];
  return (
    <>
      <OrvoWin
        front={front}
        heading={t('lectures')}
        notes={[t('c3'), t('c2'), t('stats')]}
        subtitle={t('sub2')}
        moreTabs={
          <Appearing at={4.2} className="mb-1 ml-auto flex">
            <span className="px-1">{t('original')}</span>
            <span className="rounded-sm bg-slate-200 px-1 text-slate-800">{t('trLang')}</span>
          </Appearing>
        }
      >
        <Line label="00:01">
          {t('l1')}
          <Translation span={[4.5, 5.2]} text={t('tr1')} />
        </Line>
        <Line label="00:05">
          {t('l2')}
          <Translation span={[5.2, 5.8]} text={t('tr2')} />
        </Line>
        <Line label="00:09">
          {t('l3')}
          <Translation span={[5.8, 6.5]} text={t('tr3')} />
        </Line>
      </OrvoWin>
      <ChatWin app="claude" orvoFront={front} ask={t('ask5')} askedBy={2.2}>
        <UsedOrvo at={2.7} call="noteComponents:getByNoteId" />
        <UsedOrvo at={3.3} call="noteComponents:update · translatedText" />
        <Answer span={[7.2, 8.4]} text={t('done5')} />
      </ChatWin>
    </>
  );
}

/**
 * Sits inside the span that `Line` draws, so it is a span too, made a block to start on its own
 * row below the original.
 */
const Translation = ({ span, text }: { span: Span; text: string }) => (
  <span className="block text-sky-700">
    <Typed span={span} text={text} />
  </span>
);
