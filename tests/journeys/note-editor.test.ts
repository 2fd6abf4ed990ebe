/*
 * Types, clicks, pastes and drags in the note editor of a running program and checks what the note
 * then holds. Before each test a new note is opened with the caret in its body, so the tests share
 * the program but not their text. Input often arrives faster than the page can answer, so most
 * checks are repeated through soon until they hold, and focused is awaited before keys that belong
 * to a certain field. Some tests make trouble on purpose, with a blocked page, a slowed processor
 * or a disk that takes no writes, and have to undo it for those that follow.
 */
import { execFileSync } from 'node:child_process';
import { PNG } from 'pngjs';
import { beforeEach, expect, test } from 'vitest';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ isShared: true });

const body = () => program.page.locator('[data-slate-editor]');
/**
 * Blocks are joined without a line break, so the lines "one" and "two" read as "onetwo". The
 * invisible U+FEFF characters are taken out, as they would make equal looking texts differ.
 */
const text = () => body().evaluate((note) => (note.textContent ?? '').replaceAll('\uFEFF', ''));
const expectText = (expected: string) => soon(async () => expect(await text()).toBe(expected));
/**
 * Waits until the element with this label has the focus. Keys go to whatever is focused, so a test
 * that types without this wait may write into the field before.
 */
const focused = (name: string) =>
  soon(async () =>
    expect(await program.page.evaluate(() => document.activeElement?.getAttribute('aria-label') ?? '')).toBe(
      name,
    ),
  );

beforeEach(async () => {
  const { page } = program;
  await page.getByRole('button', { name: 'New note' }).first().click();
  await focused('Title');
  await page.keyboard.press('Enter');
  await focused('Note');
});

test('letters stand once in the note, also where a mark was switched on and off', async () => {
  const { keyboard } = program.page;
  await keyboard.type('a');
  // Bold is switched on and off with nothing typed in between. "a" and "bc" then stand on both
  // sides of that place, and Home with one step right puts the caret right there, so "xyz" has to
  // come out between them.
  for (const key of ['Control+b', 'Control+b']) await keyboard.press(key);
  await keyboard.type('bc');
  for (const key of ['Home', 'ArrowRight']) await keyboard.press(key);
  await keyboard.type('xyz');
  await expectText('axyzbc');
});

test('a letter that comes in the moment in which others write stands once in the note', async () => {
  const { page } = program;
  await page.keyboard.type('one');
  await page.keyboard.press('Enter');
  await page.keyboard.type('two');
  // Listening starts before the page is told to write; otherwise the message could pass unheard
  // and the wait would not end.
  const isBusy = page.waitForEvent('console', (message) => message.text() === 'busy');
  const written = page.evaluate(async () => {
    const { lectureNotes, meetingNotes } = window.api;
    // Runs for the first update and unsubscribes at once, so the page is blocked a single time.
    const stop = meetingNotes.onCollabUpdate(() => {
      stop();
      // The editor hears of that later than the key comes.
      getSelection()?.modify('move', 'backward', 'line');
      console.log('busy');
      // Holds the page's thread for half a second. The "x" pressed meanwhile has to wait, and
      // meets an editor that is taking in the foreign line.
      const end = performance.now() + 500;
      while (performance.now() < end);
    });
    const [{ id: noteId } = { id: '' }] = await lectureNotes.getRecent(1);
    let base = await meetingNotes.getContent(noteId);
    // Without the line that was typed just now, the new one would belong before it.
    while (!JSON.stringify(base).includes('two')) base = await meetingNotes.getContent(noteId);
    // The new line is added to what was just read, and that same state goes along as the base, so
    // the write says "three" was added behind "two" and nothing else changed.
    const content = [...base, { type: 'p', children: [{ text: 'three' }] }];
    await meetingNotes.userEdit({ noteId, content, base });
  });
  await isBusy;
  await page.keyboard.press('x');
  await written;
  // The "x" belongs behind "two", where the writing was, although the selection in the page was
  // moved up a line before the key arrived.
  await expectText('onetwoxthree');
});

