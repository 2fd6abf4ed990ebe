/*
 * Turns PDF pages into text with two helpers: a thread that draws them in batches and a forked
 * process that reads one picture at a time. The process has to send its first message before a
 * picture goes out, and each reply is awaited before the next picture, so replies need no page
 * number. Its answers, its exit, its errors and the time limits all arrive through one queue. A
 * failure or a stop ends the loop but keeps the texts read so far, and both helpers are ended on
 * the way out.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import {
  FIRST_PAGE_TIMEOUT_MS,
  MAX_IMAGE_SIDE_PX,
  PAGE_REPLY_TIMEOUT_MS,
  RENDER_BATCH_PAGES,
  RENDER_WIDTH_PX,
} from './constants.ts';
import type { FromSlideTextHelper, SlidePicture } from './helper-messages.ts';
import { type DrawnPage, PageRenderer } from './page-renderer.ts';

const program = fileURLToPath(new URL('../../../workers/slide-text.ts', import.meta.url));

export interface ReadPages {
  /** By page number. */
  texts: Map<number, string>;
  /**
   * False after a stop or a failure of the helper; `texts` then holds what was read before it.
   */
  complete: boolean;
  /** Because `shouldStop` said so. */
  stopped: boolean;
}

/** Reads pages that are pictures, in a process that is killed afterwards, whatever happened. */
export async function readSlidePagesInHelper(
  filePath: string,
  pageNumbers: readonly number[],
  languages: string[],
  shouldStop: () => boolean = () => false,
): Promise<ReadPages> {
  const texts = new Map<number, string>();
  const renderer = new PageRenderer(filePath);
  const helper = startHelper();
  try {
    const nextMessage = messagesFrom(helper);
    // A helper that can't start shows up here as 'failed', and then the loop below doesn't run at
    // all.
    let last = await nextMessage(FIRST_PAGE_TIMEOUT_MS);
    let stopped = false;
    // Six pages in batches of 4 make two rounds, with `start` at 0 and 4; the second slice holds
    // the remaining two.
    for (let start = 0; start < pageNumbers.length && last.type !== 'failed'; start += RENDER_BATCH_PAGES) {
      stopped = shouldStop();
      if (stopped) break;
      const batch = pageNumbers.slice(start, start + RENDER_BATCH_PAGES);
      for (const page of await renderer.render(batch, RENDER_WIDTH_PX)) {
        const { image } = await withinImageLimit(page, renderer);
        // Without a callback, Node would emit a failed send as an 'error' event. With it, a closed
        // channel is noticed through the exit message or the time limit.
        helper.send({ image, languages } satisfies SlidePicture, () => {});
        // `texts` is empty until the first reply, so only that one gets the longer limit.
        last = await nextMessage(texts.size === 0 ? FIRST_PAGE_TIMEOUT_MS : PAGE_REPLY_TIMEOUT_MS);
        if (last.type !== 'text') break;
        texts.set(page.pageNumber, last.text);
        stopped = shouldStop();
        if (stopped) break;
      }
      if (stopped) break;
    }
    if (last.type === 'failed') console.error('[slideTextRecognition] helper failed:', last.message);
    return { texts, complete: !stopped && last.type !== 'failed', stopped };
  } finally {
    killWithChildren(helper);
    await renderer.close();
  }
}

async function withinImageLimit(page: DrawnPage, renderer: PageRenderer): Promise<DrawnPage> {
  if (page.height <= MAX_IMAGE_SIDE_PX) return page;
  // A page drawn 1600 wide and 16,000 high is drawn again at 1600 × 8000 / 16,000 = 800, which
  // halves its height to 8000. The renderer takes one request at a time, but the batch has been
  // answered by now.
  const width = Math.floor((RENDER_WIDTH_PX * MAX_IMAGE_SIDE_PX) / page.height);
  const [narrower] = await renderer.render([page.pageNumber], width);
  return narrower ?? page;
}

/** In a group of its own, so that the program that it runs ends with it. */
function startHelper(): ChildProcess {
  // Advanced serialization carries the image bytes as a Uint8Array, which JSON would not.
  // `detached` makes the helper the leader of a process group, which killWithChildren relies on.
  return fork(program, [], {
    serialization: 'advanced',
    detached: true,
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    execArgv: ['--title=Slide Text Recognition', '--disable-warning=ExperimentalWarning'],
  });
}

function killWithChildren({ pid }: ChildProcess): void {
  try {
    // A negative pid addresses the whole group. There is no pid when the process could not be
    // started, and the call throws when the group is already gone.
    if (pid) process.kill(-pid, 'SIGKILL');
  } catch {
    // It has ended by itself.
  }
}

type Helper = Pick<ChildProcess, 'on'>;

/** Answers a function that waits so long for the helper's next message, and gets a failure when none comes. */
export function messagesFrom(helper: Helper): (timeoutMs: number) => Promise<FromSlideTextHelper> {
  // Messages that come while nobody waits stay here in their order, so none is lost between two
  // calls.
  const queue: FromSlideTextHelper[] = [];
  let wake = () => {};
  const add = (message: FromSlideTextHelper) => {
    queue.push(message);
    wake();
  };
  helper.on('message', (message) => add(message as FromSlideTextHelper));
  helper.on('exit', () => add({ type: 'failed', message: 'helper exited' }));
  helper.on('error', (error) => add({ type: 'failed', message: error.message }));
  return async (timeoutMs) => {
    // The time limit is a queued message too, so an answer, an exit and silence all end the wait
    // below in the same way.
    const timer = setTimeout(() => add({ type: 'failed', message: 'helper timed out' }), timeoutMs);
    while (queue.length === 0) {
      await new Promise<void>((resolve) => {
        wake = resolve;
      });
    }
    clearTimeout(timer);
    return queue.shift() as FromSlideTextHelper;
  };
}
