/**
 * A Slack channel as plain data, with its privacy flag.
 */
export interface SlackChannel {
  id: string;
  name: string;
  isPrivate: boolean;
}
