import { formatCodeBlock, isLangSupported } from '@platejs/code-block';
import { Braces, Check, Copy } from 'lucide-react';
import { useEditorReadOnly, useEditorRef } from 'platejs/react';
import { Popover } from 'radix-ui';
import { type ComponentProps, useEffect, useRef, useState } from 'react';
import type { RichTextElement } from '#shared/rich-text/value.ts';
import type { ElementViewProps } from '../views/element-view.ts';
import { languageLabel, languages } from './code-languages.ts';
import { codeText, hasHighlighter, loadHighlighter } from './highlighting.ts';

const BUTTON_CLASSES =
  'inline-flex h-6 cursor-pointer items-center justify-center gap-1 rounded-md px-1.5 text-xs text-muted-foreground outline-none select-none hover:bg-accent hover:text-accent-foreground focus-visible:ring-2 focus-visible:ring-ring [&_svg]:size-3.5';

export function CodeBlockElement({ element, attributes, children }: ElementViewProps) {
  const editor = useEditorRef();
  const needsColours = Boolean(element.lang) && element.lang !== 'plaintext';
  useEffect(() => {
    if (!needsColours || hasHighlighter()) return;
    loadHighlighter().then(() => editor.api.redecorate(), console.error);
  }, [editor, needsColours]);
  return (
    <div {...attributes} className="group/code relative my-1 rounded-md bg-muted/60">
      <pre className="overflow-x-auto p-4 pt-8 font-mono text-sm leading-normal [tab-size:2] print:break-inside-avoid">
        <code>{children}</code>
      </pre>
      <div className="absolute top-1 right-1 flex gap-0.5 select-none" contentEditable={false}>
        {element.lang && isLangSupported(element.lang) && (
          <button
            aria-label="Format code"
            className={BUTTON_CLASSES}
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
  if (isReadOnly) return null;
  const current = element.lang || 'plaintext';
  const onOpenChange = (isOpen: boolean) => {
    setOpen(isOpen);
    if (!isOpen) setSearch('');
  };
  const choose = (lang: string) => {
    const path = editor.api.findPath(element as never);
    if (path) editor.tf.setNodes({ lang }, { at: path });
    onOpenChange(false);
  };
  return (
    <Popover.Root onOpenChange={onOpenChange} open={open}>
      <Popover.Trigger asChild>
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
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          className="z-50 w-[200px] rounded-lg border border-border bg-popover text-popover-foreground shadow-md"
          sideOffset={4}
        >
          <LanguageList choose={choose} current={current} search={search} setSearch={setSearch} />
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}

interface LanguageListProps {
  current: string;
  search: string;
  setSearch(search: string): void;
  choose(value: string): void;
}

function LanguageList({ current, search, setSearch, choose }: LanguageListProps) {
  const shown = languages.filter(({ label }) => label.toLowerCase().includes(search.toLowerCase()));
  const [active, setActive] = useState(0);
  const list = useRef<HTMLDivElement>(null);
  const move = (index: number) => {
    setActive(index);
    list.current?.children[index]?.scrollIntoView({ block: 'nearest' });
  };
  return (
    <>
      <input
        aria-label="Search language..."
        className="h-9 w-full border-b border-border bg-transparent px-3 text-sm outline-none placeholder:text-muted-foreground"
        onChange={(event) => {
          setSearch(event.target.value);
          setActive(0);
        }}
        onKeyDown={(event) => {
          const language = shown[active];
          if (event.key === 'ArrowDown') move(Math.min(active + 1, shown.length - 1));
          else if (event.key === 'ArrowUp') move(Math.max(active - 1, 0));
          else if (event.key === 'Enter' && language) choose(language.value);
          else return;
          event.preventDefault();
        }}
        placeholder="Search language..."
        value={search}
      />
      {shown.length === 0 && <p className="py-6 text-center text-sm">No language found.</p>}
      <div className="h-[344px] overflow-y-auto p-1" hidden={shown.length === 0} ref={list} role="listbox">
        {shown.map(({ label, value }, index) => (
          <button
            aria-selected={value === current}
            className="flex w-full cursor-pointer items-center gap-2 rounded-md px-2 py-1.5 text-left text-sm outline-none data-active:bg-accent data-active:text-accent-foreground"
            data-active={index === active || undefined}
            key={label}
            onClick={() => choose(value)}
            onMouseMove={() => setActive(index)}
            role="option"
            tabIndex={-1}
            type="button"
          >
            <Check aria-hidden className={value === current ? 'size-4' : 'size-4 opacity-0'} />
            {label}
          </button>
        ))}
      </div>
    </>
  );
}

const COPIED_MS = 2000;

interface CopyButtonProps extends Omit<ComponentProps<'button'>, 'value'> {
  value: string | (() => string);
}

export function CopyButton({ value, ...props }: CopyButtonProps) {
  const [copied, setCopied] = useState(false);
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  const copy = async () => {
    await navigator.clipboard.writeText(typeof value === 'function' ? value() : value);
    setCopied(true);
  };
  return (
    <button {...props} aria-label="Copy" onClick={() => copy().catch(console.error)} type="button">
      {copied ? <Check aria-hidden /> : <Copy aria-hidden />}
    </button>
  );
}
