/*
 * Holds the commands of the slash menu as data, in groups that are shown in the order they have
 * here. Each command carries what its row displays and an action that receives the editor and the
 * command's value once the row is chosen. The basic blocks share one action and differ by that
 * value, while image, timestamp and link bring actions of their own.
 */
import { triggerFloatingLink } from '@platejs/link/react';
import {
  Code,
  Heading1,
  Heading2,
  Heading3,
  Heading4,
  Image,
  Link,
  List,
  ListOrdered,
  type LucideIcon,
  Minus,
  Pilcrow,
  Quote,
  Square,
  Table,
  Timer,
} from 'lucide-react';
import type { PlateEditor } from 'platejs/react';
import { createPlaceholder } from '../media/media-plugin.ts';
import { getCurrentMs } from '../recording-timeline.ts';
import { stampNowShortcutLabel, stampTimestampNow } from '../timestamps/stamp-now.ts';
import { gfmInsertBlock, insertBlockAtCaret } from './insert-block.ts';

export interface SlashItem {
  icon: LucideIcon;
  /**
   * Handed to the action, and the label when no other is given. It is also the row's React key, so
   * no two items of a group may share it.
   */
  value: string;
  label?: string;
  /** A text of the "transcript" texts, in place of a fixed label. */
  labelKey?: 'timestampSlashLabel';
  keywords?: readonly string[];
  shortcut?: string;
  /** Left out, the editor has the focus when the action runs. */
  focusEditor?: boolean;
  /** Left out, the command always works. */
  isPossible?(): boolean;
  action(editor: PlateEditor, value: string): void;
}

export interface SlashGroup {
  group: string;
  items: readonly SlashItem[];
}

/**
 * Makes the commands that differ only in their value: the entry for 'h2' ends up calling
 * gfmInsertBlock(editor, 'h2'). It sets neither focusEditor nor isPossible, so the defaults of
 * both hold.
 */
const block = (icon: LucideIcon, value: string, label: string, keywords?: string[]): SlashItem => ({
  icon,
  value,
  label,
  keywords,
  action: gfmInsertBlock,
});

export const groups: readonly SlashGroup[] = [
  {
    group: 'Media',
    items: [
      {
        icon: Image,
        value: 'img',
        label: 'Image',
        keywords: ['image', 'picture', 'photo', '이미지', '사진'],
        action: (editor) => insertBlockAtCaret(editor, createPlaceholder('img')),
      },
    ],
  },
  {
    group: 'Inline',
    items: [
      {
        icon: Timer,
        value: 'recording_timestamp',
        labelKey: 'timestampSlashLabel',
        keywords: ['timestamp', 'time', 'now', '지금', '타임스탬프', '시간', '시점'],
        shortcut: stampNowShortcutLabel(),
        // Compared with undefined, as 0 is a valid moment. This is asked when the row is drawn;
        // should the moment be gone by the time the row is chosen, stampTimestampNow shows a
        // toast.
        isPossible: () => getCurrentMs() !== undefined,
        action: stampTimestampNow,
      },
      {
        icon: Link,
        value: 'a',
        label: 'Link',
        keywords: ['url', 'href'],
        // The address field takes the focus.
        focusEditor: false,
        action: (editor) => triggerFloatingLink(editor, { focused: true }),
      },
    ],
  },
  {
    group: 'Basic blocks',
    items: [
      block(Pilcrow, 'p', 'Text', ['paragraph']),
      block(Heading1, 'h1', 'Heading 1', ['title', 'h1']),
      block(Heading2, 'h2', 'Heading 2', ['subtitle', 'h2']),
      block(Heading3, 'h3', 'Heading 3', ['subtitle', 'h3']),
      block(Heading4, 'h4', 'Heading 4', ['subtitle', 'h4']),
      block(List, 'disc', 'Bulleted list', ['unordered', 'ul', '-']),
      block(ListOrdered, 'decimal', 'Numbered list', ['ordered', 'ol', '1']),
      block(Square, 'todo', 'To-do list', ['checklist', 'task', 'checkbox', '[]']),
      block(Code, 'code_block', 'Code Block', ['```']),
      block(Table, 'table', 'Table'),
      block(Quote, 'blockquote', 'Blockquote', ['citation', 'blockquote', 'quote', '>']),
      block(Minus, 'hr', 'Horizontal Rule', ['divider', 'separator', '---']),
    ],
  },
];
