import { PathApi, RangeApi } from 'platejs';
import type { OverrideEditor } from 'platejs/react';

/**
 * A selection may begin with a picture and end within the text below. By itself the editor would join what is left of
 * the text to the picture, where nobody sees it.
 */
export const deleteFromVoids: OverrideEditor = ({ editor, tf: { delete: remove } }) => ({
  transforms: {
    delete(options) {
      const at = options?.at ?? editor.selection;
      if (!RangeApi.isRange(at) || RangeApi.isCollapsed(at)) return remove(options);
      const [start, end] = RangeApi.edges(at);
      const found = editor.api.void({ at: start, mode: 'highest' });
      const next = found && editor.api.after(found[1]);
      if (!found || !next || editor.api.isInline(found[0]) || PathApi.isAncestor(found[1], end.path))
        return remove(options);
      editor.tf.withoutNormalizing(() => {
        if (!options?.at) editor.tf.select({ anchor: next, focus: end });
        editor.tf.delete({ ...options, at: { anchor: next, focus: end } });
        editor.tf.removeNodes({ at: found[1] });
      });
    },
  },
});
