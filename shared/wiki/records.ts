/** What the core tells windows of the wiki. */

export interface WikiTreeNode {
  /** The same as `path`. */
  id: string;
  name: string;
  /** From the wiki's folder. */
  path: string;
  type: 'directory' | 'file';
  /** Of folders, which always have some. */
  children?: WikiTreeNode[];
  /** Of pages. */
  updatedAt?: string;
}
