/**
 * What Orvo needs of the system besides npm packages, by Debian's names. `npm start` and `npm test` install what is
 * missing. `has` is a command on the PATH, or a file when the package brings no command; it is how a system that
 * has the same program under another package name is recognised.
 *
 * @typedef {{ name: string, has: string, for: string }} SystemPackage
 */

/** @type {SystemPackage[]} Without these Orvo doesn't start, or lacks something that every user meets. */
export const programPackages = [
  { name: 'chromium', has: 'chromium', for: 'drawing the windows' },
  { name: 'zenity', has: 'zenity', for: 'file and message dialogs' },
  { name: 'xdg-utils', has: 'xdg-open', for: 'opening links and files' },
  { name: 'pulseaudio-utils', has: 'parec', for: 'recording' },
  { name: 'ffmpeg', has: 'ffmpeg', for: 'audio and video files' },
  {
    name: 'fonts-noto-cjk',
    has: '/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc',
    for: 'Korean, Japanese and Chinese texts',
  },
  { name: 'procps', has: 'ps', for: 'ending programs that Orvo runs, with all that they started' },
  { name: 'tesseract-ocr', has: 'tesseract', for: 'text in pictures of slides' },
  ...['kor', 'jpn', 'chi-sim', 'chi-tra', 'deu', 'spa', 'fra', 'ita'].map((language) => ({
    name: `tesseract-ocr-${language}`,
    // The data itself lies in a folder that is named after tesseract's version.
    has: `/var/lib/dpkg/info/tesseract-ocr-${language}.list`,
    for: 'the same in the languages of the interface',
  })),
];

/** @type {SystemPackage[]} A desktop of their own for the tests. */
export const testPackages = [
  { name: 'xvfb', has: 'Xvfb', for: 'a display of the tests’ own' },
  { name: 'openbox', has: 'openbox', for: 'a window manager on it' },
  { name: 'xclip', has: 'xclip', for: 'another program that copies and pastes' },
  { name: 'dbus', has: 'dbus-daemon', for: 'a message bus of the tests’ own' },
  { name: 'pipewire', has: 'pipewire', for: 'microphones without a sound card' },
  { name: 'wireplumber', has: 'wireplumber', for: 'the same' },
  { name: 'pipewire-pulse', has: 'pipewire-pulse', for: 'the same' },
  { name: 'poppler-utils', has: 'pdftoppm', for: 'another program that shows PDFs' },
  { name: 'gh', has: 'gh', for: 'programs that chats run' },
  { name: 'jq', has: 'jq', for: 'the same' },
  { name: 'openssl', has: 'openssl', for: 'certificates of the tests’ own' },
];
