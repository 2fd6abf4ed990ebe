/*
 * Draws a code block in the editor, with buttons to format it, choose its language and copy it.
 * The chosen language is written into the element as `lang`, which decides whether the highlighter
 * is loaded, whether formatting is offered and which label is shown. The colours aren't made here:
 * once the highlighter has arrived, the block has the editor ask for its decorations again.
 */
import { formatCodeBlock, isLangSupported } from '@platejs/code-block';
import { Braces, Check, Copy } from 'lucide-react';
import { useEditorReadOnly, useEditorRef } from 'platejs/react';
import { type ComponentProps, useEffect, useState } from 'react';
import {
  Command,
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
} from '#renderer/kit/command.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#renderer/kit/popover.tsx';
import { useCopied } from '#renderer/kit/use-copied.ts';
import { languageLabel, languages } from '#shared/rich-text/code-languages.ts';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import type { ElementViewProps } from '../views/element-view.ts';
import { codeText, hasHighlighter, loadHighlighter } from './highlighting.ts';

const BUTTON_CLASSES =
  'inline-flex h-6 items-center justify-center gap-1 rounded-md px-1.5 text-xs text-muted-foreground outline-none select-none hover:bg-accent hover:text-accent-foreground focus-visible:ring-2 focus-visible:ring-ring [&_svg]:size-3.5';

export function CodeBlockElement({ element, attributes, children }: ElementViewProps) {
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  // 'auto' counts as a language here, because guessing one takes the highlighter too.
  const needsColours = Boolean(element.lang) && element.lang !== 'plaintext';
  // Blocks that appear during loading share one promise. Until it settles `tokenizeCode` answers
  // with nothing and doesn't remember that, so redecorating is enough to bring the colours.
  // Without it the code would stay plain until something else made the editor decorate again.
  useEffect(() => {
    if (!needsColours || hasHighlighter()) return;
    loadHighlighter().then(() => editor.api.redecorate(), console.error);
  }, [editor, needsColours]);
  // `attributes` and `children` must both be drawn, as Slate finds its nodes in the page through
  // them. The buttons stand inside the editable text, so `contentEditable={false}` keeps the caret
  // and typing out of them, and `pt-8` leaves them room above the first line.
  return (
    <div {...attributes} className="group/code relative my-1 rounded-md bg-muted/60">
      <pre className="flow-root overflow-x-auto p-4 pt-8 font-mono text-sm leading-normal [tab-size:2] print:break-inside-avoid">
        <code>{children}</code>
      </pre>
      <div
        className="absolute top-1 right-1 flex gap-0.5 select-none"
        contentEditable={false}
        data-not-copied
      >
        {element.lang && isLangSupported(element.lang) && (
          <button
            aria-label="Format code"
            className={BUTTON_CLASSES}
            disabled={isReadOnly}
            onClick={() => formatCodeBlock(editor, { element: element as never })}
            title="Format code"
            type="button"
          >
            <Braces aria-hidden />
          </button>
        )}
        <CodeBlockCombobox element={element} />
        <CopyButton className={BUTTON_CLASSES} value={() => codeText(element)} />
      </div>
    </div>
  );
}

export function CodeBlockCombobox({ element }: { element: RichTextElement }) {
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  const [open, setOpen] = useState(false);
  const [search, setSearch] = useState('');
  // Stands below the hooks, because React needs the same hooks in the same order when `isReadOnly`
  // changes.
  if (isReadOnly) return null;
  // A block that names no language counts as plain text, so the list has a tick for it as well.
  const current = element.lang || 'plaintext';
  // Closing also empties the search, so that the next opening begins with the full list.
  const onOpenChange = (isOpen: boolean) => {
    setOpen(isOpen);
    if (!isOpen) setSearch('');
  };
  // The path is looked up at the moment of choosing, since edits above may have moved the block;
  // if it is gone, nothing is set and the list just closes. Setting `lang` makes a new element, so
  // colours remembered for the old one aren't used again. The popover doesn't report a change of
  // `open` made from here, hence the call to `onOpenChange`.
  const choose = (lang: string) => {
    const path = editor.api.findPath(element as never);
    if (path) editor.tf.setNodes({ lang }, { at: path });
    onOpenChange(false);
  };
  // The list is filtered here by any part of the label, in either case: 'script' finds both
  // JavaScript and TypeScript. `shouldFilter={false}` stops the command menu from filtering and
  // ranking by its own rules on top. The label is the key because values repeat: Sass and SCSS are
  // both 'scss'.
  return (
    <Popover onOpenChange={onOpenChange} open={open}>
      <PopoverTrigger asChild>
        <button
          aria-expanded={open}
          aria-haspopup="listbox"
          aria-label={`Language: ${languageLabel(element.lang)}`}
          className={BUTTON_CLASSES}
          role="combobox"
          type="button"
        >
          {languageLabel(element.lang)}
        </button>
      </PopoverTrigger>
      <PopoverContent className="w-[200px] p-0">
        <Command label="Search language..." shouldFilter={false}>
          <CommandInput onValueChange={setSearch} placeholder="Search language..." value={search} />
          <CommandEmpty className="py-6 text-center text-sm">No language found.</CommandEmpty>
          <CommandList className="h-[344px] max-h-[calc(var(--radix-popover-content-available-height)-3rem)]">
            <CommandGroup>
              {languages
                .filter(({ label }) => label.toLowerCase().includes(search.toLowerCase()))
                .map(({ label, value }) => (
                  <CommandItem key={label} onSelect={() => choose(value)} value={label}>
                    <Check aria-hidden className={value === current ? '' : 'opacity-0'} />
                    {label}
                  </CommandItem>
                ))}
            </CommandGroup>
          </CommandList>
        </Command>
      </PopoverContent>
    </Popover>
  );
}

interface CopyButtonProps extends Omit<ComponentProps<'button'>, 'value'> {
  /**
   * A function is called at the click, so long code isn't put together at every drawing, and what
   * is copied is the text as last drawn.
   */
  value: string | (() => string);
}

/**
 * The caller's props come first, so the label, `onClick` and `type` set here win over them.
 */
export function CopyButton({ value, ...props }: CopyButtonProps) {
  const [copied, tellCopied] = useCopied();
  // The tick waits for the clipboard: when writing is refused, the error goes to the console and
  // the icon stays as it was.
  const copy = async () => {
    await navigator.clipboard.writeText(typeof value === 'function' ? value() : value);
    tellCopied();
  };
  return (
    <button {...props} aria-label="Copy" onClick={() => copy().catch(console.error)} type="button">
      {copied ? <Check aria-hidden /> : <Copy aria-hidden />}
    </button>
  );
}
