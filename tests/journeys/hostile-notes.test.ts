/*
 * Fills a shared channel with notes, chats and slides that are hard to display or full of outside
 * addresses, and checks that the window stays quick and asks for none of them by itself. Most rows
 * are written straight into the cloud, past the program's own editor, and reach the window from
 * there. The first test measures the window's own work as it opens one note after another. The
 * second waits until the content is drawn in each place and then looks at what was asked for. Both
 * run in one program, where Ann is signed in.
 */
import { randomUUID } from 'node:crypto';
import type { Locator } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { HOSTILE_MARKDOWN, HOSTILE_TEXTS, KEPT_WORD } from '#tests/hostile-texts.ts';
import { type Internet, startInternet } from '#tests/services/internet.ts';
import type { Row } from '#tests/services/sync.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const ANN = 'ann@example.com';
const BEN = 'ben@example.com';
/** About one, with what belongs to the note's page. */
const MOST_SECONDS = 3;

/** Hears of every secure address that somebody wants to reach, in the window or in the core. */
let internet: Internet;
/**
 * Filled in before the tests, and put into each row that is written, so that it lands in the
 * channel Ann can see.
 */
let channel: string;

const program = withProgram({
  cloud: true,
  isShared: true,
  async prepare({ session }) {
    internet = await startInternet('outside.test');
    // Has to be in the environment when the program starts, as a running process wouldn't pick it
    // up.
    Object.assign(session.env, internet.env);
  },
});
afterAll(() => internet?.stop());

const button = (name: string | RegExp) => program.page.getByRole('button', { name, exact: true });

/** Ann is in a channel of Ben's. */
beforeAll(async () => {
  const { cloud, page } = program;
  await program.signIn(ANN);
  cloud.accounts.addUser(BEN);
  const { workspaces } = cloud;
  workspaces.act(BEN, 'lab', 'create', { name: 'Lab' });
  // Ben acts on the cloud directly, while Ann accepts through the program, which thereby learns of
  // the workspace.
  const { id } = workspaces.act(BEN, 'lab', 'invite', { email: ANN });
  await page.evaluate(
    (invite_id) => window.api.workspaces.action('lab', 'accept_invite', { invite_id }),
    String(id),
  );
  // Takes the first channel, which comes into being with the workspace. Nothing else creates one
  // here.
  [channel = ''] = workspaces.all.get('lab')?.channels.keys() ?? [];
  await button('Lab').click();
  await page.getByRole('heading', { name: 'General', exact: true }).waitFor();
});

/** As any other program could, with the sign-in of the one who does it. */
function write(email: string, table: string, row: Row): string {
  // The id is handed back because other rows refer to it: components to their note, messages to
  // their session.
  const id = randomUUID();
  const now = new Date().toISOString();
  const common = { space_id: channel, created_at: now, updated_at: now, schema_version: 1 };
  // The row comes last, so a caller can replace one of the common fields.
  program.cloud.sync.write(email, table, id, { ...common, ...row });
  return id;
}

/**
 * Makes one row for the note and one for each part: a summary and a transcript give three rows in
 * all. The note comes first, since its parts need its id.
 */
function writeNote(title: string, parts: Readonly<Record<string, string>>): string {
  const note_id = write(BEN, 'lecture_notes', { title, lecture_date: '2026-03-02', type: 'note' });
  for (const [component_type, content_text] of Object.entries(parts)) {
    write(BEN, 'note_components', { note_id, component_type, title: '', content_text });
  }
  return note_id;
}

/**
 * Ben writes the notes, but the chat beside them is Ann's own, so these rows carry her name.
 */
function writeAnswer(noteId: string, text: string): void {
  const config = JSON.stringify({ availableContexts: [] });
  const session_id = write(ANN, 'chat_sessions', { note_id: noteId, title: 'Chat', context_config: config });
  // The answer is stored twice, as plain content and as the message with its parts, and both hold
  // the same text.
  const message_json = JSON.stringify({ id: '1', role: 'assistant', parts: [{ type: 'text', text }] });
  write(ANN, 'chat_messages', { session_id, role: 'assistant', content: text, message_json });
}

/**
 * The smallest document for the editor: one paragraph with one text.
 */
const textOf = (text: string) => JSON.stringify([{ type: 'p', children: [{ text }] }]);

/** Leaves it one click away. */
async function findNote(title: string): Promise<Locator> {
  await program.page.keyboard.press('Control+k');
  const search = program.page.getByRole('dialog');
  await search.getByRole('combobox').fill(title);
  const found = search.getByRole('option').filter({ hasText: title }).first();
  await found.waitFor();
  return found;
}

