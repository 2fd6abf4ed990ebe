import 'katex/dist/katex.min.css';
import './answer.css';
import { cjk } from '@streamdown/cjk';
import { mathFromMarkdown } from 'mdast-util-math';
import { memo } from 'react';
import rehypeKatex from 'rehype-katex';
import {
  type MermaidErrorComponentProps,
  type PluginConfig,
  Streamdown,
  type StreamdownProps,
} from 'streamdown';
import { useTheme } from '#renderer/foundation/settings/theme-provider.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { preprocessMath } from '#shared/rich-text/markdown-math.ts';
import { dollarMath } from '#shared/rich-text/markdown-syntax.ts';
import { codeColours } from './code-colours.ts';
import { useMarkdownControlTexts } from './control-texts.ts';
import { diagrams } from './diagrams.ts';
import { OutsideImage } from './outside-image.tsx';
import { LINK_SAFETY, overlayPlace } from './overlays.tsx';

/** Reads formulas as notes do. */
function noteMath(this: { data(): object }): void {
  const data: { micromarkExtensions?: unknown[]; fromMarkdownExtensions?: unknown[] } = this.data();
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), dollarMath()];
  data.fromMarkdownExtensions = [...(data.fromMarkdownExtensions ?? []), mathFromMarkdown()];
}

const PLUGINS: PluginConfig = {
  cjk,
  code: codeColours,
  mermaid: diagrams,
  math: { name: 'katex', type: 'math', remarkPlugin: noteMath, rehypePlugin: rehypeKatex },
};

// The others sources of a picture would load without a click.
const COMPONENTS: StreamdownProps['components'] = { img: OutsideImage, source: () => null };

/** Zooming has no texts in other languages. */
const CONTROLS: StreamdownProps['controls'] = { mermaid: { panZoom: false } };

function DiagramSource({ chart }: MermaidErrorComponentProps) {
  return <pre className="overflow-x-auto p-3 font-mono text-sm">{chart}</pre>;
}

interface MessageResponseProps extends Omit<StreamdownProps, 'children'> {
  children: string;
}

/** Markdown that a model has written, or is writing (`isAnimating`). */
export const MessageResponse = memo(
  function MessageResponse({ children, className, isAnimating = false, ...options }: MessageResponseProps) {
    const texts = useMarkdownControlTexts();
    const { isDark } = useTheme();
    return (
      <Streamdown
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
        className={cn('answer select-text space-y-3 [&>*:first-child]:mt-0 [&>*:last-child]:mb-0', className)}
        {...options}
      >
        {preprocessMath(children)}
      </Streamdown>
    );
  },
  // Long conversations are drawn again for many reasons, and their answers stay as they are.
  (one, other) => one.children === other.children && one.isAnimating === other.isAnimating,
);
