/** The number on the notification bell; none when there is nothing new. */
export function badgeCount(unread: number, invitations: number): string | undefined {
  const count = unread + invitations;
  if (count <= 0) return undefined;
  return count > 99 ? '99+' : String(count);
}
