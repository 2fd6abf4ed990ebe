import { CodeBlockElementStatic, CodeLineElementStatic } from '../code/code-block-view.tsx';
import { EquationElementStatic, InlineEquationElementStatic } from '../equations/equation-views.tsx';
import { RecordingTimestampElement } from '../timestamps/recording-timestamp-element.tsx';
import {
  BlockquoteElementStatic,
  H1ElementStatic,
  H2ElementStatic,
  H3ElementStatic,
  H4ElementStatic,
  H5ElementStatic,
  H6ElementStatic,
  HrElementStatic,
  ParagraphElementStatic,
} from './basic-blocks.tsx';
import {
  CalloutElementStatic,
  ColumnElementStatic,
  ColumnGroupElementStatic,
  ToggleElementStatic,
} from './containers.tsx';
import type { ElementView } from './element-view.ts';
import { DateElementStatic, LinkElementStatic, MentionElementStatic } from './inline-elements.tsx';
import {
  AudioElementStatic,
  FileElementStatic,
  ImageElementStatic,
  MediaEmbedElement,
  VideoElementStatic,
} from './media-blocks.tsx';
import { TocElementStatic } from './table-of-contents.tsx';
import {
  TableCellElementStatic,
  TableCellHeaderElementStatic,
  TableElementStatic,
  TableRowElementStatic,
} from './table-view.tsx';

/** How each kind of element looks in a note that is only read. An editor draws most of them the same way. */
export const STATIC_ELEMENT_VIEWS: Readonly<Record<string, ElementView>> = {
  p: ParagraphElementStatic,
  h1: H1ElementStatic,
  h2: H2ElementStatic,
  h3: H3ElementStatic,
  h4: H4ElementStatic,
  h5: H5ElementStatic,
  h6: H6ElementStatic,
  blockquote: BlockquoteElementStatic,
  hr: HrElementStatic,
  code_block: CodeBlockElementStatic,
  code_line: CodeLineElementStatic,
  table: TableElementStatic,
  tr: TableRowElementStatic,
  td: TableCellElementStatic,
  th: TableCellHeaderElementStatic,
  toggle: ToggleElementStatic,
  toc: TocElementStatic,
  callout: CalloutElementStatic,
  column_group: ColumnGroupElementStatic,
  column: ColumnElementStatic,
  img: ImageElementStatic,
  video: VideoElementStatic,
  audio: AudioElementStatic,
  file: FileElementStatic,
  media_embed: MediaEmbedElement,
  equation: EquationElementStatic,
  inline_equation: InlineEquationElementStatic,
  date: DateElementStatic,
  a: LinkElementStatic,
  mention: MentionElementStatic,
  recording_timestamp: RecordingTimestampElement,
};
