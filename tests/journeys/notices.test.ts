/*
 * Follows the notices that come to the user by themselves, and one dialog that another device may
 * interfere with. One program serves the tests in turn, so their order counts: the sign-in that a
 * refused summary brings about gives the last test its account button. What the cloud answers is
 * set anew before a summary is asked for, and the page is then watched for the outcome. Where the
 * desktop or a download would take over, a scripted panel or replaced browser functions stand in.
 */
import { expect, test } from 'vitest';
import { startPanel } from '#tests/panel.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { withProgram } from '#tests/with-program.ts';

const EMAIL = 'ann@example.com';

const program = withProgram({
  cloud: true,
  isShared: true,
  // The version last run, 0.0.9, is below the 0.1.0 of the release notes, which makes this start
  // one after an update. Both stores are filled before the program reads them.
  prepare({ cloud, store }) {
    // The image has no picture to load, so its handler would set `isHarmed` if the HTML were put
    // into the page as it is.
    const body =
      '### Fixed\n- Long recordings\n\n### Thanks\nTo **all**<img src="x" onerror="window.isHarmed = true">';
    cloud.on('GET', '/notes.json', () => Response.json([{ version: '0.1.0', date: '2026-03-05', body }]));
    store('services', { ...cloud.settings, releaseNotesUrl: `${cloud.url}/notes.json` });
    store('settings', { lastRunVersion: '0.0.9' });
  },
});

const dialog = (name: string) => program.page.getByRole('dialog', { name });
const button = (name: string) => program.page.getByRole('button', { name, exact: true });

test('after an update Orvo tells once what is new', async () => {
  const { page } = program;
  const news = dialog("What's new in Orvo");
  await news.getByText('March 5, 2026').waitFor();
  await news.getByRole('listitem').getByText('Long recordings').waitFor();
  await news.locator('strong', { hasText: 'all' }).waitFor();
  // Asks whether the property exists at all, whatever its value.
  expect(await page.evaluate(() => 'isHarmed' in window)).toBe(false);
  await page.keyboard.press('Escape');
  await news.waitFor({ state: 'detached' });

  await program.reload();
  await button('New note').first().waitFor();
  // Asked and answered after the notice would have been.
  await page.evaluate(() => window.api.update.getReleaseNotes());
  // Counting does not wait for a dialog, so an earlier look would pass even if one were about to
  // open.
  expect(await news.count()).toBe(0);
});

test('keywords of a folder are written in its dialog, below those of the folders around it', async () => {
  const { page } = program;
  const folderId = await page.evaluate(async () => {
    const outer = await window.api.folders.create({ name: 'Biology', parent_id: null });
    await window.api.folders.update(outer.id, { keywords: 'Krebs cycle' });
    return (await window.api.folders.create({ name: 'Plants', parent_id: outer.id })).id;
  });
  // The inner folder has no row to click until the outer one is unfolded.
  await page.getByRole('treeitem', { name: 'Biology' }).press('ArrowRight');
  const openKeywords = async () => {
    await page.getByRole('treeitem', { name: 'Plants' }).click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Keywords' }).click();
  };
  await openKeywords();
  await dialog('Keywords').getByText('Biology · Krebs cycle').waitFor();
  // The text is typed in two halves with the foreign change between them. A dialog that took over
  // "stomata" would lose the first half or mix the two.
  await page.keyboard.type('chlorophyll,');
  // From another device, while the user is typing.
  await page.evaluate((id) => window.api.folders.update(id, { keywords: 'stomata' }), folderId);
  await page.keyboard.type(' xylem ');
  await button('Save').click();
  await dialog('Keywords').waitFor({ state: 'detached' });
  const keywords = () =>
    page.evaluate(async (id) => (await window.api.folders.getById(id))?.keywords, folderId);
  // What was saved replaces "stomata" altogether, and the space typed after "xylem" is cut off.
  expect(await keywords()).toBe('chlorophyll, xylem');

  await openKeywords();
  await page.keyboard.type(' and roots');
  await page.keyboard.press('Escape');
  expect(await keywords()).toBe('chlorophyll, xylem');
});

