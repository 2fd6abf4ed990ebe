/*
 * Checks which text the helpers for accounts, spaces and moves choose. Where the choice matters,
 * `keys` stands in for the lookup and hands back the key itself, so new wording breaks nothing;
 * where the finished sentence matters, `t` looks up the real sidebar texts.
 */
import { expect, test } from 'vitest';
import { textsOf } from '#tests/texts.ts';
import { accountSwitchErrorText, signInErrorText, signOutErrorText } from './account-errors.ts';
import { spaceMoveErrorText, teamspaceErrorText, workspaceMoveErrorText } from './space-errors.ts';
import { inviteTitle, moveTargetLabel, transferButtonText, transferStatusText } from './workspace-texts.ts';

const t = textsOf('sidebar');
const keys = (key: string) => key;

test('a refused move says what stands in its way, even when several things do', () => {
  // The order in the message is the reverse of that in the list of codes: the list is tried from
  // its top, so the locked notes win although they are named last.
  const message = 'Error: move_background_work_active, move_contains_locked_notes';
  expect(spaceMoveErrorText(message, keys)).toBe('teamspaceMoveLockedError');
  expect(spaceMoveErrorText('database is locked', keys)).toBe('teamspaceMoveError');
  expect(workspaceMoveErrorText('move_contains_others_content', keys)).toBe('moveContainsOthersContent');
  // Looks like a code but is in no list, so the general text is used.
  expect(workspaceMoveErrorText('workspace_move_empty', keys)).toBe('workspaceMoveFailed');
});

test('codes of the team server have texts', () => {
  // Codes are found as parts of a longer word: `space_not_found` contains `not_found`, and
  // `workspace_member_required` contains `member_required`. The first one contains `not_found`
  // too, but the row for invitations stands earlier. The last contains no known code.
  expect(
    ['invite_not_found', 'space_not_found', 'workspace_member_required', 'teamspace_request_failed_500'].map(
      (code) => teamspaceErrorText(code, keys),
    ),
  ).toEqual([
    'teamspaceInviteNotFoundError',
    'teamspaceNotFoundError',
    'teamspaceNotFoundError',
    'teamspaceActionError',
  ]);
});

test('a failed sign-in falls back to the words of the core, then to the step', () => {
  // One failure for each stage: a known code wins over the words beside it, words alone are shown
  // as they are, and with neither the step decides.
  const failures = [{ errorCode: 'invalid_otp', error: 'HTTP 400' }, { error: 'HTTP 418' }, {}];
  expect(failures.map((failure) => signInErrorText('send', failure, keys))).toEqual([
    'otpError',
    'HTTP 418',
    'networkError',
  ]);
  expect(signInErrorText('verify', {}, keys)).toBe('otpError');
});

test('a recording keeps its account', () => {
  expect(accountSwitchErrorText('Error: recording_active', t)).toBe(
    'Stop the recording before you switch accounts.',
  );
  expect(signOutErrorText('recording_active', t)).toBe('Stop the recording before you sign in or out.');
  // Any message without the recording code gets the general text.
  expect(signOutErrorText('timeout', keys)).toBe('workspaces.failed');
});

test('an invitation names its workspace and, when known, who sent it', () => {
  // The empty display name counts as missing, so the address takes its place.
  const invitation = {
    workspaces: { name: 'Physics' },
    inviter_display_name: '',
    inviter_email: 'mia@example.com',
  };
  expect(inviteTitle(t, invitation)).toBe('mia@example.com invited you to Physics');
  // With nothing known, the general title stands in for the workspace's name and the sentence
  // without an inviter is used.
  expect(inviteTitle(t, {})).toBe("You're invited to Workspaces");
});

test('a destination names its owner, workspace and channel', () => {
  expect(moveTargetLabel({ email: 'mia@example.com' }, t)).toBe('mia@example.com · Personal notes');
  // No address means this device, and the absent workspace leaves no empty place between the dots.
  expect(moveTargetLabel({ email: null, channel: 'General' }, t)).toBe('This device · General');
  expect(moveTargetLabel({ email: 'mia@example.com', workspace: 'Physics', channel: 'General' }, t)).toBe(
    'mia@example.com · Physics · General',
  );
});

test('a move between accounts tells its state, an asked-for end before everything but the end itself', () => {
  // The base has a state without a text of its own, so it reads as waiting. The third case changes
  // to cancelling because an end was asked for; the fourth has the same request but has already
  // ended, and the state wins.
  const move = { state: 'copying', cancellationRequested: false, keptCopies: false };
  expect(
    [
      move,
      { ...move, state: 'completed' },
      { ...move, state: 'prepared', cancellationRequested: true },
      { ...move, state: 'cancelled', cancellationRequested: true },
      { ...move, state: 'cancelled', keptCopies: true },
    ].map((progress) => transferStatusText(progress, keys).replace('transfer.', '')),
  ).toEqual(['waiting', 'completed', 'cancelling', 'cancelled', 'cancelledKeepingCopies']);
  expect(transferButtonText({ busy: false, started: true }, keys)).toBe('transfer.retry');
});
