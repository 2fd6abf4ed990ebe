/**
 * For the element around buttons such as "Edit" or "Send", which say nothing by themselves to somebody who only hears them:
 * the text with this id tells what they belong to.
 */
export const controlsOf = (textId: string) => ({ role: 'group', 'aria-labelledby': textId });