test('the command menu leaves nothing behind, neither in the text nor for undo', async () => {
  const { page } = program;
  await page.keyboard.type('See /');
  await focused('Search commands');
  await page.keyboard.type('link');
  await page.keyboard.press('Enter');
  await focused('Paste link');
  await page.keyboard.type('example.org');
  await page.keyboard.press('Enter');
  await focused('Note');
  await expectText('See https://example.org');
  // Each attempt presses undo once more, so the test doesn't depend on how many steps the typing
  // was split into. It ends when the text is empty and no command list is open.
  await soon(async () => {
    await page.keyboard.press('Control+z');
    expect(await page.getByRole('listbox').count()).toBe(0);
    expect(await text()).toBe('');
  });
});

test('a click on the empty page leads to the end of the text, one in a toolbar only does what it says', async () => {
  const { page } = program;
  await page.keyboard.type('word');
  await page.getByRole('textbox', { name: 'Title' }).click();
  const { width, height } = (await page.locator('html').boundingBox()) ?? { width: 0, height: 0 };
  await page.mouse.click(width - 60, height - 60);
  await page.keyboard.type('!');
  await expectText('word!');

  await page.keyboard.type(' /time');
  const timestamp = page.getByRole('option', { name: 'Timestamp' });
  // A disabled command must not run on Enter. The typed "/time" is then still there, and the five
  // characters of 'time/' stand for the five Backspaces that remove it.
  await soon(async () => expect(await timestamp.getAttribute('aria-disabled')).toBe('true'));
  await page.keyboard.press('Enter');
  for (const _ of 'time/') await page.keyboard.press('Backspace');
  // All of it is typed before a busy machine has drawn the menu.
  await page.evaluate(() => {
    // The timer lets evaluate return before the loop begins. Called directly, the loop would be
    // over by the time the first key is sent.
    setTimeout(() => {
      for (const end = performance.now() + 1000; performance.now() < end; );
    });
  });
  // The string is spread into single keys, and none waits for the one before to be finished. The
  // "x" has to end up in the first cell of a table that wasn't drawn when it was pressed.
  await Promise.all([...'/table', 'Enter', 'x'].map((key) => page.keyboard.press(key)));
  await soon(async () => expect(await body().locator('td, th').first().textContent()).toContain('x'));
  await page.getByRole('button', { name: 'Insert row after' }).click();
  await soon(async () => expect(await body().locator('tr').count()).toBe(3));
  // The table is still the last block, so the click in its toolbar wasn't also taken as one on the
  // empty page, with a new line behind the table as a result.
  expect(await body().locator('> *').last().locator('table').count()).toBe(1);
});

test('a formula keeps its source when its change is dismissed, and writing goes on behind it', async () => {
  const { page } = program;
  await page.keyboard.type('so $x^2$ grows');
  const formula = body().getByRole('button').first();
  await formula.click();
  await focused('TeX source');
  await page.keyboard.type('y^3');
  // The formula already shows the new source while it is being edited. Waiting for that proves
  // that Escape has something to take back.
  await soon(async () => expect(await formula.textContent()).toContain('y^3'));
  await page.keyboard.press('Escape');
  await focused('Note');
  await page.keyboard.type('!');
  // The old source is back, and "!" stands between the formula and " grows". The loose middle
  // leaves room for how the formula is rendered, and the s flag lets it run across line breaks.
  await soon(async () => expect(await text()).toMatch(/^so .*x\^2.*! grows$/s));
});

test('the line that is written stays clear of the controls over it, and a search shows the match it counts', async () => {
  const { page } = program;
  // Sixty line breaks put the two matches too far apart to be seen together, so the view has to
  // scroll for the writing and again for the search.
  await page.keyboard.type(`needle one${'\n'.repeat(60)}needle two`);
  await soon(async () => {
    const line = await body().getByText('needle two').boundingBox();
    const controls = await page.getByRole('button', { name: 'Start recording' }).boundingBox();
    // The lower edge of the line has to lie above the upper edge of the recording button. A line
    // that is merely inside the window could still be covered.
    expect((line?.y ?? 0) + (line?.height ?? 0)).toBeLessThan(controls?.y ?? 0);
  });
  await page.keyboard.press('Control+f');
  await page.keyboard.type('needle');
  for (const [count, line] of [
    ['1 of 2', 'needle one'],
    ['2 of 2', 'needle two'],
  ] as const) {
    await page.getByText(count).waitFor();
    const { height } = (await page.locator('html').boundingBox()) ?? { height: 0 };
    await soon(async () => {
      const place = await body().getByText(line, { exact: true }).boundingBox();
      // Positions are counted from the top of the window, so a match scrolled out above has a
      // negative one and a match below exceeds the height.
      expect(place?.y).toBeGreaterThan(0);
      expect(place?.y).toBeLessThan(height);
    });
    await page.keyboard.press('Enter');
  }
  await page.keyboard.press('Escape');
});

