/*
 * Drives the team space code from end to end: a test device with a real store talks to a simulated
 * cloud that can stall, drop or replace answers. Service calls run through device.run as the
 * signed-in account, while cloud.workspaces.act changes the cloud directly, as another user or
 * another device would. Tests then wait with soon for what arrives in the background, and check at
 * once what has to hold when a call resolves. The last two tests fill the local tables by hand and
 * need no cloud data.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceAction, WorkspaceActionInput } from '#bridge/contract/workspaces.ts';
import { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { activeContentRowSql } from '#main/database/access-filters.ts';
import { readAll, sql } from '#main/database/store/sql.ts';
import { TeamspacesRepository } from '#main/notes/spaces/teamspaces-repository.ts';
import type { SyncServices } from '#main/sync/service/sync-services.ts';
import { ANN, createTestDevice, type TestDevice } from '#main/sync/service/test-device.ts';
import { applyWorkspaceAccessSnapshot } from './access-snapshot.ts';
import { WorkspaceInviteWatcher } from './invite-watcher.ts';
import { moveWorkspaceToPersonal, workspaceMoveFolderName } from './move-to-personal.ts';
import { parseTeamspaceApiError, TeamspaceService } from './teamspace-service.ts';
import { WorkspaceSync } from './workspace-sync.ts';
import { listWorkspaces } from './workspaces-repository.ts';

// As in use, but for a shorter wait.
vi.mock('./constants.ts', async (load) => ({ ...(await load()), POLL_TICK_MS: 50, FIRST_RETRY_MS: 50 }));

const BEN = 'ben@example.com';
let device: TestDevice;
let service: TeamspaceService;

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error', 'debug'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  device = await createTestDevice();
  service = new TeamspaceService();
});
// The device goes first, so whatever it logs while closing still meets the silenced console.
afterEach(async () => {
  await device.remove();
  vi.restoreAllMocks();
});

/**
 * waitFor repeats the check until it stops throwing, so an expect inside it means "becomes true
 * within 20 seconds", not "is true now".
 */
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 20 });
const act = (workspace: string, action: WorkspaceAction, input: WorkspaceActionInput = {}) =>
  device.run(() => service.workspaceAction(workspace, action, input));

test.each([2, 1])('workspaces are made, shared and left in version %i of the cloud', async (version) => {
  const { cloud } = device;
  cloud.workspaces.speaksVersionOneOnly = version === 1;
  const ben = cloud.accounts.addUser(BEN).id;
  // The slash in the id is deliberate: unless it is encoded as lab%2F1, the request path would
  // gain a segment and miss the workspace.
  await act('lab/1', 'create', { name: 'Lab', locale: 'en' });
  await act('lab/1', 'create_team', { channel_id: 'papers', name: 'Papers' });
  // A team takes only people who are already in the workspace. Ben has an account but hasn't been
  // invited yet, so the same call that succeeds further down is refused here.
  await expect(act('lab/1', 'assign_team', { channel_id: 'papers', user_id: ben })).rejects.toThrow(
    'member_required',
  );
  await act('lab/1', 'invite', { email: BEN });
  const workspace = cloud.workspaces.all.get('lab/1');
  // The invitation's id is made by the cloud, so it is read from there. There is only one, hence
  // the first key will do.
  const [invite] = workspace?.invites.keys() ?? [];
  // Ben accepts straight in the cloud, because the device is signed in as somebody else.
  cloud.workspaces.act(BEN, 'lab/1', 'accept_invite', { invite_id: invite ?? '' });
  await act('lab/1', 'assign_team', { channel_id: 'papers', user_id: ben });
  // teamAction is given only the channel, so the service has to find the workspace itself. It does
  // so for 'papers', and for 'unknown' below it refuses with workspace_update_required.
  await device.run(() => service.teamAction('papers', 'rename_team', { name: 'Reading' }));
  const reading = workspace?.channels.get('papers');
  expect(reading?.name).toBe('Reading');
  expect(reading?.members.get(ben)).toBe('member');
  expect(await device.run(() => service.listMyWorkspaces())).toHaveLength(1);
  const { members } = await device.run(() => service.workspaceDetails('lab/1'));
  expect(members).toHaveLength(2);
  await expect(device.run(() => service.teamAction('unknown', 'rename_team', { name: 'x' }))).rejects.toThrow(
    'workspace_update_required',
  );
});

