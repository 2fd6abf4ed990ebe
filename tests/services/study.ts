/*
 * Registers the quiz routes and returns the `study` object that they share, so its holder can
 * inspect and steer the service while requests run. Generation stores an empty quiz at once and
 * fills it question by question, while a queue carries the same progress to the response as an
 * event stream. Attempts live inside their quiz; an answer is judged, recorded in its attempt, and
 * the attempt's totals are then counted anew. Routes for one quiz or attempt check the owner
 * first, and another user's quiz gets the same 404 as a missing one.
 */
import { randomUUID } from 'node:crypto';
import { isShortAnswerCorrect } from '#shared/study/short-answer.ts';
import type {
  StudyAnswerReply,
  StudyAnswerSubmission,
  StudyAttempt,
  StudyNoteSource,
  StudyQuestion,
  StudyQuiz,
  StudyQuizSummary,
  StudySettings,
} from '#shared/study/study-records.ts';
import type { CloudAccounts, CloudUser } from './accounts.ts';
import { modelRefusal } from './model-endpoint.ts';
import { type ServiceServer, streamOf } from './server.ts';
import { findMetPoints, makeQuestions } from './study-questions.ts';

/**
 * The quiz and its attempts are changed in place, also while the quiz is still being written, so
 * holders of this object see each step. Attempts stand oldest first.
 */
interface KeptQuiz {
  readonly userId: string;
  readonly quiz: StudyQuiz;
  readonly sources: readonly StudyNoteSource[];
  readonly attempts: StudyAttempt[];
  /**
   * By decoded file name; a second upload under the same name replaces the bytes.
   */
  readonly media: Map<string, Uint8Array>;
}

export interface CloudStudy {
  /** Of all users, the latest first. */
  readonly quizzes: KeptQuiz[];
  /** Awaited before each question: for a slow pen, or one that a test holds. */
  beforeQuestion: (index: number) => unknown;
  /** The next connections break before the question of this number, counted from 0; the quiz is written all the same. */
  readonly breaks: number[];
  /** Another quiz is being made. */
  isBusy: boolean;
  /**
   * While false, submissions for essay questions get a 502 and leave the attempt untouched, even
   * those where the user accepts their own answer. Other kinds are still judged.
   */
  canGrade: boolean;
}

/**
 * Measured on the notes as JSON, so property names, quotes and escapes count too. Exactly this
 * length still passes.
 */
const MAX_CHARACTERS = 1_500_000;

