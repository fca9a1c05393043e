import { DndContext } from '@dnd-kit/core'
import { horizontalListSortingStrategy, SortableContext, useSortable } from '@dnd-kit/sortable'
import { Star } from 'lucide-react'
import type { BlockSetting } from '#core/blockLibrary/blockConfig.ts'
import { cn } from '#core/ui/cn.ts'
import { horizontalAxisModifier } from '#core/ui/dragAxis.ts'
import { useReorder } from '#core/ui/useReorder.ts'
import { iconOf } from '../icons.ts'

interface FavoritesStripProps {
  pinnedBlocks: readonly BlockSetting[]
  onUnpin: (id: string) => void
  onReorder: (ids: string[]) => void
}

const idOf = ({ id }: BlockSetting) => id

/** The blocks that come first in the editors' menu. */
export function FavoritesStrip({ pinnedBlocks, onUnpin, onReorder }: FavoritesStripProps) {
  const reorder = useReorder(pinnedBlocks, idOf, (blocks) => onReorder(blocks.map(idOf)))
  if (pinnedBlocks.length === 0) {
    return (
      <p className="rounded-lg border border-dashed px-4 py-2.5 text-muted-foreground text-xs">
        <span className="font-medium text-foreground">No favorite blocks yet</span>
        <span className="ml-2">Click the star icon on any block to pin it here</span>
      </p>
    )
  }
  return (
    <section className="flex flex-wrap items-center gap-1.5">
      <h3 className="mr-1 font-medium text-xs">Favorites ({pinnedBlocks.length})</h3>
      <DndContext {...reorder} modifiers={[horizontalAxisModifier]}>
        <SortableContext items={pinnedBlocks.map(idOf)} strategy={horizontalListSortingStrategy}>
          {pinnedBlocks.map((block) => (
            <Chip key={block.id} block={block} onUnpin={() => onUnpin(block.id)} />
          ))}
        </SortableContext>
      </DndContext>
    </section>
  )
}

function Chip({ block, onUnpin }: { block: BlockSetting; onUnpin: () => void }) {
  const { setNodeRef, attributes, listeners, transform, transition } = useSortable({ id: block.id })
  const Icon = iconOf(block.icon, 'block')
  return (
    <span
      ref={setNodeRef}
      style={{ transform: transform ? `translateX(${transform.x}px)` : undefined, transition }}
      className={cn(
        'flex h-7 items-center rounded-md border bg-card pr-0.5',
        !block.enabled && 'opacity-50',
      )}
    >
      <span
        {...attributes}
        {...listeners}
        className="flex h-full cursor-grab touch-none items-center gap-1.5 rounded-md px-2"
      >
        <Icon aria-hidden className="size-3.5 text-muted-foreground" />
        {block.label}
      </span>
      <button
        type="button"
        aria-label={`Unpin ${block.label}`}
        onClick={onUnpin}
        className="grid size-5 place-items-center rounded-sm hover:bg-accent"
      >
        <Star aria-hidden className="size-3.5 fill-warning text-warning" />
      </button>
    </span>
  )
}
