import type { ComponentType, ReactNode } from 'react';
import type { RichTextElement } from '#shared/rich-text/value.ts';

/** What ties a drawn node to its place in an editor; absent where a note is only shown. */
export type NodeAttributes = Record<string, unknown>;

export interface ElementViewProps {
  element: RichTextElement;
  attributes?: NodeAttributes;
  children: ReactNode;
}

export type ElementView = ComponentType<ElementViewProps>;

/** A note may come from anywhere, and name a kind "constructor": a plain look-up would find what every object has. */
export function findView(
  views: Readonly<Record<string, ElementView>>,
  type: string,
): ElementView | undefined {
  return Object.hasOwn(views, type) ? views[type] : undefined;
}