/** Writes quizzes from the notes that it is sent, keeps them for each user, and judges answers. */
export function addStudyRoutes(server: ServiceServer, accounts: CloudAccounts): CloudStudy {
  const study: CloudStudy = {
    quizzes: [],
    beforeQuestion: () => {},
    breaks: [],
    isBusy: false,
    canGrade: true,
  };

  type Parameters = Readonly<Record<string, string | undefined>>;
  type Route = (kept: KeptQuiz, request: Request, parameters: Parameters) => Response | Promise<Response>;
  const onQuiz = (method: string, path: string, route: Route) =>
    server.on(
      method,
      `/ai/study/quizzes/:id${path}`,
      accounts.asUser((user, request, parameters) => {
        const kept = study.quizzes.find(({ quiz }) => quiz.id === parameters.id);
        // For a missing quiz the left side is undefined, so this one comparison covers both an
        // unknown id and a foreign owner.
        return kept?.userId === user.id ? route(kept, request, parameters) : notFound();
      }),
    );

  server.on(
    'GET',
    '/ai/study/quizzes',
    accounts.asUser((user, request) => {
      const query = new URL(request.url).searchParams;
      const noteId = query.get('note_id');
      // A missing parameter becomes 0, so a request without a limit gets an empty page.
      const [offset, limit] = [Number(query.get('offset')), Number(query.get('limit'))];
      // A quiz joins the list only once its first question is written.
      const own = study.quizzes.filter(
        ({ userId, quiz }) =>
          userId === user.id && quiz.questions[0] && (!noteId || quiz.source_note_ids.includes(noteId)),
      );
      const quizzes = own.slice(offset, offset + limit).map(summaryOf);
      // With 31 own quizzes, offset 20 and limit 10, more remain because 31 > 30.
      return Response.json({ quizzes, has_more: own.length > offset + limit });
    }),
  );
  onQuiz('GET', '', ({ quiz, attempts }) =>
    Response.json({ ...quiz, latest_attempt: attempts.at(-1) ?? null }),
  );
  onQuiz('PATCH', '', async ({ quiz }, request) => {
    quiz.title = (await request.json()).title;
    return Response.json({ id: quiz.id });
  });
  onQuiz('DELETE', '', (kept) => {
    // The quiz was found in this array just before, with no wait in between, so `indexOf` can't
    // give -1, which would make `splice` remove the last quiz.
    study.quizzes.splice(study.quizzes.indexOf(kept), 1);
    return Response.json({ id: kept.quiz.id });
  });
  onQuiz('GET', '/sources', ({ sources, media }) => Response.json({ sources, media: [...media.keys()] }));
  onQuiz('GET', '/media/:name', ({ media }, _request, { name = '' }) => {
    const bytes = media.get(decodeURIComponent(name));
    return bytes ? new Response(Buffer.from(bytes)) : notFound();
  });
  onQuiz('PUT', '/media/:name', async ({ media }, request, { name = '' }) => {
    const file = (await request.formData()).get('file');
    // The name in the form must match the one in the path, because the file is stored under the
    // former and fetched by the latter.
    if (!(file instanceof File) || file.name !== decodeURIComponent(name))
      return modelRefusal(400, 'no_file')();
    media.set(file.name, new Uint8Array(await file.arrayBuffer()));
    return Response.json({});
  });
  onQuiz('POST', '/attempts', async ({ quiz, attempts }, request) => {
    // Without a selection the attempt covers the questions that exist at this moment, which may be
    // fewer than wanted while the quiz is being written.
    const { question_indices = [...quiz.questions.keys()] } = await request.json();
    return Response.json(addAttempt(quiz.id, attempts, question_indices));
  });

  server.on(
    'POST',
    '/ai/study/attempts/:id/answers',
    accounts.asUser(async (user, request, { id }) => {
      const kept = study.quizzes.find(({ attempts }) => attempts.some((attempt) => attempt.id === id));
      const attempt = kept?.attempts.find((one) => one.id === id);
      if (kept?.userId !== user.id || !attempt) return notFound();
      const submission: StudyAnswerSubmission = await request.json();
      const question = kept.quiz.questions[submission.question_index];
      if (!question) return notFound();
      if (question.type === 'essay' && !study.canGrade) return modelRefusal(502, 'study_grading_failed')();
      return Response.json(takeAnswer(attempt, question, submission));
    }),
  );

  server.on(
    'POST',
    '/ai/study/quizzes/generate',
    accounts.asUser(async (user, request) => {
      if (study.isBusy) return modelRefusal(429, 'study_busy')();
      const { settings, notes }: { settings: StudySettings; notes: StudyNoteSource[] } = await request.json();
      const length = JSON.stringify(notes).length;
      if (length > MAX_CHARACTERS) return modelRefusal(413, 'study_too_long')();
      // Only a rough check: `pdfs` counts by being present, and text without a usable sentence
      // passes too. Such notes end with `study_nothing` inside the stream instead.
      const hasText = notes.some(
        ({ transcript, note_text, pdf_pages, pdfs }) =>
          transcript.length > 0 || note_text || pdfs || pdf_pages.some(Boolean),
      );
      if (!hasText) return modelRefusal(422, 'study_no_source')();
      const events = write(user, settings, notes);
      return new Response(streamOf(events), { headers: { 'content-type': 'text/event-stream' } });
    }),
  );

  /** Goes on writing when nobody listens any more. */
  function write(user: CloudUser, settings: StudySettings, notes: StudyNoteSource[]): AsyncIterable<string> {
    const questions = makeQuestions(notes, settings);
    const kept = emptyQuiz(user, settings, notes);
    const { quiz, attempts } = kept;
    // Stored before any question exists, so the other routes can reach the quiz while it grows.
    study.quizzes.unshift(kept);
    // Covers the wanted number for now, as the events go out before the writing is done. It is cut
    // to the real number at the end.
    const attempt = addAttempt(quiz.id, attempts, [...Array(settings.count).keys()]);
    // Each generation uses up one entry. With none left this is undefined, which equals no index.
    const breaksBefore = study.breaks.shift();
    const { events, send, end, cut } = eventStream();

    const total = settings.count;
    send('progress', { done: 0, total });
    const writing = async () => {
      for (const [index, question] of questions.entries()) {
        // The ids go out only when there is a question, so a client never learns of a quiz that is
        // about to be dropped.
        if (index === 0) {
          send('quiz', { quiz_id: quiz.id });
          send('attempt', attempt);
        }
        await study.beforeQuestion(index);
        if (index === breaksBefore) cut();
        // The question is in the quiz before its event is sent, so a client that hears of it can
        // answer it at once.
        quiz.questions.push(question);
        quiz.question_count = quiz.questions.length;
        send('question', { index, question });
        send('progress', { done: index + 1, total });
      }
      quiz.writing = false;
      // If 10 were wanted and 7 made, indices 7 to 9 must go, or the attempt could never finish.
      // Answers may have come in during the writing, so the totals are counted again.
      attempt.question_indices = [...questions.keys()];
      settle(attempt);
      if (questions.length > 0) {
        return end({ status: 200, body: { quiz, attempt, requested_count: settings.count } });
      }
      // Without questions the loop never waited, so the quiz is still in the list.
      study.quizzes.splice(study.quizzes.indexOf(kept), 1);
      end({ status: 422, body: { error: { code: 'study_nothing', message: 'No questions' } } });
    };
    // Runs at once up to its first wait, so the first events are queued before the response
    // exists.
    void writing();
    return events;
  }
  return study;
}

