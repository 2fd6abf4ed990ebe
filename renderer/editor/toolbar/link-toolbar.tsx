/*
 * Shows the floating panel for links in one of two modes of the link plugin: insert offers fields
 * for address and text, edit offers buttons first and the same fields once editing begins. The
 * plugin's options hold the mode and the address, so the fields write there and submitting reads
 * from there. Enter in either field submits and puts the caret back in the text at once. The
 * button that opens a link stands apart: it looks up the link at the caret and either runs a
 * handler from the context or acts as an ordinary anchor.
 */
import { flip, offset, type UseVirtualFloatingOptions } from '@platejs/floating';
import { encodeUrlIfNeeded, safeDecodeUrl } from '@platejs/link';
import {
  LinkPlugin,
  submitFloatingLink,
  useFloatingLinkEdit,
  useFloatingLinkEditState,
  useFloatingLinkInsert,
  useFloatingLinkInsertState,
} from '@platejs/link/react';
import { ExternalLink, Link, Text, Unlink } from 'lucide-react';
import {
  useEditorPlugin,
  useEditorReadOnly,
  useEditorRef,
  useEditorSelector,
  usePluginOption,
} from 'platejs/react';
import { type ComponentProps, type KeyboardEvent, useContext, useLayoutEffect, useMemo, useRef } from 'react';
import { buttonVariants } from '#renderer/kit/button.tsx';
import { isComposing } from '#renderer/kit/composing.ts';
import { FLOATING_SURFACE } from '#renderer/kit/overlay-styles.ts';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import { writeOn } from '../caret.ts';
import { safeLinkAddress } from '../safe-address.ts';
import { InnerLinksContext } from '../views/inner-links.ts';

const WINDOW_MARGIN = 12;
const PANEL_CLASSES = `z-50 w-auto p-1 print:hidden ${FLOATING_SURFACE}`;
const BUTTON_CLASSES = buttonVariants({ variant: 'ghost', size: 'sm', className: 'h-7 px-2' });
const INPUT_CLASSES = 'h-8 w-full bg-transparent text-sm outline-none placeholder:text-muted-foreground';

/** Inserts, edits, opens and removes links. */
export function LinkFloatingToolbar({ floatingOptions }: { floatingOptions?: UseVirtualFloatingOptions }) {
  // The caller's options are spread last, so a placement or middleware given there replaces the
  // default as a whole and is not merged with it. The memo holds only as long as the caller passes
  // the same object; a new one in each render makes new options each time.
  const options = useMemo<UseVirtualFloatingOptions>(
    () => ({
      placement: 'bottom-start',
      middleware: [
        offset(8),
        flip({ padding: WINDOW_MARGIN, fallbackPlacements: ['bottom-end', 'top-start', 'top-end'] }),
      ],
      ...floatingOptions,
    }),
    [floatingOptions],
  );
  // The hooks for inserting and for editing both run in each render, whatever the mode, because
  // hooks cannot be called conditionally. The mode decides further down which panel is attached to
  // its ref.
  const insertState = useFloatingLinkInsertState({ floatingOptions: options });
  const { hidden, props: insertProps, ref: insertRef, textInputProps } = useFloatingLinkInsert(insertState);
  const editState = useFloatingLinkEditState({ floatingOptions: options });
  const {
    props: editProps,
    ref: editRef,
    editButtonProps,
    unlinkButtonProps,
  } = useFloatingLinkEdit(editState);
  const editor = useEditorRef();
  const mode = usePluginOption(LinkPlugin, 'mode');
  const isReadOnly = useEditorReadOnly();
  /** The editor's own way gives the keyboard back later, and the letters until then are lost. */
  const submitByKey = (event: KeyboardEvent) => {
    // The order matters: submitting changes the document, so it comes last, after other keys and
    // the Enter that merely confirms a composed character are ruled out. If the submission is
    // refused, the event goes on untouched and the panel keeps the keyboard.
    if (event.key !== 'Enter' || isComposing(event.nativeEvent) || !submitFloatingLink(editor)) return;
    event.preventDefault();
    event.stopPropagation();
    writeOn(editor);
  };
  // The hidden flag comes from the insert hook but holds back both panels.
  if (hidden || isReadOnly) return null;

  // Built once and placed in whichever panel is open. The modes exclude each other, so it never
  // appears twice, and the address field is mounted afresh when its panel opens.
  const input = (
    // biome-ignore lint/a11y/noStaticElementInteractions: the key is that of the fields
    <div className="flex w-[330px] flex-col" onKeyDown={submitByKey}>
      <div className="flex items-center gap-2 px-2">
        <Link aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <AddressField />
      </div>
      <hr className="my-1 border-border" />
      <div className="flex items-center gap-2 px-2">
        <Text aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <input
          {...textInputProps}
          aria-label="Text to display"
          className={INPUT_CLASSES}
          data-plate-focus
          placeholder="Text to display"
        />
      </div>
    </div>
  );

  return (
    <>
      {mode === 'insert' && (
        <div {...insertProps} className={PANEL_CLASSES} ref={insertRef}>
          {input}
        </div>
      )}
      {mode === 'edit' && (
        <div {...editProps} className={PANEL_CLASSES} ref={editRef}>
          {editState.isEditing ? (
            input
          ) : (
            <div className="flex items-center">
              <button {...editButtonProps} className={BUTTON_CLASSES} type="button">
                Edit link
              </button>
              <Divider />
              <LinkOpenButton />
              <Divider />
              <button
                {...unlinkButtonProps}
                aria-label="Remove link"
                className={BUTTON_CLASSES}
                type="button"
              >
                <Unlink aria-hidden />
              </button>
            </div>
          )}
        </div>
      )}
    </>
  );
}

