import './code-colours.css';
import type { ElementViewProps } from '../views/element-view.ts';

export function CodeBlockElementStatic({ attributes, children }: ElementViewProps) {
  return (
    <div {...attributes} className="my-1 rounded-md bg-muted/60">
      <pre className="overflow-x-auto p-4 font-mono text-sm leading-normal [tab-size:2] print:break-inside-avoid">
        <code>{children}</code>
      </pre>
    </div>
  );
}

export function CodeLineElementStatic({ attributes, children }: ElementViewProps) {
  return <div {...attributes}>{children}</div>;
}