test('a refusal is known by its code, and several who ask for invitations share one answer', async () => {
  // The code wins over the error text. An empty code falls back to the error, and a body that
  // isn't JSON, such as a gateway's HTML page, leaves only the status to tell of.
  expect(parseTeamspaceApiError('{"code":"owner_required","error":"No"}', 403)).toBe('owner_required');
  expect(parseTeamspaceApiError('{"code":"","error":"not_found"}', 404)).toBe('not_found');
  expect(parseTeamspaceApiError('<html>', 502)).toBe('teamspace_request_failed_502');

  const { cloud } = device;
  // Counts from the start of the test, so the numbers expected below add up: 1, 2, 3.
  const asked = () => cloud.received('GET', '/api/v2/invitations').length;
  await device.run(async () => {
    await Promise.all([service.listWorkspaceInvites(), service.listWorkspaceInvites()]);
    expect(asked()).toBe(1);
    // One that began before a change tells too little after it.
    cloud.disturb('/api/v2/invitations', 'stall');
    // Nobody waits for this stalled request. Without the catch, its failure would be an unhandled
    // rejection, which makes the test run fail.
    void service.listWorkspaceInvites().catch(() => {});
    // The second request must have reached the cloud before the workspace is created, or it
    // wouldn't be one that began before the change.
    await soon(() => expect(asked()).toBe(2));
    await service.workspaceAction('lab', 'create', { name: 'Lab' });
    await service.listWorkspaceInvites();
    // A third request shows that the last call didn't join the stalled second one, as it would
    // have done without a change in between.
    expect(asked()).toBe(3);
  });
  // Team ids have to be strings. A number among them makes the whole snapshot invalid, rather than
  // being skipped.
  cloud.disturb('/workspace-access', () => Response.json({ workspaces: [], teams: [7] }));
  await expect(device.run(() => service.getWorkspaceAccessSnapshot())).rejects.toThrow(
    'workspace_access_invalid',
  );
});

/** Several ticks of the watcher. */
const quiet = () => new Promise((resolve) => setTimeout(resolve, 400));

test('invitations and changed access are heard of at once, and while the feed is down a little later', async () => {
  const { cloud, accountId } = device;
  const heard = { invites: 0, access: 0, stopped: 0 };
  await device.run(async () => {
    const { currentAccount } = await import('#main/accounts/current-account.ts');
    const auth = currentAccount();
    if (!auth) throw new Error('Nobody is signed in');
    const watcher = new WorkspaceInviteWatcher({
      auth,
      accountId,
      isWanted: () => true,
      // The three callbacks only count. They close over the heard object, so the counts are later
      // reset in place and the object is never replaced.
      changed: () => (heard.invites += 1),
      accessChanged: () => (heard.access += 1),
      onStopped: () => (heard.stopped += 1),
    });
    watcher.start();
  });
  await soon(() => expect(cloud.workspaces.feed.listeners.size).toBe(1));
  // Until the feed says that it listens, both are looked at now and then.
  await soon(() => expect(Math.min(heard.invites, heard.access)).toBeGreaterThan(0));
  // The shortened tick of 50 ms fits about eight times into these 400 ms, enough for the looks
  // from before the feed was ready to end. Resetting earlier could let one of them count as news.
  await quiet();
  Object.assign(heard, { invites: 0, access: 0 });
  // Ben makes a workspace and invites Ann. She isn't a member until she accepts, so she should
  // hear of one invitation and of no changed access.
  cloud.workspaces.act(BEN, 'lab', 'create', { name: 'Lab' });
  cloud.workspaces.act(BEN, 'lab', 'invite', { email: ANN });
  await soon(() => expect(heard).toMatchObject({ invites: 1, access: 0 }));
  // While it works, nothing is asked for in vain.
  await quiet();
  // Still exactly one after some eight ticks, so a working feed has put an end to the regular
  // looks.
  expect(heard).toMatchObject({ invites: 1, access: 0 });

  cloud.workspaces.feed.lose();
  // The count stood at 1, so passing 2 takes at least two more looks. A single one on losing the
  // feed wouldn't be enough; they have to go on.
  await soon(() => expect(heard.invites).toBeGreaterThan(2));
  // For a moment nobody can tell who is signed in.
  const session = vi.spyOn(AuthService.prototype, 'getCurrentUserId').mockImplementation(() => {
    throw new Error('The keyring is locked');
  });
  // Several ticks fall into the time when asking for the user throws. The watcher must not take
  // that for a sign-out and stop.
  await quiet();
  session.mockRestore();
  // Starting again from zero makes sure that what is heard next came after the keyring could be
  // read again.
  heard.invites = 0;
  await soon(() => expect(heard.invites).toBeGreaterThan(0));
  cloud.workspaces.feed.revive();
  await soon(() => expect(cloud.workspaces.feed.listeners.size).toBe(1));

  await device.run(async () => {
    const { currentAccount } = await import('#main/accounts/current-account.ts');
    await currentAccount()?.signOut();
  });
  // Signing out ends the watcher by itself, with nobody calling stop. It reports that once and
  // also lets go of its listener on the feed.
  await soon(() => expect(heard.stopped).toBe(1));
  await soon(() => expect(cloud.workspaces.feed.listeners.size).toBe(0));
});

