import { cn } from '#renderer/kit/class-names.ts';

const COLORS = ['blue', 'green', 'purple', 'pink', 'orange', 'teal', 'indigo', 'red'] as const;

/** Written out, so that the style sheet has them. */
const TINTS: Record<(typeof COLORS)[number], string> = {
  blue: 'bg-blue-100 text-blue-800',
  green: 'bg-green-100 text-green-800',
  purple: 'bg-purple-100 text-purple-800',
  pink: 'bg-pink-100 text-pink-800',
  orange: 'bg-orange-100 text-orange-800',
  teal: 'bg-teal-100 text-teal-800',
  indigo: 'bg-indigo-100 text-indigo-800',
  red: 'bg-red-100 text-red-800',
};

/** The same for a text wherever it shows, on every device. */
export function getEmailColor(text: string | null | undefined): string {
  if (!text) return 'bg-muted text-muted-foreground';
  let hash = 0;
  for (let index = 0; index < text.length; index++) hash = text.charCodeAt(index) + ((hash << 5) - hash);
  return TINTS[COLORS[Math.abs(hash) % COLORS.length] ?? 'blue'];
}

/** "ann.bell@example.com" is AB. */
export function getEmailInitials(email: string): string {
  const words = (email.split('@', 1)[0] ?? '').split(/[^\p{L}\p{N}]+/u).filter(Boolean);
  const letters =
    words.length > 1 ? words.map((word) => firstCharacters(word, 1)).join('') : (words[0] ?? '');
  return firstCharacters(letters, words.length > 1 ? 2 : 1);
}

/** As people count them: a flag is one. */
const firstCharacters = (text: string, count: number) =>
  [...new Intl.Segmenter().segment(text)]
    .slice(0, count)
    .map(({ segment }) => segment)
    .join('')
    .toUpperCase();

/** Stands for the personal notes of an account, or for a workspace. */
export function WorkspaceIcon({
  kind,
  className,
}: {
  kind: { personalEmail: string } | { teamName: string };
  className?: string;
}) {
  const isTeam = 'teamName' in kind;
  const text = isTeam ? kind.teamName : kind.personalEmail;
  return (
    <span
      aria-hidden
      className={cn(
        'grid size-[18px] shrink-0 place-items-center rounded-[5px] font-semibold text-[9px] leading-none',
        getEmailColor(text),
        className,
      )}
    >
      {isTeam ? firstCharacters(text.replace(/\s/g, ''), 2) : getEmailInitials(text)}
    </span>
  );
}
