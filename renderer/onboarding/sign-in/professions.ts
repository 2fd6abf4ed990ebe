/*
 * Holds the professions to choose from and derives a first suggestion from the account. The type,
 * the pills and the lookup of a stored value share one list, so an entry added there reaches all
 * three.
 */
import {
  Briefcase,
  Clapperboard,
  Ellipsis,
  FlaskConical,
  GraduationCap,
  HandCoins,
  HeartPulse,
  type LucideIcon,
  Megaphone,
  MessagesSquare,
  Package,
  Palette,
  Presentation,
  Scale,
  Wrench,
} from 'lucide-react';

/** The profile stores the id. */
export const PROFESSION_OPTIONS = [
  { id: 'student', icon: GraduationCap, labelKey: 'profession.student' },
  { id: 'teacher', icon: Presentation, labelKey: 'profession.teacher' },
  { id: 'researcher', icon: FlaskConical, labelKey: 'profession.researcher' },
  { id: 'engineer', icon: Wrench, labelKey: 'profession.engineer' },
  { id: 'designer', icon: Palette, labelKey: 'profession.designer' },
  { id: 'product', icon: Package, labelKey: 'profession.product' },
  { id: 'marketing', icon: Megaphone, labelKey: 'profession.marketing' },
  { id: 'sales', icon: HandCoins, labelKey: 'profession.sales' },
  { id: 'manager', icon: Briefcase, labelKey: 'profession.manager' },
  { id: 'consultant', icon: MessagesSquare, labelKey: 'profession.consultant' },
  { id: 'legal', icon: Scale, labelKey: 'profession.legal' },
  { id: 'healthcare', icon: HeartPulse, labelKey: 'profession.healthcare' },
  { id: 'media', icon: Clapperboard, labelKey: 'profession.media' },
  { id: 'other', icon: Ellipsis, labelKey: 'profession.other' },
] as const satisfies readonly { id: string; icon: LucideIcon; labelKey: string }[];

/**
 * The list's `as const` keeps the ids literal, which makes this a union of them instead of
 * `string`.
 */
export type Profession = (typeof PROFESSION_OPTIONS)[number]['id'];

export const CUSTOM_PROFESSION_MAX_LENGTH = 40;

/** What is chosen before the user has said anything, from what the account tells. */
export function suggestedProfession(
  profile: { profession: string | null; is_edu_email?: boolean } | null,
  email: string | null,
): { profession: Profession; schoolEmail: string | null } | null {
  if (!profile) return null;
  // A stored profession settles it, even an unknown one: "astronaut" with a school address gives
  // null, not "student".
  if (profile.profession) {
    const known = PROFESSION_OPTIONS.find(({ id }) => id === profile.profession);
    // "other" is left to the user, as the id says nothing about which profession was meant.
    return known && known.id !== 'other' ? { profession: known.id, schoolEmail: null } : null;
  }
  // A missing flag counts as false, and without an address there is no suggestion either.
  return profile.is_edu_email && email ? { profession: 'student', schoolEmail: email } : null;
}