async function choose(found: Locator): Promise<void> {
  const search = program.page.getByRole('dialog');
  // The list may still change, and the note be out of sight in it. A busy window closes it only after a while.
  await soon(async () => {
    // The event is sent without the usual checks that the entry is visible and stands still. If an
    // earlier round has already chosen it, the entry is gone, this gives up after a second, and
    // the wait below succeeds.
    await found.dispatchEvent('click', {}, { timeout: 1000 }).catch(() => {});
    await search.waitFor({ state: 'hidden', timeout: 5000 });
  });
}

/**
 * An entry found earlier can be passed in, which keeps the work of searching out of a measurement.
 */
async function openNote(title: string, found?: Locator): Promise<void> {
  await choose(found ?? (await findNote(title)));
  const shown = program.page.getByRole('textbox', { name: 'Title' });
  // The field of the note before may still be there for a moment, so its value is compared, not
  // just its presence.
  await soon(async () => expect(await shown.inputValue()).toBe(title));
}

/** Beside the note that is open; it stays there when another one is opened. */
async function openChat(): Promise<void> {
  const field = program.page.getByPlaceholder('Ask about this note...');
  // Clicked only if the field isn't in sight, as the chat may still be open from before.
  if (!(await field.isVisible())) await button('Chat').last().click();
  await field.waitFor();
}

/**
 * Matches the editor as well as text that can merely be read, whichever the open note shows.
 */
const text = () => program.page.locator('[data-slate-editor]:visible, article .select-text').first();
const answer = () => program.page.getByRole('log');

/** How long the window itself has worked, in seconds: others on the machine may keep it waiting. */
async function watchWork(): Promise<() => Promise<number>> {
  const browser = await program.page.context().newCDPSession(program.page);
  // In this time domain the thread's own running time is counted, not the time on the clock.
  await browser.send('Performance.enable', { timeDomain: 'threadTicks' });
  return async () => {
    const { metrics } = await browser.send('Performance.getMetrics');
    // The figure is a running total, so callers subtract: 12.0 before and 14.5 after mean 2.5
    // seconds of work.
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
  };
}

test('no text keeps the window waiting, or costs more than itself', { timeout: 400_000 }, async () => {
  const { page } = program;
  for (const [name, stored] of Object.entries(HOSTILE_TEXTS))
    writeNote(`A note of ${name}`, { meeting_notes: stored });
  for (const [name, markdown] of Object.entries(HOSTILE_MARKDOWN))
    writeAnswer(writeNote(`A chat of ${name}`, { meeting_notes: textOf('The note') }), markdown);
  // An ordinary note to compare with. It also makes one more than the count below, so having more
  // notes than that means all have arrived.
  writeNote('Like others', { meeting_notes: textOf(KEPT_WORD) });
  const count = Object.keys(HOSTILE_TEXTS).length + Object.keys(HOSTILE_MARKDOWN).length;
  await soon(async () => {
    const notes = await page.evaluate(() => window.api.lectureNotes.getAll());
    expect(notes.length).toBeGreaterThan(count);
  });
  // Opened before the measuring starts, so that what the window loads once for its first note
  // isn't charged to a difficult one.
  await openNote('Like others');
  await text().getByText(KEPT_WORD).waitFor();

  const work = await watchWork();
  const slow: string[] = [];
  const opensInAMoment = async (title: string, look: () => Promise<void>) => {
    // The search is done before the first reading, so just the opening and drawing of the note are
    // measured.
    const found = await findNote(title);
    const before = await work();
    await openNote(title, found);
    await look();
    // With what is still to be drawn.
    await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => setTimeout(done))));
    const seconds = (await work()) - before;
    // Collected rather than thrown, so that one run names all the slow ones with their times.
    if (seconds > MOST_SECONDS) slow.push(`${title}: ${seconds.toFixed(1)} s`);
  };
  for (const name of Object.keys(HOSTILE_TEXTS))
    await opensInAMoment(`A note of ${name}`, () => text().getByText(KEPT_WORD).first().waitFor());
  // Opened once, since it stays beside the notes that follow. Their own text is short, so the work
  // is that of the answer.
  await openChat();
  for (const name of Object.keys(HOSTILE_MARKDOWN))
    await opensInAMoment(`A chat of ${name}`, () => answer().getByText(KEPT_WORD).first().waitFor());
  expect(slow).toEqual([]);
  // After all this an ordinary note still has to open, and no alert may be on the page.
  await openNote('Like others');
  await text().getByText(KEPT_WORD).waitFor();
  expect(await page.getByRole('alert').count()).toBe(0);
});

