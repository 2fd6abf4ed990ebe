/*
 * Draws the wiki's folders and pages as nested menus. It holds no state: the shown page and the
 * open folders come from the caller, and clicks go back through the two callbacks. Folders render
 * their children through the same component, so the same props travel down to any depth.
 */
import { ChevronRight, FileText, Folder, FolderOpen } from 'lucide-react';
import { cn } from '#renderer/kit/class-names.ts';
import {
  SidebarMenu,
  SidebarMenuButton,
  SidebarMenuItem,
  SidebarMenuSub,
  SidebarMenuSubItem,
} from '#renderer/kit/sidebar.tsx';
import type { WikiTreeNode } from '#shared/wiki/records.ts';

interface TreeProps {
  page: string | undefined;
  /**
   * Full paths, not names, so two folders of the same name in different places open separately.
   */
  expanded: ReadonlySet<string>;
  onToggle: (folder: string) => void;
  onOpen: (page: string) => void;
}

export function WikiTree({ nodes, ...props }: TreeProps & { nodes: readonly WikiTreeNode[] }) {
  return (
    <SidebarMenu>
      {nodes.map((node) => (
        <SidebarMenuItem key={node.path}>
          <TreeNode node={node} {...props} />
        </SidebarMenuItem>
      ))}
    </SidebarMenu>
  );
}

function TreeNode({ node, ...props }: TreeProps & { node: WikiTreeNode }) {
  const { page, expanded, onToggle, onOpen } = props;
  // A folder without children counts as empty rather than failing in the map below.
  const { path, name, type, children = [] } = node;
  // Whatever is not a file is drawn as a folder.
  if (type === 'file') {
    const isShown = path === page;
    return (
      <SidebarMenuButton
        isActive={isShown}
        aria-current={isShown ? 'page' : undefined}
        className={cn('h-7', isShown && 'font-medium')}
        onClick={() => onOpen(path)}
      >
        <FileText aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
        <span className="truncate">{name}</span>
      </SidebarMenuButton>
    );
  }
  // Children of a closed folder are not rendered, but their paths stay in the set: a subfolder
  // left open is open again when its parent reopens.
  const isOpen = expanded.has(path);
  const Icon = isOpen ? FolderOpen : Folder;
  return (
    <>
      <SidebarMenuButton className="h-7" aria-expanded={isOpen} onClick={() => onToggle(path)}>
        <Icon aria-hidden className="text-muted-foreground" strokeWidth={1.75} />
        <span className="flex-1 truncate">{name}</span>
        <ChevronRight
          aria-hidden
          className={cn('text-muted-foreground transition-transform', isOpen && 'rotate-90')}
        />
      </SidebarMenuButton>
      {isOpen && (
        <SidebarMenuSub className="mr-0 pr-0">
          {children.map((child) => (
            <SidebarMenuSubItem key={child.path}>
              <TreeNode {...props} node={child} />
            </SidebarMenuSubItem>
          ))}
        </SidebarMenuSub>
      )}
    </>
  );
}
