/*
 * Shows a template's family: the ones it was forked from, itself, and the forks made of it. One
 * database call brings both lists, which are checked entry by entry before use. The ancestors are
 * drawn as a flat row of chips in the order received, whereas the descendants, also a flat list,
 * are nested through their parent ids.
 */
import { useQuery } from '@tanstack/react-query'
import { FileText } from 'lucide-react'
import type { ReactNode } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { isObject, readFilled, readList, readObject } from '#lib/read.ts'
import type { PanelProps } from '../ComposerPanel.tsx'

interface LineageNode {
  id: string
  title: string
  /**
   * The link that Forks follows to build the tree. It stays undefined when the stored entry has no
   * parent.
   */
  parentId?: string
  isPublished: boolean
  isStandard: boolean
}

/**
 * Gives a list of one or none, so that flatMap drops an entry that is no object or has no filled
 * id and the rest still show. A missing title becomes an empty string, and the flags count as set
 * only when they are exactly true.
 */
const readNode = (stored: unknown): LineageNode[] => {
  const id = isObject(stored) && readFilled(stored.id)
  if (!id || !isObject(stored)) return []
  return [
    {
      id,
      title: readFilled(stored.title) ?? '',
      parentId: readFilled(stored.parent_template_id),
      isPublished: stored.is_published === true,
      isStandard: stored.is_standard === true,
    },
  ]
}

/**
 * The template id is part of the key, so each template has its own cache entry.
 */
const lineage = (templateId: string) =>
  tableQuery({
    key: ['ptn-lineage', templateId],
    tables: ['patternly_templates'],
    // The answer is read as unknown data and not cast, so both lists pass through the same
    // readNode checks.
    read: async () => {
      const found = readObject(
        await callDatabase('patternly_lineage', { p_template_id: templateId }),
      )
      return {
        ancestors: readList(found.ancestors).flatMap(readNode),
        descendants: readList(found.descendants).flatMap(readNode),
      }
    },
  })

/** Where a template comes from, and what became of it elsewhere. Only titles that the reader may see. */
export function LineagePanel({ template }: PanelProps) {
  // Ancestors and forks get a heading only when there are some; the template's own chip always
  // stands between them, and the hint appears when both lists are empty.
  const query = useQuery(lineage(template.id))
  return (
    <QueryView query={query} failure="Lineage unavailable.">
      {({ ancestors, descendants }) => (
        <>
          {ancestors.length > 0 && (
            <Part title="Forked from">
              {ancestors.map((node) => (
                <LineageNodeChip key={node.id} node={node} />
              ))}
            </Part>
          )}
          <Part title="This template">
            <LineageNodeChip
              node={{
                id: template.id,
                title: template.title,
                isPublished: template.is_published,
                isStandard: template.is_standard,
              }}
              highlight
            />
          </Part>
          {descendants.length > 0 && (
            <Part title={`Forks (${descendants.length})`}>
              <Forks parentId={template.id} nodes={descendants} />
            </Part>
          )}
          {ancestors.length === 0 && descendants.length === 0 && (
            <p className="rounded-lg border border-dashed p-4 text-muted-foreground">
              No forks yet. When other workspaces install this template, they'll appear here.
            </p>
          )}
        </>
      )}
    </QueryView>
  )
}

const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-1.5">
    <h3 className="font-medium text-muted-foreground text-xs">{title}</h3>
    {children}
  </section>
)

/**
 * What one level of the tree needs. The whole flat list goes down unchanged, and parentId alone
 * picks the nodes for this level.
 */
interface ForksProps {
  parentId: string
  nodes: readonly LineageNode[]
  /**
   * Counts from 0 for direct forks and sets the indent at 12 pixels a level, so a fork of a fork
   * stands at 12 and its own fork at 24. Nodes at depth 5 are still drawn, but the recursion ends
   * there, which bounds it whatever the data holds.
   */
  depth?: number
}

/** Five levels at most come from the database, and none of them leads back up. */
const Forks = ({ parentId, nodes, depth = 0 }: ForksProps) =>
  nodes
    .filter((node) => node.parentId === parentId)
    .map((node) => (
      <div key={node.id} className="flex flex-col gap-1.5">
        <div style={{ marginInlineStart: depth * 12 }}>
          <LineageNodeChip node={node} />
        </div>
        {depth < 5 && <Forks parentId={node.id} nodes={nodes} depth={depth + 1} />}
      </div>
    ))

/**
 * One template as a line, used for ancestors, forks and the template itself. The direction is
 * taken from the title's own script, so right-to-left titles read properly.
 */
const LineageNodeChip = ({ node, highlight }: { node: LineageNode; highlight?: boolean }) => (
  <p
    className={cn(
      'flex items-center gap-2 rounded-md border px-2.5 py-1.5',
      highlight && 'border-primary/50 bg-primary-tint',
    )}
  >
    <FileText aria-hidden className="size-4 shrink-0 text-muted-foreground" />
    <span dir="auto" className="min-w-0 flex-1 truncate font-medium">
      {node.title}
    </span>
    {node.isStandard && <Badge tone="outline">Standard</Badge>}
    {node.isPublished && <Badge tone="success">Published</Badge>}
  </p>
)
