/*
 * Draws a model's Markdown with Streamdown, also while it is still being written. The text first
 * goes through `preprocessMath`, then `blocksOf` divides it and each part is drawn by a
 * `SoundBlock` within its own `TextBoundary`, with another around the whole answer. Formulas,
 * code, diagrams, pictures and links are handed to the plugins and components set up here. While
 * text is arriving, a part that was slow to draw keeps its last drawing until it has grown enough.
 */
import 'katex/dist/katex.min.css';
import './answer.css';
import { cjk } from '@streamdown/cjk';
import { mathFromMarkdown } from 'mdast-util-math';
import type { Extension } from 'micromark-util-types';
import { memo, useContext, useLayoutEffect, useRef } from 'react';
import {
  Block,
  type BlockProps,
  type MermaidErrorComponentProps,
  type PluginConfig,
  Streamdown,
  StreamdownContext,
  type StreamdownProps,
} from 'streamdown';
import type { Processor } from 'unified';
import { useTheme } from '#renderer/foundation/settings/theme-provider.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { readSoundly, typesetFormulas } from '#renderer/kit/sound-markdown.ts';
import { TextBoundary } from '#renderer/kit/text-boundary.tsx';
import { preprocessMath } from '#shared/rich-text/markdown-math.ts';
import { dollarMath } from '#shared/rich-text/markdown-syntax.ts';
import { blocksOf } from './blocks.ts';
import { codeColours } from './code-colours.ts';
import { useMarkdownControlTexts } from './control-texts.ts';
import { diagrams } from './diagrams.ts';
import { OutsideImage } from './outside-image.tsx';
import { LINK_SAFETY, overlayPlace } from './overlays.tsx';

/** Reads formulas as notes do. */
function noteMath(this: Processor): void {
  const data = this.data() as { micromarkExtensions?: Extension[]; fromMarkdownExtensions?: never[] };
  // What other plugins have registered is kept, and the dollar formulas are added behind it. The
  // lists are put together only when the function is called.
  readSoundly(this, () => ({
    extensions: [...(data.micromarkExtensions ?? []), dollarMath()],
    mdastExtensions: [...(data.fromMarkdownExtensions ?? []), mathFromMarkdown()],
  }));
}

/**
 * Kept outside the component, like the two constants below, so that each drawing passes the same
 * objects.
 */
const PLUGINS: PluginConfig = {
  cjk,
  code: codeColours,
  mermaid: diagrams,
  math: { name: 'katex', type: 'math', remarkPlugin: noteMath, rehypePlugin: typesetFormulas },
};

// The others sources of a picture would load without a click.
const COMPONENTS: StreamdownProps['components'] = { img: OutsideImage, source: () => null };

/** Zooming has no texts in other languages. */
const CONTROLS: StreamdownProps['controls'] = { mermaid: { panZoom: false } };

/**
 * Stands in for a diagram that can't be drawn, which may also be one that is only half written, by
 * showing its source.
 */
function DiagramSource({ chart }: MermaidErrorComponentProps) {
  return <pre className="overflow-x-auto p-3 font-mono text-sm">{chart}</pre>;
}

/** What took longer to draw is drawn again only when it has grown by half, else a long part would hold up each piece. */
const SLOW_MS = 50;

/** One that can't be drawn leaves the others as they are. */
const SoundBlock = memo(function SoundBlock(props: BlockProps) {
  const { isAnimating } = useContext(StreamdownContext);
  const drawn = useRef({ content: '', nextLength: 0 });
  const start = performance.now();
  // If 1000 characters took 60 ms, the next drawing comes at 1500, and up to 1499 the old one
  // stays. Once `isAnimating` is false nothing waits, so the end of the text can't be left out.
  const waits = isAnimating && props.content.length < drawn.current.nextLength;
  const content = waits ? drawn.current.content : props.content;
  // Runs when the new content is in the page, so the time since `start` covers the drawing of the
  // block.
  useLayoutEffect(() => {
    // A drawing without new text would seem quick and wipe out the length to wait for.
    if (content === drawn.current.content) return;
    const isSlow = performance.now() - start > SLOW_MS;
    drawn.current = { content, nextLength: isSlow ? content.length * 1.5 : 0 };
  });
  return (
    <TextBoundary letters={() => props.content} version={isAnimating}>
      <Block {...props} content={content} />
    </TextBoundary>
  );
});

/**
 * A change of `children` or `isAnimating` draws the answer again. Other props that change alone
 * are taken up only with the next drawing.
 */
interface MessageResponseProps extends Omit<StreamdownProps, 'children'> {
  children: string;
}

/** Markdown that a model has written, or is writing (`isAnimating`). */
export const MessageResponse = memo(
  function MessageResponse({ children, className, isAnimating = false, ...options }: MessageResponseProps) {
    const texts = useMarkdownControlTexts();
    // The memo comparison looks at props only, so a change of theme that this hook reports still
    // reaches the diagrams.
    const { isDark } = useTheme();
    return (
      <TextBoundary letters={() => children} version={isAnimating}>
        <Streamdown
          BlockComponent={SoundBlock}
          parseMarkdownIntoBlocksFn={blocksOf}
          plugins={PLUGINS}
          components={COMPONENTS}
          controls={CONTROLS}
          mermaid={{ config: { theme: isDark ? 'dark' : 'neutral' }, errorComponent: DiagramSource }}
          linkSafety={LINK_SAFETY}
          portal={overlayPlace}
          lineNumbers={false}
          translations={texts}
          isAnimating={isAnimating}
          parseIncompleteMarkdown={isAnimating}
          className={cn(
            'answer select-text break-words space-y-3 overflow-clip [overflow-clip-margin:4px] [&>*:first-child]:mt-0 [&>*:last-child]:mb-0',
            className,
          )}
          {...options}
        >
          {preprocessMath(children)}
        </Streamdown>
      </TextBoundary>
    );
  },
  // Long conversations are drawn again for many reasons, and their answers stay as they are.
  (one, other) => one.children === other.children && one.isAnimating === other.isAnimating,
);