const notFound = modelRefusal(404, 'study_not_found');

function emptyQuiz(user: CloudUser, settings: StudySettings, sources: StudyNoteSource[]): KeptQuiz {
  const now = new Date().toISOString();
  const { kinds, difficulty, language, model } = settings;
  // One note with `pdfs` is enough for schema version 2. The count starts at 0 and follows the
  // questions really written, not the number wanted.
  const quiz: StudyQuiz = {
    id: randomUUID(),
    title: null,
    schema_version: sources.some(({ pdfs }) => pdfs) ? 2 : 1,
    source_note_ids: sources.map(({ note_id }) => note_id),
    source_label: sources[0]?.title ?? '',
    source_hashes: Object.fromEntries(sources.map(({ note_id, content_hash }) => [note_id, content_hash])),
    ...{ kinds, difficulty, language, model },
    question_count: 0,
    created_at: now,
    updated_at: now,
    writing: true,
    questions: [],
  };
  return { userId: user.id, quiz, sources, attempts: [], media: new Map() };
}

function summaryOf({ quiz, attempts }: KeptQuiz): StudyQuizSummary {
  const { questions, ...rest } = quiz;
  return { ...rest, first_stem: questions[0]?.stem ?? '', latest_attempt: attempts.at(-1) ?? null };
}

/**
 * Adds at the end, which the readers of `attempts.at(-1)` rely on. The caller gets the stored
 * object itself, so later changes to it show in the quiz.
 */
function addAttempt(quiz_id: string, attempts: StudyAttempt[], question_indices: number[]): StudyAttempt {
  const attempt: StudyAttempt = {
    id: randomUUID(),
    quiz_id,
    question_indices,
    created_at: new Date().toISOString(),
    finished: false,
    answered_count: 0,
    correct_count: 0,
    results: {},
    answers: [],
    partial: [],
  };
  attempts.push(attempt);
  return attempt;
}

