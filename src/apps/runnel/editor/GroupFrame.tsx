/*
 * Draws a dashed frame with a name behind which a group's nodes stand, sized from their positions
 * on each render, so it follows them when they move. The frame lets presses through to what lies
 * under it; only the title row takes them, for renaming and removing.
 */
import { cn } from '#core/ui/cn.ts'
import type { RunnelGroup, RunnelNode } from '../model/workflow.ts'

/**
 * The class names are written out in full because Tailwind finds them by scanning the source, and
 * wouldn't see names put together at run time. A colour without an entry falls back to slate.
 */
const looks: Record<string, string | undefined> = {
  slate: 'border-slate-400 bg-slate-500/5 text-slate-600 dark:text-slate-300',
  blue: 'border-blue-400 bg-blue-500/5 text-blue-700 dark:text-blue-300',
  emerald: 'border-emerald-400 bg-emerald-500/5 text-emerald-700 dark:text-emerald-300',
  amber: 'border-amber-400 bg-amber-500/5 text-amber-700 dark:text-amber-300',
  rose: 'border-rose-400 bg-rose-500/5 text-rose-700 dark:text-rose-300',
  violet: 'border-violet-400 bg-violet-500/5 text-violet-700 dark:text-violet-300',
}

interface GroupFrameProps {
  group: RunnelGroup
  nodes: readonly RunnelNode[]
  onRename: (id: string) => void
  onDelete: (id: string) => void
}

/** A named frame around some nodes; without any it isn't drawn. */
export function GroupFrame({ group, nodes, onRename, onDelete }: GroupFrameProps) {
  // Ids in the group that match no node are simply passed over.
  const members = nodes.filter(({ id }) => group.nodeIds.includes(id))
  // Must come before the sums below: Math.min of nothing is Infinity.
  if (members.length === 0) return null
  const xs = members.map(({ position }) => position.x)
  const ys = members.map(({ position }) => position.y)
  // Nodes at x 100 and 300 give left 100, so the frame starts at 76 and is 300 - 100 + 268 = 468
  // wide, ending at 544. With y 50 and 150 it starts at 6 and is 248 high.
  const [left, top] = [Math.min(...xs), Math.min(...ys)]
  return (
    <div
      className={cn(
        'pointer-events-none absolute rounded-xl border-2 border-dashed',
        looks[group.color] ?? looks.slate,
      )}
      style={{
        left: left - 24,
        top: top - 44,
        width: Math.max(...xs) - left + 268,
        height: Math.max(...ys) - top + 148,
      }}
    >
      <div className="pointer-events-auto flex h-5 items-center justify-between px-2 font-medium text-xs">
        <button type="button" title="Rename" onClick={() => onRename(group.id)}>
          {group.name}
        </button>
        <button
          type="button"
          aria-label={`Remove ${group.name}`}
          onClick={() => onDelete(group.id)}
        >
          ✕
        </button>
      </div>
    </div>
  )
}
