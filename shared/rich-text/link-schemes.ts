/** What a link in a note may open; anything else could run code or reach into the computer. */
export const LINK_SCHEMES = ['http', 'https', 'mailto'];