test('an account in a workspace syncs it as soon as the cloud can be reached, and follows what it may see', async () => {
  const { cloud, accountId, store } = device;
  cloud.workspaces.act(ANN, 'lab', 'create', { name: 'Lab' });
  // WorkspaceSync asks its services only for current and of. Both give the device's one sync
  // service, hence the cast.
  const services = { current: async () => device.service, of: async () => device.service };
  const sync = new WorkspaceSync(service, services as unknown as SyncServices);
  // The account id is ignored because the device has just one account; whatever is run belongs to
  // it.
  const run = <T>(_id: string | null, work: () => T | Promise<T>) => device.run(work);
  const accounts = { selectedUserId: accountId, run, runSelected: device.run, onSelected: () => () => {} };
  // The first three requests for the capabilities are lost, so joining has to recover through its
  // own retries. The wait doubles from FIRST_RETRY_MS, here 50, then 100, then 200 ms, unless
  // LONGEST_RETRY_MS caps it sooner.
  cloud.disturb('/api/capabilities', 'drop', 3);
  sync.start(accounts);
  // join resolves even when the cloud can't be reached: it catches the error and sets a timer.
  // That is why nothing has been claimed on the next line.
  await sync.join(accountId);
  expect((await device.service.getStatus()).claim.status).toBe('never');

  const channels = () => device.run(() => new TeamspacesRepository(store).listTeamspaces());
  await soon(async () => expect(await channels()).toMatchObject([{ name: 'General', workspace_id: 'lab' }]));
  cloud.workspaces.act(ANN, 'lab', 'create_team', { channel_id: 'papers', name: 'Papers' });
  // The snapshot has changed while the device is connected, so the connection is renewed to
  // include the new channel. Its row comes by sync afterwards, hence the wait.
  await sync.refreshAccess(accountId);
  await soon(async () => expect(await channels()).toHaveLength(2));
  cloud.workspaces.act(ANN, 'lab', 'delete', {});
  await sync.refreshAccess(accountId);
  // No waiting here: the access snapshot is applied locally before refreshAccess resolves, so the
  // channels are hidden without sync having to remove their rows.
  expect(await channels()).toEqual([]);
  sync.stop();
});

