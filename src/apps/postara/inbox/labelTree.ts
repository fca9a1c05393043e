/*
 * Builds a tree from flat label names split at slashes. Sorting puts a parent before its children,
 * so one pass is enough, with each node found again by its full name. A label whose parent isn't
 * there becomes a root.
 */
import type { MailLabel } from '../records/labels.ts'

export interface LabelTreeNode {
  label: MailLabel
  displayName: string
  /**
   * The number of name parts minus one, not the distance from the root.
   */
  depth: number
  children: LabelTreeNode[]
}

/** Labels below those whose names theirs begin with: "Work/Clients" below "Work". */
export function buildLabelTree(labels: readonly MailLabel[]): LabelTreeNode[] {
  const nodes = new Map<string, LabelTreeNode>()
  const roots: LabelTreeNode[] = []
  for (const label of labels.toSorted((a, b) => a.name.localeCompare(b.name))) {
    const parts = label.name
      .split('/')
      .map((part) => part.trim())
      .filter(Boolean)
    const depth = Math.max(0, parts.length - 1)
    const node = { label, displayName: parts.at(-1) ?? label.name, depth, children: [] }
    nodes.set(label.name, node)
    const parent = depth > 0 ? nodes.get(parts.slice(0, -1).join('/')) : undefined
    if (parent) parent.children.push(node)
    else roots.push(node)
  }
  return roots
}
