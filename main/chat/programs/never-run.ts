import path from 'node:path';

/**
 * Programs that run whatever is written into their arguments, become somebody else, or can't be taken back: nobody could
 * tell from a card what they are about to do.
 */
const NEVER_RUN: ReadonlySet<string> = new Set([
  // Shells and what they call
  ...['ash', 'bash', 'busybox', 'cmd', 'csh', 'dash', 'elvish', 'fish', 'ksh', 'mksh', 'nu', 'powershell'],
  ...['pwsh', 'rbash', 'sh', 'tcsh', 'toybox', 'xonsh', 'zsh'],
  // Interpreters
  ...['awk', 'bun', 'bunx', 'clisp', 'deno', 'emacs', 'erl', 'ex', 'expect', 'gawk', 'gdb', 'ghci', 'groovy'],
  ...['guile', 'iex', 'ipython', 'irb', 'java', 'jshell', 'julia', 'lua', 'luajit', 'mawk', 'nawk', 'node'],
  ...['nodejs', 'npx', 'nvim', 'octave', 'osascript', 'perl', 'php', 'pipx', 'pnpx', 'pypy', 'python', 'qjs'],
  ...[
    'racket',
    'raku',
    'rscript',
    'ruby',
    'scala',
    'tclsh',
    'ts-node',
    'tsx',
    'uvx',
    'vi',
    'view',
    'vim',
    'wish',
  ],
  // Those that start other programs
  ...['at', 'batch', 'chroot', 'crontab', 'entr', 'env', 'find', 'flatpak-spawn', 'make', 'mosh', 'nice'],
  ...[
    'nohup',
    'nsenter',
    'parallel',
    'screen',
    'script',
    'setsid',
    'socat',
    'ssh',
    'stdbuf',
    'strace',
    'systemd-run',
  ],
  ...['time', 'timeout', 'tmux', 'unshare', 'watch', 'wsl', 'xargs', 'xterm'],
  // Other users' rights
  ...['doas', 'gosu', 'pkexec', 'run0', 'runas', 'runuser', 'su', 'sudo'],
  // No way back
  ...['dd', 'fdisk', 'mkfs', 'parted', 'rm', 'rmdir', 'shred', 'srm', 'unlink', 'wipefs'],
]);

/** Also under the name of a version, such as "python3.11", and with its ending. */
export function isNeverRunCli(file: string): boolean {
  const name = path
    .basename(file)
    .toLowerCase()
    .replace(/\.exe$/, '');
  return NEVER_RUN.has(name) || NEVER_RUN.has(name.replace(/(?<![-.\d])[-.\d]+$/, ''));
}
