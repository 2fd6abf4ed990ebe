import { createPlatePlugin } from 'platejs/react';

/** Text copied from a page arrives with the whole look of that page, white ground included. */
const ignoreLook = { parsers: { html: { deserializer: { parse: () => undefined } } } };

/** What is pasted keeps its structure and emphasis, and takes on the look of the note. */
export const PastedPagesPlugin = createPlatePlugin({
  key: 'pastedPages',
  inject: { plugins: { html: { parser: { transformData: ({ data }) => cleanPage(data) } } } },
  override: {
    plugins: {
      color: ignoreLook,
      backgroundColor: ignoreLook,
      fontSize: ignoreLook,
      fontFamily: ignoreLook,
    },
  },
});

function cleanPage(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  // Their source would stand in the note as text.
  for (const element of body.querySelectorAll('script, style, template, title')) element.remove();
  for (const { style } of body.querySelectorAll<HTMLElement>('[style]')) {
    style.removeProperty('line-height');
    if (style.textAlign === 'start' || style.textAlign === 'left') style.removeProperty('text-align');
  }
  return body.innerHTML;
}