/** A new note, which is summarised without being opened. */
async function summarize(): Promise<void> {
  // The whole exchange runs through the page's API, so no editor is opened and the summary has no
  // view of its own to appear in.
  await program.page.evaluate(async () => {
    const note = await window.api.lectureNotes.create({ title: 'Leaves', lecture_date: '2026-03-02' });
    await window.api.noteComponents.create({
      note_id: note.id,
      component_type: 'transcript',
      title: '',
      content_text: JSON.stringify([{ createdAt: 0, originalText: 'Leaves are green.' }]),
    });
    // Matches the one component that the note has been given.
    const contexts = { transcript: true, memo: false, slide: false, meeting_notes: false };
    // With a refusing model the call may fail; the tests judge what the page shows for it, so the
    // error must not end them here.
    await window.api.noteComponents.streamSummary({ noteId: note.id, contexts }).catch(() => {});
  });
}

test('who looks at another program is told that a summary is ready, and led to it', async () => {
  const { page } = program;
  const panel = await startPanel();
  try {
    // Minimising through the browser's own protocol takes the window out of sight, which is the
    // case where the news has to come as a notification of the desktop.
    const browser = await page.context().newCDPSession(page);
    const { windowId } = await browser.send('Browser.getWindowForTarget');
    await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
    program.cloud.models.answer = () => 'They live on light.';
    await summarize();
    // The lists must be equally long to match, so a second notification for the same summary would
    // fail, too.
    await expect.poll(() => panel.notifications).toMatchObject([{ title: 'Summary ready', body: 'Leaves' }]);
    // The poll above has already found an entry; the 0 merely satisfies the type.
    panel.clickNotification(panel.notifications[0]?.id ?? 0);
    await page.locator('[data-slate-editor]:visible').getByText('They live on light.').waitFor();
  } finally {
    await panel.stop();
  }
});

test('refused AI work leads to the sign-in, and tells when a spent allowance is renewed', async () => {
  const { page } = program;
  program.cloud.models.answer = modelRefusal(401, 'missing_auth');
  await summarize();
  await page.getByPlaceholder('Email address').fill(EMAIL);
  await page.keyboard.press('Enter');
  await page.getByText(`We sent a code to ${EMAIL}.`).waitFor();
  await program.typeCode(EMAIL);
  await button(`Personal notes ${EMAIL}`).waitFor();

  // 26.5 hours are one day and 2.5 hours, shown as "1d 2h". The spare half hour keeps the text the
  // same while the test runs; with exactly 26 hours it would soon read "1d 1h".
  const resetAt = new Date(Date.now() + 26.5 * 3_600_000).toISOString();
  program.cloud.models.usage = {
    metered: true,
    llmRemainingPercentage: 0,
    audioRemainingPercentage: 50,
    resetAt,
  };
  program.cloud.models.answer = modelRefusal(429, 'rate_limit_exceeded');
  await summarize();
  const limit = dialog('AI usage limit reached');
  await limit.getByText('Resets in 1d 2h').waitFor();
  await limit.getByText('Close').first().click();
  await limit.waitFor({ state: 'detached' });
});

test('on the web, what only the desktop program can do leads to its download', async () => {
  const { page } = program;
  const notices: unknown[] = [];
  // Gathers the bodies that are posted to the download address, in the order they are sent.
  page.on('request', (request) => {
    if (new URL(request.url()).pathname === '/api/download') notices.push(request.postDataJSON());
  });
  // An init script takes effect with the next load, hence the reload after it. It runs before the
  // page's own scripts, which therefore start with the changed platform, team and language.
  await page.addInitScript(() => {
    const download = { platform: 'macos', url: '/orvo.dmg', macIntelUrl: '/orvo-intel.dmg' };
    Object.assign(window.__orvoBootstrap, { platform: 'web', workspaceId: 'team', locale: 'ko', download });
    // An x86 architecture makes the Intel file the right one, though the plain `url` stands first
    // in the offer.
    const userAgentData = { getHighEntropyValues: async () => ({ architecture: 'x86' }) };
    Object.defineProperty(navigator, 'userAgentData', { value: userAgentData });
    // Keeps the download from opening a window.
    window.open = () => null;
  });
  await program.reload();

  await button(`Personal notes ${EMAIL}`).click();
  await page.getByRole('menuitem', { name: 'Add an account' }).click();
  const offer = dialog('Download the Orvo app');
  expect(await offer.getByRole('link', { name: 'Other devices' }).getAttribute('href')).toBe('/ko/download');
  await button('Download for macOS').click();
  await dialog('Your download has started').getByRole('button', { name: 'Try again' }).click();
  const notice = {
    platform: 'macos',
    downloadUrl: '/orvo-intel.dmg',
    location: 'web_workspace',
    locale: 'ko',
  };
  // One notice belongs to the first click and an equal one to "Try again".
  await expect.poll(() => notices).toEqual([notice, notice]);
});