/** Has the keyboard as soon as it is there: what is typed until then takes the place of the selected words. */
function AddressField() {
  // Reads the address once, without subscribing to it. The field is uncontrolled: it starts with
  // the decoded address and stores the encoded one, so a typed "a b" is kept as "a%20b" while the
  // field still shows the space. Bound to the stored value, it would change under the user's
  // hands.
  const { getOptions, setOption } = useEditorPlugin(LinkPlugin);
  const field = useRef<HTMLInputElement>(null);
  // A layout effect runs before the browser paints, so no key can fall between the panel's
  // appearance and the focus. Scrolling is prevented because the panel may not have its final
  // position yet.
  useLayoutEffect(() => field.current?.focus({ preventScroll: true }), []);
  return (
    <input
      aria-label="Paste link"
      className={INPUT_CLASSES}
      defaultValue={safeDecodeUrl(getOptions().url)}
      onChange={({ target }) => setOption('url', encodeUrlIfNeeded(target.value))}
      placeholder="Paste link"
      ref={field}
    />
  );
}

function Divider() {
  return <span className="mx-1 h-5 w-px bg-border" />;
}

/** Opens the link at the caret; the window hands it to the system's browser. */
export function LinkOpenButton(props: ComponentProps<'a'>) {
  // Selects the address rather than the node, so other changes to the link cause no new render.
  // Outside a link it is undefined.
  const url = useEditorSelector(
    (editor) => editor.api.node<RichTextElement>({ match: { type: 'a' } })?.[0].url,
    [],
  );
  // The context supplies a function that turns an address into a handler, or into nothing when the
  // address is not one it opens itself.
  const open = useContext(InnerLinksContext)(url);
  if (open) {
    return (
      <button type="button" aria-label="Open link" className={BUTTON_CLASSES} onClick={open}>
        <ExternalLink aria-hidden />
      </button>
    );
  }
  // The given props reach this anchor but not the button above. They come first, so the label,
  // classes, address and target set here win over them.
  return (
    <a
      {...props}
      aria-label="Open link in a new tab"
      className={BUTTON_CLASSES}
      href={safeLinkAddress(url)}
      onMouseOver={(event) => event.stopPropagation()}
      onFocus={() => {}}
      rel="noopener noreferrer"
      target="_blank"
    >
      <ExternalLink aria-hidden />
    </a>
  );
}