/** An address for each way in which one could be asked for: its name tells which it was. */
const outside = (way: string) => `https://${way}.outside.test/x.png?secret`;
/**
 * A set, because neither the order nor repeated requests matter. Places outside the test's own
 * domain are left out.
 */
const asked = () => new Set(internet.wanted.filter((place) => place.includes('.outside.test')));

const leaf = (words: string, marks = {}) => ({ text: words, ...marks });
/**
 * The editor's elements need at least one child, so those without content get an empty text.
 */
const element = (type: string, properties: object = {}, children: object[] = [leaf('')]) => ({
  type,
  ...properties,
  children,
});

/** All that a note can hold, with an address wherever one could be. */
function addressesIn(place: string): string {
  // The way and the place both go into the host: a picture in the summary becomes
  // picture.summary.outside.test. An unexpected request thus names its own origin.
  const at = (way: string) => outside(`${way}.${place}`);
  const css = (way: string) => `url(${at(way)})`;
  const style = { style: { backgroundImage: css('style') }, attributes: { background: at('attribute') } };
  // The cells get backgrounds in two spellings that a search for "url(" would miss: CSS reads the
  // escape \72 as an r, and image-set takes an address in quotes.
  const cell = (background: string) =>
    element('td', { background, borders: { top: { color: css('border') } }, ...style }, [leaf('Cell')]);
  return JSON.stringify([
    element('p', {}, [leaf(KEPT_WORD)]),
    element('img', { url: at('picture'), width: css('width') }),
    ...['video', 'audio', 'file', 'media_embed', 'iframe'].map((type) =>
      element(type, { url: at(type), src: at(type), name: type }),
    ),
    element('p', { listStyleType: css('list'), indent: 1, align: css('align'), ...style }, [
      element('a', { url: at('link') }, [leaf('A link')]),
      element('mention', { value: at('mention'), key: at('mention'), url: at('mention') }),
      element('inline_equation', { texExpression: `\\includegraphics{${at('formula')}}` }),
      leaf('Looks', {
        color: css('colour'),
        backgroundColor: css('back'),
        fontFamily: css('font'),
        ...style,
      }),
    ]),
    element('callout', { icon: `<img src="${at('icon')}">`, backgroundColor: css('callout') }, [
      leaf('Look'),
    ]),
    element('code_block', { lang: 'mermaid' }, [
      element('code_line', {}, [leaf(`flowchart LR; A["<img src='${at('code')}'>"]`)]),
    ]),
    element('table', style, [
      element('tr', {}, [cell(`u\\72 l(${at('cell')})`), cell(`image-set("${at('set')}" 1x)`)]),
    ]),
  ]);
}

/** As models write, and whoever puts words into their mouths. */
function markdownWithAddresses(place: string): string {
  const at = (way: string) => outside(`${way}.${place}`);
  // The blank line before the last one is needed: directly below the HTML, the reference wouldn't
  // be read as a definition, and the second picture would have no address.
  return `${KEPT_WORD} ![a](${at('picture')}) ![b][1] [link](${at('link')}) $\\includegraphics{${at('formula')}}$

<picture><source srcset="${at('source')}"><img src="${at('html')}" srcset="${at('srcset')} 2x"></picture>
<video src="${at('video')}" poster="${at('poster')}" autoplay></video><iframe src="${at('frame')}"></iframe>
<div style="background: url(${at('style')})">x</div><style>@import "${at('import')}";</style>

[1]: ${at('reference')}
`;
}

/** Each is drawn: a diagram that can't be read shows only its source. */
const diagramsWithAddresses = (at: (way: string) => string) => [
  `---
config: { securityLevel: loose, theme: base, themeCSS: ".node rect { fill: url(${at('theme')}) }" }
---
flowchart LR
  Kestrel --> B@{ img: "${at('node')}", label: "Plan", w: 60, h: 60 }
  click Kestrel "${at('click')}"
  style Kestrel fill:#f00,background-image:red`,
  `%%{init: {"securityLevel": "loose", "htmlLabels": true, "themeCSS": "@import url(${at('import')});"}}%%
flowchart LR
  A["Falcon <img src='${at('label')}'>"] --> B["$$\\includegraphics{${at('formula')}}$$"]`,
];

