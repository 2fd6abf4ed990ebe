/** The address that opens a message in the Slack program, for the web address of that message. */
export function slackAppLink(url: string, teamId: string | null): string | null {
  const message = /^https:\/\/[\w-]+\.slack\.com\/archives\/([A-Z\d]+)\/p(\d{10})(\d{6})(?:[/?#].*)?$/.exec(
    url,
  );
  if (!message || !teamId) return null;
  const [, channel, seconds, fraction] = message;
  return `slack://channel?team=${encodeURIComponent(teamId)}&id=${channel}&message=${seconds}.${fraction}`;
}