test('team spaces that could not be set up come with the next look at what the account may see', async () => {
  const { cloud, accountId, store } = device;
  cloud.workspaces.act(ANN, 'lab', 'create', { name: 'Lab' });
  const services = { current: async () => device.service, of: async () => device.service };
  const sync = new WorkspaceSync(service, services as unknown as SyncServices);
  const run = <T>(_id: string | null, work: () => T | Promise<T>) => device.run(work);
  sync.start({ selectedUserId: accountId, run, runSelected: device.run, onSelected: () => () => {} });
  const refused = { ok: false, error: 'desktop_sync_busy', status: await device.service.getStatus() };
  // Only the first call is refused; the next one reaches the real method again.
  vi.spyOn(device.service, 'ensureTeamspaceSync').mockResolvedValueOnce(refused);
  await sync.refreshAccess(accountId);
  expect((await device.service.getStatus()).claim.status).toBe('never');
  // The same snapshot comes a second time. Setting up is tried again all the same, because that
  // branch looks at the claim, still 'never', and not at whether access has changed.
  await sync.refreshAccess(accountId);
  await soon(async () => expect(await store.getAll('SELECT name FROM channels')).toHaveLength(1));
  sync.stop();
});

test('notes that are just being sent for the first time go on when the account may see more meanwhile', async () => {
  const { cloud, accountId } = device;
  const services = { current: async () => device.service, of: async () => device.service };
  const sync = new WorkspaceSync(service, services as unknown as SyncServices);
  const run = <T>(_id: string | null, work: () => T | Promise<T>) => device.run(work);
  sync.start({ selectedUserId: accountId, run, runSelected: device.run, onSelected: () => () => {} });
  await device.addNote('a');
  // Holds the first upload back, so that the claim is still under way when access changes.
  cloud.disturb('/sync/upload-data', 'stall', 1);
  const claiming = device.service.claimLocalData();
  // Both conditions matter: the upload must be out, and the device connected, since refreshAccess
  // renews the connection only of a connected service.
  await soon(async () => {
    expect(cloud.received('POST', '/sync/upload-data')).toHaveLength(1);
    expect(await device.service.getStatus()).toMatchObject({ connected: true });
  });
  cloud.workspaces.act(ANN, 'lab', 'create', { name: 'Lab' });
  await sync.refreshAccess(accountId);
  // Renewing the connection in the middle of the claim must not break it off. The note arrives,
  // and as a single row.
  expect(await claiming).toMatchObject({ ok: true });
  expect(cloud.sync.rows('lecture_notes')).toHaveLength(1);
  sync.stop();
});

/** As sync would bring them. */
async function addWorkspace(channels: Record<string, string[]>): Promise<void> {
  const { store, accountId } = device;
  await store.execute("INSERT INTO workspaces (id, name) VALUES ('design', 'Design')");
  await store.execute(
    "INSERT INTO workspace_members (id, workspace_id, user_id, role, status) VALUES ('m', 'design', ?, 'owner', 'active')",
    [accountId],
  );
  for (const [name, members] of Object.entries(channels)) {
    // The name serves as the id too, so tests can put notes and folders into a channel by its
    // name.
    await store.execute("INSERT INTO channels (id, workspace_id, name) VALUES (?, 'design', ?)", [
      name,
      name,
    ]);
    for (const member of members) {
      await store.execute(
        "INSERT INTO channel_members (id, channel_id, user_id, role, email) VALUES (?, ?, ?, 'owner', '')",
        [`${name} ${member}`, name, member],
      );
    }
  }
}