test('a pasted picture is tried again when it failed, undone as one, moved, and there the next day', async () => {
  const { page, pid } = program;
  const png = [...PNG.sync.write(new PNG({ width: 300, height: 200 }))];
  // Sets how large a file the running program may write. Just the soft limit changes; the hard one
  // stays unlimited, so that the limit can be lifted again. At 0 no file can grow, and storing the
  // picture fails.
  const room = (limit: string) => execFileSync('prlimit', ['--pid', `${pid}`, `--fsize=${limit}:unlimited`]);
  // The natural width is 0 until a picture is loaded, so 300 shows that the file itself arrived
  // and not just its element.
  const pictures = () =>
    body()
      .locator('img')
      .evaluateAll((all) => all.map((picture) => (picture as HTMLImageElement).naturalWidth));
  room('0');
  await page.evaluate((bytes) => {
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([new Uint8Array(bytes)], 'board.png', { type: 'image/png' }));
    document.activeElement?.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    );
  }, png);
  const retry = body().getByRole('button', { name: 'Try again' });
  await retry.waitFor();
  room('unlimited');
  await retry.click();
  await soon(async () => expect(await pictures()).toEqual([300]));
  await soon(async () => expect(await page.getByText("Couldn't save your changes.").count()).toBe(0));

  await body().locator('img').click();
  await page.keyboard.press('Control+z');
  // One undo has to remove the picture together with what stood in for it: neither an image nor a
  // "Try again" button may come back.
  await soon(async () => expect(await body().locator('img, button').count()).toBe(0));
  await page.keyboard.press('Control+Shift+z');
  await soon(async () => expect(await pictures()).toEqual([300]));
  await page.keyboard.type('Below it');
  // Moved into the middle of a word, it goes behind the line and leaves the word alone.
  const picture = await body().locator('img').boundingBox();
  const line = await body().getByText('Below it').boundingBox();
  await page.mouse.move((picture?.x ?? 0) + 50, (picture?.y ?? 0) + 50);
  await page.mouse.down();
  // The target is 20 pixels into the text and 3 above its lower edge. The way there is split into
  // ten moves, because a drag is recognised by movement and not by a single jump.
  await page.mouse.move((line?.x ?? 0) + 20, (line?.y ?? 0) + (line?.height ?? 0) - 3, { steps: 10 });
  await page.mouse.up();
  await soon(async () => expect(await body().locator('> *').first().textContent()).toBe('Below it'));

  // A fresh start has to read the note and its picture from the disk, as nothing in memory is left
  // to show them.
  await program.quit();
  await program.start();
  await program.page.getByRole('treeitem').first().click();
  await expectText('Below it');
  await soon(async () => expect(await pictures()).toEqual([300]));
});

test('mails, chats and pages keep their lines, levels and formulas, however long; copied as text, too', async () => {
  const { page } = program;
  const paste = (html: string) =>
    page.evaluate((content) => {
      // The plain text differs from the HTML on purpose: if the editor fell back to it, the
      // expected lines would not appear.
      const dataTransfer = new DataTransfer();
      dataTransfer.setData('text/html', content);
      dataTransfer.setData('text/plain', 'the same as text');
      const how = { inputType: 'insertFromPaste', dataTransfer, bubbles: true, cancelable: true };
      document.activeElement?.dispatchEvent(new InputEvent('beforeinput', how));
    }, html);
  // Selects everything and hands the editor an empty clipboard to fill, so the system's clipboard
  // isn't touched. The selection stays, which is why Delete empties the note further down.
  const copied = async () => {
    await page.keyboard.press('Control+a');
    return page.evaluate(() => {
      const clipboardData = new DataTransfer();
      const event = new ClipboardEvent('copy', { clipboardData, bubbles: true, cancelable: true });
      document.activeElement?.dispatchEvent(event);
      return clipboardData.getData('text/plain').split('\n');
    });
  };
  const expectLines = (lines: string[]) => soon(async () => expect(await copied()).toEqual(lines));

  // The markup carries the formula three times: as MathML, as TeX source and as the visible "x2".
  // Just the source may survive, written as $x^2$.
  const formula =
    '<span class="katex"><span class="katex-mathml"><math><semantics><mi>x</mi>' +
    '<annotation encoding="application/x-tex">x^2</annotation></semantics></math></span><span aria-hidden="true">x2</span></span>';
  await paste(`Hello Ann,<div><br></div><div>as ${formula} grows</div><div>Bye</div>`);
  await expectLines(['Hello Ann,', '', 'as $x^2$ grows', 'Bye']);

  // Longer than what is read at once.
  const items = Array.from({ length: 600 }, (_, index) => [`item ${index}`, `below ${index}`]);
  // Each list has 116 to 120 characters, 67 of them in the comment, so the whole paste exceeds
  // 69,000. It has to come out as 1200 lines, with each lower item still indented below its own.
  const lists = items.map(
    ([item, below]) => `<ul><li>${item}<ul><li>${below}</li></ul></li></ul><!--${'-'.repeat(60)}-->`,
  );
  await page.keyboard.press('Delete');
  await paste(lists.join(''));
  await expectLines(items.flatMap(([item, below]) => [`- ${item}`, `    - ${below}`]));
  // However many parts the paste was read in, a single undo takes all of it back.
  await page.keyboard.press('Control+z');
  await expectLines(['']);
});

