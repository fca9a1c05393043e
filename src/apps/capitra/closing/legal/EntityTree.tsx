/*
 * Draws the companies of a group as a tree that can be folded, built from flat rows in which each
 * names its holder by parentId. topOf picks the roots, and EntityTreeNode then finds the children
 * of each node in the full list and draws itself again for them. Companies may hold each other in
 * a circle: topOf chooses one of them as the root, and the path passed down stops the descent. The
 * two need each other, one to make the circle visible and one to end it.
 */
import { Building, Building2, ChevronRight } from 'lucide-react'
import { type ReactNode, useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { Section } from '#core/ui/Page.tsx'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { entities, type GroupEntity } from './legal.ts'

/** The group's companies, each below whoever holds it. */
export function EntityTree() {
  const { scopeId } = useFundraiseState()
  // Read before the editor is set up, because the register handed to the editor needs the names of
  // all companies as choices.
  const { rows: all } = entities.records.useList(scopeId)
  // Fills in the choices for "Held by", which the shared register leaves open. The memo keeps the
  // same register object until the list changes.
  const register = useMemo(
    () => ({
      ...entities,
      fields: entities.fields.map((field) =>
        field.key === 'parentId'
          ? {
              ...field,
              choices: [
                { value: '', label: 'Nobody: it stands at the top' },
                ...all.map(({ id, name }) => ({ value: id, label: name })),
              ],
            }
          : field,
      ),
    }),
    [all],
  )
  const { rows, add, menuOf, emptyState, dialog } = useEntryEditor(register)
  const top = topOf(rows)
  return (
    <Section
      title="Structure"
      actions={rows.length > 0 && add.available && <CommandButton command={add} />}
    >
      {rows.length === 0 ? (
        emptyState()
      ) : (
        <ul className="rounded-lg border bg-card p-2">
          {top.map((node) => (
            <EntityTreeNode key={node.id} node={node} all={rows} depth={0} menuOf={menuOf} />
          ))}
        </ul>
      )}
      {dialog}
    </Section>
  )
}

/**
 * Whoever nobody holds, and the first of those who hold each other in a circle: it would hang from nothing, and be gone
 * from sight.
 */
function topOf(rows: readonly GroupEntity[]): GroupEntity[] {
  // Finds a holder by id without searching the rows at each step up.
  const byId = new Map(rows.map((row) => [row.id, row]))
  return rows.filter((row) => {
    const seen = new Set([row.id])
    let above = byId.get(row.parentId ?? '')
    // No holder, or one that isn't among the rows: the company stands at the top. This also keeps
    // companies in sight whose holder was removed.
    if (!above) return true
    // Climbs from holder to holder until there is none, or until one comes up a second time.
    // Without seen, a circle would keep this running forever.
    while (above && !seen.has(above.id)) {
      seen.add(above.id)
      above = byId.get(above.parentId ?? '')
    }
    // Say A and B hold each other, and A also holds C. From A the climb returns to A, and A sorts
    // first, so it is the root. From B it returns to B, but A sorts first. From C it stops at A,
    // not at C, so C appears below A. A chain without a circle ends in undefined and is no root
    // either.
    return above !== undefined && above.id === row.id && [...seen].sort()[0] === row.id
  })
}

interface EntityTreeNodeProps {
  node: GroupEntity
  /**
   * The full list, not only the branch below: each node picks its own children from it.
   */
  all: readonly GroupEntity[]
  depth: number
  /** Those above it, so that a circle ends. */
  above?: readonly string[]
  /**
   * With never as its parameter, this type accepts the editor's menuOf whatever row type that
   * expects. The price is the cast where it is called.
   */
  menuOf: (node: never) => ReactNode
}

function EntityTreeNode({ node, all, depth, above = [], menuOf }: EntityTreeNodeProps) {
  // Each node keeps its own state and starts unfolded. Folding a node removes those below it, so
  // they come back unfolded.
  const [isOpen, setIsOpen] = useState(true)
  const path = [...above, node.id]
  // Leaves out whoever is already on the way down. In a circle of A and B, B is drawn below A with
  // the path A, B, and A isn't drawn again below B. Without this the drawing would never end.
  const children = all.filter(({ id, parentId }) => parentId === node.id && !path.includes(id))
  const Icon = depth === 0 ? Building2 : Building
  return (
    <li>
      <div className="flex items-center gap-1">
        <button
          type="button"
          aria-expanded={children.length > 0 ? isOpen : undefined}
          className="group flex min-w-0 flex-1 items-center gap-3 rounded-md px-2 py-1.5 text-left hover:bg-accent/60"
          onClick={() => children.length > 0 && setIsOpen(!isOpen)}
        >
          <ChevronRight
            aria-hidden
            className={cn(
              'size-4 shrink-0 text-muted-foreground transition-transform',
              isOpen && 'rotate-90',
              children.length === 0 && 'invisible',
            )}
          />
          <span
            className={cn(
              'flex shrink-0 items-center justify-center rounded-md',
              depth === 0 ? 'size-9 bg-success-tint text-success' : 'size-7 bg-accent',
            )}
          >
            <Icon aria-hidden className="size-4" />
          </span>
          <span className="min-w-0 flex-1">
            <span className="block truncate font-medium group-hover:text-success">{node.name}</span>
            <span className="block truncate text-muted-foreground text-xs">
              {[node.type, node.jurisdiction].filter(Boolean).join(' · ')}
            </span>
          </span>
          {node.ownership && <Badge>{node.ownership}</Badge>}
        </button>
        {menuOf(node as never)}
      </div>
      {isOpen && children.length > 0 && (
        <ul className="ml-4 border-l pl-3">
          {children.map((child) => (
            <EntityTreeNode
              key={child.id}
              node={child}
              all={all}
              depth={depth + 1}
              above={path}
              menuOf={menuOf}
            />
          ))}
        </ul>
      )}
    </li>
  )
}