test('what the cloud no longer lets an account see is gone at once, whatever the device still holds', async () => {
  const { store, accountId } = device;
  await addWorkspace({ General: [accountId] });
  await store.execute(
    "INSERT INTO lecture_notes (id, title, lecture_date, channel_id) VALUES ('plan', 'Plan', '2026-03-02', 'General')",
  );
  // Counts through the filters and not in the bare tables, so a row that is still stored but no
  // longer allowed counts as gone.
  const seen = () =>
    device.run(async () => ({
      workspaces: (await listWorkspaces(store, accountId)).length,
      notes: (await readAll(store, sql`SELECT id FROM lecture_notes WHERE ${activeContentRowSql()}`)).length,
    }));
  // Before a first snapshot nothing is held back; the rows on the device decide.
  expect(await seen()).toEqual({ workspaces: 1, notes: 1 });
  // The repeated team must make no difference: the first use answers true, as there was no
  // snapshot yet, and the second false, as nothing is new.
  const all = { workspaces: ['design'], teams: ['General', 'General'] };
  expect(await applyWorkspaceAccessSnapshot(store, all)).toBe(true);
  expect(await applyWorkspaceAccessSnapshot(store, all)).toBe(false);
  expect(await seen()).toEqual({ workspaces: 1, notes: 1 });
  // Access to a workspace doesn't include its teams. Without General the note disappears while the
  // workspace stays.
  expect(await applyWorkspaceAccessSnapshot(store, { workspaces: ['design'], teams: [] })).toBe(true);
  expect(await seen()).toEqual({ workspaces: 1, notes: 0 });
  // An empty snapshot is an answer too and hides everything, unlike having no snapshot at all.
  expect(await applyWorkspaceAccessSnapshot(store, { workspaces: [], teams: [] })).toBe(true);
  expect(await seen()).toEqual({ workspaces: 0, notes: 0 });
});

test('a workspace of one goes back to the personal notes, whole or not at all', async () => {
  const { store, accountId } = device;
  // Ben is only in Research, yet that one membership is enough to make the whole move fail below.
  await addWorkspace({ General: [accountId], Research: [accountId, 'ben'], Empty: [accountId] });
  const addFolder = (id: string, name: string, channel: string | null, parent: string | null = null) =>
    store.execute('INSERT INTO folders (id, name, path, channel_id, parent_id) VALUES (?, ?, ?, ?, ?)', [
      id,
      name,
      `/${name}`,
      channel,
      parent,
    ]);
  // A personal folder already has the workspace's name, and General holds two folders of the same
  // name, so both levels need a numbered name.
  await addFolder('mine', 'Design', null);
  await addFolder('a', 'Sketches', 'General');
  await addFolder('b', 'Sketches', 'General');
  await addFolder('a1', 'Inside', 'General', 'a');
  await store.execute(
    "INSERT INTO lecture_notes (id, title, lecture_date, channel_id) VALUES ('paper', 'Paper', '2026-03-02', 'Research')",
  );
  // Walks down from the personal top folders only, so team content shows up once it has moved.
  // Notes end in a dot to tell them from folders, as in 'Design (2)/Research/Paper.'.
  const tree = async () => {
    const rows = await store.getAll<{ place: string }>(
      `WITH RECURSIVE found (id, place) AS (
          SELECT id, name FROM folders WHERE parent_id IS NULL AND channel_id IS NULL
          UNION ALL SELECT folders.id, place || '/' || name FROM folders JOIN found ON parent_id = found.id)
        SELECT place FROM found UNION ALL
        SELECT place || '/' || title || '.' FROM lecture_notes JOIN found ON found.id = folder_id ORDER BY 1`,
    );
    return rows.map(({ place }) => place);
  };
  const move = () => device.run(() => moveWorkspaceToPersonal(store, 'design', accountId, 'Allgemein'));
  await expect(move()).rejects.toThrow('workspace_move_requires_solo');
  // The refusal comes without a trace: not even the target folder has been made.
  expect(await tree()).toEqual(['Design']);

  await store.execute("DELETE FROM channel_members WHERE user_id = 'ben'");
  expect(await device.run(() => workspaceMoveFolderName(store, 'design'))).toBe('Design (2)');
  expect(await move()).toEqual({ folderName: 'Design (2)', moved: 3 });
  // General takes the name passed to the move, Research keeps its own, and Empty leaves no folder
  // behind. Inside stays under the first Sketches, although the second is renamed.
  expect(await tree()).toEqual([
    'Design',
    'Design (2)',
    'Design (2)/Allgemein',
    'Design (2)/Allgemein/Sketches',
    'Design (2)/Allgemein/Sketches (2)',
    'Design (2)/Allgemein/Sketches/Inside',
    'Design (2)/Research',
    'Design (2)/Research/Paper.',
  ]);
  // Nothing is left to move, so a second call is refused instead of making an empty 'Design (3)'.
  await expect(move()).rejects.toThrow('workspace_move_empty');
});