test('what is typed right after a key or a click stands in the field that it opens, and nowhere else', async () => {
  const { page } = program;
  const session = await page.context().newCDPSession(page);
  /** All at once: quick fingers don't wait until a slow computer has drawn anything. */
  const type = (...keys: string[]) =>
    Promise.all(
      keys.flatMap((name) => {
        const key = name.replace('Control+', '');
        // Just plain characters and Enter carry text. "Control+k" becomes the key "k" with
        // modifier 2, which is Control in this protocol, and no text, so it acts as a shortcut and
        // writes no letter.
        const text = key === 'Enter' ? '\r' : key.length === 1 && key === name ? key : undefined;
        const modifiers = key === name ? 0 : 2;
        const windowsVirtualKeyCode =
          { Enter: 13, F2: 113, '.': 190 }[key] ?? key.toUpperCase().charCodeAt(0);
        const event = { key, modifiers, windowsVirtualKeyCode };
        return [
          session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...event, ...(text && { text }) }),
          session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...event }),
        ];
      }),
    );
  // The field has to hold the whole value and the focus as well; a missing first letter means that
  // it went to the place before.
  const expectField = (name: string, value: string) =>
    soon(async () =>
      expect(await page.getByLabel(name).and(page.locator(':focus')).inputValue()).toBe(value),
    );
  await page.keyboard.type('some words');
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  try {
    await type('Control+k', ...'roots');
    await expectField('Search', 'roots');
    await page.keyboard.press('Escape');
    await focused('Note');

    // With a word selected, the same shortcut asks for a link instead of opening the search.
    await page.keyboard.press('Control+Shift+ArrowLeft');
    await type('Control+k', ...'leaf');
    await expectField('Paste link', 'leaf');
    await page.keyboard.press('Escape');
    await focused('Note');

    await body().click();
    await page.keyboard.press('Control+End');
    await page.keyboard.press('Enter');
    await type('/', ...'h1', 'Enter', ...'top ');
    // The heading is a block of its own, so its "top " follows "some words" without a space.
    await expectText('some wordstop ');
    await type('/', ...'link', 'Enter', ...'leaf.org', 'Enter', 'z');
    await expectText('some wordstop https://leaf.orgz');

    await page.getByRole('treeitem', { selected: true }).focus();
    await type('F2', ...'name');
    await expectField('Rename', 'name');
    await page.keyboard.press('Escape');

    await body().click();
    const { x, y, width, height } = (await page
      .getByRole('button', { name: 'Chat', exact: true })
      .last()
      .boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
    const place = { x: x + width / 2, y: y + height / 2, button: 'left', clickCount: 1 } as const;
    // The letters are sent along with the click, before the chat field can have the focus. The
    // note's text is compared afterwards to show that none of them fell into it.
    await Promise.all([
      session.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...place }),
      session.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...place }),
      type(...'why'),
    ]);
    // An offer of a model may lie over it by now.
    await soon(async () => expect(await page.getByLabel('Ask about this note...').inputValue()).toBe('why'));
    await expectText('some wordstop https://leaf.orgz');
  } finally {
    // The program goes on to serve other tests, so the brake is released even when a check fails.
    await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  }
});