function takeAnswer(
  attempt: StudyAttempt,
  question: StudyQuestion,
  submission: StudyAnswerSubmission,
): StudyAnswerReply {
  const { question_index } = submission;
  const reply = judge(question, submission);
  const answer = 'accept' in submission ? { question_index, accepted_by_user: true } : submission;
  // Keeps each submission, also repeated ones for the same question, whereas `results` holds only
  // the latest verdict.
  attempt.answers?.push({ ...answer, created_at: new Date().toISOString() });
  attempt.results = { ...attempt.results, [question_index]: reply.question_result };
  // The question is taken out first and returns only if it is partial again: with [2, 4], a full
  // answer to 2 leaves [4].
  const others = (attempt.partial ?? []).filter((index) => index !== question_index);
  attempt.partial = reply.grade === 'partial' ? [...others, question_index] : others;
  settle(attempt);
  return reply;
}

/**
 * An accepting submission is right whatever the question. Only judged essays carry a grade, so the
 * other replies take a question off the partial list.
 */
function judge(question: StudyQuestion, submission: StudyAnswerSubmission): StudyAnswerReply {
  if ('accept' in submission) return { question_result: true };
  if ('choice_index' in submission) {
    return { question_result: submission.choice_index === question.answer_index };
  }
  const { answer_text } = submission;
  if (question.type !== 'essay') return { question_result: isShortAnswerCorrect(answer_text, question) };
  const points = question.key_points ?? [];
  const met_points = findMetPoints(points, answer_text);
  // One of two points gives a partial grade but still counts as not correct in the result.
  const isCorrect = met_points.length === points.length;
  return {
    question_result: isCorrect,
    grade: isCorrect ? 'correct' : met_points.length > 0 ? 'partial' : 'wrong',
    feedback: `Your answer has ${met_points.length} of ${points.length} points.`,
    met_points,
  };
}

/**
 * Counts from the results instead of adding up, so answering a question twice doesn't count
 * double. Indices [0, 1, 2] with results for 0 (true) and 2 (false) give two answered, one
 * correct, not finished.
 */
function settle(attempt: StudyAttempt): void {
  const results = attempt.question_indices.map((index) => attempt.results?.[index]);
  // A wrong answer is stored as false and is still an answer, so only undefined is left out.
  attempt.answered_count = results.filter((result) => result !== undefined).length;
  attempt.correct_count = results.filter(Boolean).length;
  attempt.finished = attempt.answered_count === results.length;
}

function eventStream() {
  let queue: string[] = [];
  let state: 'open' | 'ended' | 'cut' = 'open';
  let wake = () => {};
  const add = (text: string) => {
    queue.push(text);
    wake();
  };
  async function* events(): AsyncGenerator<string> {
    for (;;) {
      // The queue is swapped before yielding, so pieces that come in meanwhile land in the new one
      // and aren't sent twice.
      const pieces = queue;
      queue = [];
      yield* pieces;
      // Checked after the yield, so events queued before the break still reach the client.
      if (state === 'cut') throw new Error('The connection breaks');
      // Has to come before the check for the end, or a final result added during the yield would
      // be lost.
      if (queue.length > 0) continue;
      if (state === 'ended') return;
      // Nothing is awaited between the checks above and setting `wake`, so no piece can slip in
      // unnoticed.
      await new Promise<void>((resolve) => {
        wake = resolve;
      });
    }
  }
  return {
    events: events(),
    send: (name: string, data: unknown) => {
      if (state === 'open') add(`event: ${name}\ndata: ${JSON.stringify(data)}\n\n`);
    },
    end(result: { status: number; body: unknown }) {
      if (state !== 'open') return;
      // Closes the stream to `send` first, then queues the result through `add`, which doesn't
      // look at the state. Without an event name it arrives as a plain message.
      state = 'ended';
      add(`data: ${JSON.stringify(result)}\n\n`);
    },
    cut() {
      state = 'cut';
      wake();
    },
  };
}
