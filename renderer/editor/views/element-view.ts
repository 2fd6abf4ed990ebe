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