test('nothing that others wrote asks for an address before a click', { timeout: 300_000 }, async () => {
  const { page, cloud } = program;
  // A picture that is held back stands there as a button named after its address. Seeing the
  // button shows that the content around it has been drawn.
  const waiting = (address: string) => page.getByRole('button', { name: address });
  const spoken = [
    { relativeStart: 0, segments: [{ start: 0, end: 900, text: markdownWithAddresses('talk') }] },
  ];
  const note = writeNote('Addresses', {
    meeting_notes: addressesIn('note'),
    summary: addressesIn('summary'),
    transcript: JSON.stringify(spoken),
  });
  writeAnswer(note, markdownWithAddresses('stored'));
  await openNote('Addresses');
  // The summary is what the note opens with. Its own text is drawn after the click on Note.
  await waiting(outside('picture.summary')).waitFor();
  await button('Note').click();
  await waiting(outside('picture.note')).waitFor();
  // The table is far down, and something that loads when it comes into view would go unnoticed
  // without scrolling there.
  await text().getByText('Cell').last().scrollIntoViewIfNeeded();
  await openChat();
  await waiting(outside('picture.stored')).waitFor();

  // A slide of Ann's, to which Ben has written something.
  const slides = await page.evaluate(
    async ([channel_id, bytes]) => {
      // This note is made by Ann through the program, since it needs a real PDF whose slides can
      // be drawn.
      const { id: noteId } = await window.api.lectureNotes.create({
        title: 'Slides',
        lecture_date: '2026-03-02',
        channel_id,
      });
      // The bytes come into the page as a plain list of numbers and are turned into an array of
      // bytes here.
      const file = { noteId, fileName: 'Forces.pdf', fileData: new Uint8Array(bytes) };
      const saved = await window.api.noteComponents.saveSlidesFile(file);
      if (!saved.success) throw new Error(saved.error);
      return { noteId, id: saved.component.id };
    },
    [channel, [...makePdf(['Gravity'])]] as const,
  );
  // The metadata ties the row to the PDF's component and to its first slide. Without the right id
  // it would belong to no slide.
  const onSlide = (type: string, content_text: string) =>
    write(BEN, 'note_components', {
      note_id: slides.noteId,
      component_type: type,
      title: 'Slide 1',
      content_text,
      metadata: JSON.stringify({ slidesComponentId: slides.id, slideIndex: 1, x: 0.5, y: 0.5 }),
    });
  onSlide('slide_memo', addressesIn('memo'));
  onSlide('slide_comment', markdownWithAddresses('comment'));
  await choose(await findNote('Slides'));
  await button('Slide memos').click();
  await waiting(outside('picture.memo')).waitFor();

  // What a model writes, in a chat and into the wiki.
  const diagrams = diagramsWithAddresses((way) => outside(`${way}.diagram`));
  const fenced = diagrams.map((diagram) => `\`\`\`mermaid\n${diagram}\n\`\`\``);
  // Set before the question is sent. The diagrams come first and the Markdown last, so once its
  // picture is waiting, both diagrams have arrived too. Requests with another purpose get a single
  // word.
  cloud.models.answer = ({ purpose }) =>
    purpose === 'chat' ? [...fenced, markdownWithAddresses('answer')].join('\n\n') : 'Drawn';
  await button('Chat').first().click();
  await page.getByPlaceholder(/^Ask about/).fill('Draw it');
  await page.keyboard.press('Enter');
  await waiting(outside('picture.answer')).waitFor();
  // Each word occurs in one of the two diagrams, in their order. Finding it inside an svg proves
  // that the diagram was drawn and isn't just shown as source.
  for (const [index, word] of ['Kestrel', 'Falcon'].entries()) {
    // Drawn once it is looked at, and the chat goes back to its end while it grows.
    const diagram = answer().locator('[data-streamdown="mermaid-block"]').nth(index);
    await soon(async () => {
      await diagram.scrollIntoViewIfNeeded();
      expect(await diagram.locator('svg[id^="mermaid"]', { hasText: word }).count()).toBe(1);
    });
  }
  // Taken along from there.
  await button('New note').first().click();
  await page.getByPlaceholder('New note').waitFor();
  await page.keyboard.type('Copied');
  await page.keyboard.press('Enter');
  // The text goes through the clipboard and the paste key, so it is the editor's own handling of
  // pasted text that turns it into a note.
  await page.evaluate((answer) => navigator.clipboard.writeText(answer), markdownWithAddresses('copied'));
  await page.keyboard.press('Control+v');
  await waiting(outside('picture.copied')).waitFor();
  await page.evaluate((page) => window.api.wiki.saveFile('index.md', page), markdownWithAddresses('wiki'));
  await button('Wiki').click();
  await waiting(outside('picture.wiki')).waitFor();

  // An empty set means something only because each place above was waited for first. Whatever is
  // added to this test belongs before this line.
  expect(asked()).toEqual(new Set());
  // It would have been heard.
  await waiting(outside('picture.wiki')).click();
  // Just the address that was clicked may appear. The entries consist of host and port, without
  // the path.
  await soon(() => expect(asked()).toEqual(new Set(['picture.wiki.outside.test:443'])));
});
