/*
 * Draws the sidebar of collections, in groups that fold, and lets each collection be kept in the
 * icon cache through its context menu. Selection belongs to the parent: a click only reports an
 * id, or undefined for all collections, and the highlight follows the selected prop. The cache
 * object also comes from the parent, and both the marks in the rows and the choice of menu entries
 * are read from it at each render.
 */
import { Check } from 'lucide-react'
import { CollectionIcon } from '#core/icons/CollectionIcon.tsx'
import type { IconCollection } from '#core/icons/catalogue.ts'
import type { useIconCache } from '#core/icons/iconCache.ts'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { cn } from '#core/ui/cn.ts'
import { ContextMenu, MenuItem } from '#core/ui/Menu.tsx'
import { writeFigure } from '#core/ui/notation.ts'

/**
 * Headings by group id. A group that has no entry here is shown under its raw id, so a new group
 * still appears.
 */
const groupLabels: Record<string, string> = {
  general: 'General',
  line: 'Line icons',
  material: 'Material',
}
/** For those that have no icon "home". */
const faces: Record<string, string> = {
  lucide: 'house',
  ph: 'house',
  solar: 'home-bold',
  ri: 'home-line',
}

/**
 * Selection and cache are both owned by the caller, so this list holds no state of its own.
 */
interface CollectionListProps {
  collections: readonly IconCollection[]
  /**
   * Empty means all collections. There can be several, since a preset may name more than one, and
   * then each of them is highlighted.
   */
  selected: readonly string[]
  /**
   * Passes one id at a time, or undefined to lift the limit to certain collections.
   */
  onSelect: (id: string | undefined) => void
  /**
   * The caller's own instance rather than a second call of the hook, so the caller can show the
   * progress of downloads started here.
   */
  cache: ReturnType<typeof useIconCache>
}

export function CollectionList({ collections, selected, onSelect, cache }: CollectionListProps) {
  // Map.groupBy keeps the order in which groups first occur, and the order of collections within
  // each. The order of the prop therefore decides the order on screen.
  const groups = Map.groupBy(collections, ({ group }) => group)
  const rowClass = 'flex h-8 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-accent'
  return (
    <nav aria-label="Collections" className="flex flex-col gap-1">
      <button
        type="button"
        aria-current={selected.length === 0}
        onClick={() => onSelect(undefined)}
        className={cn(rowClass, selected.length === 0 && 'bg-accent font-medium')}
      >
        All collections
      </button>
      {Array.from(groups, ([group, list]) => {
        // Counts collections, not icons: with 2 of 5 collections cached, the heading ends in "(5)"
        // and "2 cached".
        const cached = list.filter(({ id }) => cache.isCached(id)).length
        return (
          <Collapsible
            key={group}
            defaultOpen
            title={
              <span className="text-muted-foreground text-xs">
                {groupLabels[group] ?? group} ({list.length})
                {cached > 0 && <span className="ml-1.5">{cached} cached</span>}
              </span>
            }
          >
            <div className="-ml-5.5 flex flex-col">
              {list.map(({ id, name, count }) => {
                // Undefined means that the collection is not cached; the checks below compare with
                // undefined, so a length of 0 still counts as cached. The row shows the
                // catalogue's count until then, and a check mark afterwards, while Refresh states
                // the cached number.
                const own = cache.getCachedIcons(id)?.length
                // The row's picture is one icon of the collection itself: "ph" becomes "ph:house"
                // through faces, and an id without an entry, such as "mdi", becomes "mdi:home".
                return (
                  <ContextMenu
                    key={id}
                    target={
                      <button
                        type="button"
                        aria-current={selected.includes(id)}
                        onClick={() => onSelect(id)}
                        className={cn(rowClass, selected.includes(id) && 'bg-accent font-medium')}
                      >
                        <CollectionIcon name={`${id}:${faces[id] ?? 'home'}`} />
                        <span className="min-w-0 flex-1 truncate">{name}</span>
                        {own === undefined ? (
                          <span className="text-muted-foreground text-xs tabular-nums">
                            {writeFigure(count)}
                          </span>
                        ) : (
                          <Check aria-label="cached" className="size-3.5 text-success" />
                        )}
                      </button>
                    }
                  >
                    {own === undefined ? (
                      <MenuItem onClick={() => void cache.downloadCollection(id)}>
                        Download all ({writeFigure(count)} icons)
                      </MenuItem>
                    ) : (
                      <>
                        <MenuItem onClick={() => void cache.refreshCollection(id)}>
                          Refresh ({writeFigure(own)} icons)
                        </MenuItem>
                        <MenuItem onClick={() => void cache.deleteCollection(id)}>
                          Remove from cache
                        </MenuItem>
                      </>
                    )}
                  </ContextMenu>
                )
              })}
            </div>
          </Collapsible>
        )
      })}
    </nav>
  )
}
