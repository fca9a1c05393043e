import { DndContext, type DragEndEvent, PointerSensor, useSensor, useSensors } from '@dnd-kit/core'
import { FileText, Plus } from 'lucide-react'
import { type ReactNode, useCallback, useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { SidebarGroup } from '#core/frame/Sidebar.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { useFinder } from '#core/ui/finders.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { readList, readObject } from '#lib/read.ts'
import { matchesSearch } from '#lib/text.ts'
import { dropPlace } from './dropPlace.ts'
import { PageRows } from './PageRows.tsx'
import { type Page, pathTo, type Space, spaceOf } from './pageTree.ts'
import { treeLines } from './treeLines.ts'
import { useJotwell } from './useJotwell.ts'

const none: Page[] = []
const readIds = (stored: unknown) => readList(stored).filter((id) => typeof id === 'string')
/** The palette stays quick with these many. */
const mostCommands = 500

/** The pages of the workspace beside the open one: favourites, shared ones, and one's own. */
export function PageTree() {
  const { workspaceId, tree, canEdit, addPage, open } = useJotwell()
  const { detail: openId } = useFrame()
  const { pages, query, movePage } = tree
  const [unfolded, setUnfolded] = useStoredValue('jotwell-unfolded-pages', readIds)
  const [folded, setFolded] = useStoredValue('jotwell-folded-groups', readObject)
  // A click that trembles is no drag.
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: 5 } }))
  const [dragged, setDragged] = useState<string>()

  const children = useMemo(
    () =>
      Map.groupBy(
        pages.filter(({ archived_at }) => !archived_at),
        ({ parent_id }) => parent_id,
      ),
    [pages],
  )
  const favorites = useMemo(
    () =>
      pages
        .filter(({ is_favorite, archived_at }) => is_favorite && !archived_at)
        .sort((a, b) => (a.favorite_position ?? 0) - (b.favorite_position ?? 0)),
    [pages],
  )
  // The pages above the open one are unfolded to show it, once: they can be folded again.
  const [shownId, setShownId] = useState<string>()
  if (shownId !== openId && pages.some(({ id }) => id === openId)) {
    setShownId(openId)
    setUnfolded([...new Set([...unfolded, ...pathTo(pages, openId).map(({ id }) => id)])])
  }

  useCommands(
    useMemo(
      () =>
        pages.slice(0, mostCommands).map(
          ({ id, title }): Command => ({
            id: `page.open.${id}`,
            label: title || 'Untitled',
            group: 'Pages',
            run: () => open(id),
          }),
        ),
      [pages, open],
    ),
  )

  useFinder({
    group: 'Found in pages',
    find: async (p_words, signal) => {
      const search = supabase.rpc('search_pages', { p_workspace_id: workspaceId ?? '', p_words })
      // Those that the commands above know by name stand there already.
      const named = new Set(
        pages
          .slice(0, mostCommands)
          .filter(({ title }) => p_words.every((word) => matchesSearch(word, [title])))
          .map(({ id }) => id),
      )
      return (dataOf(await search.abortSignal(signal)) ?? [])
        .filter(({ id }) => !named.has(id))
        .map(({ id, title, excerpt }) => ({
          id,
          label: title || 'Untitled',
          detail: excerpt ?? undefined,
          icon: FileText,
          run: () => open(id),
        }))
    },
  })

  const drop = ({ active, over, ...event }: DragEndEvent) => {
    setDragged(undefined)
    const place = over && dropPlace({ active, over, ...event })
    if (!place || place.pageId === active.id) return
    void movePage(String(active.id), place.pageId, place.isInside ? place.pageId : undefined)
    if (place.isInside) setUnfolded([...new Set([...unfolded, place.pageId])])
  }

  const unfold = useCallback(
    (id: string) =>
      setUnfolded(
        unfolded.includes(id) ? unfolded.filter((each) => each !== id) : [...unfolded, id],
      ),
    [unfolded, setUnfolded],
  )
  const lines = useMemo(() => {
    const top = Map.groupBy(children.get(null) ?? none, spaceOf)
    const areUnfolded = new Set(unfolded)
    const linesIn = (space: Space) => treeLines(top.get(space) ?? none, children, areUnfolded)
    return { workspace: linesIn('workspace'), private: linesIn('private') }
  }, [children, unfolded])

  const group = (label: string, space: Space | undefined, content: ReactNode) => (
    <div className="group/pages relative">
      <SidebarGroup
        label={label}
        isOpen={folded[label] !== true}
        onToggle={() => setFolded({ ...folded, [label]: folded[label] !== true })}
      >
        {content}
      </SidebarGroup>
      {space && canEdit && (
        <IconButton
          icon={Plus}
          size="icon-sm"
          label={space === 'private' ? 'New private page' : 'New page in the workspace'}
          onClick={() => addPage(null, space)}
          className="absolute top-0 right-0 size-6 text-muted-foreground not-group-hover/pages:out-of-sight"
        />
      )}
    </div>
  )
  const pagesOf = (space: Space) =>
    lines[space].length > 0 ? (
      <PageRows lines={lines[space]} onUnfold={unfold} draggedId={dragged} />
    ) : (
      <p className="px-2 py-1 text-muted-foreground text-xs">
        {space === 'private' ? 'Pages that only you can see.' : 'No pages yet.'}
      </p>
    )

  if (!query.data) {
    return query.error ? (
      <button
        type="button"
        onClick={() => query.refetch()}
        className="mt-2 w-full rounded-md px-2 py-1.5 text-left text-muted-foreground text-xs hover:bg-accent"
      >
        The pages could not be loaded. Try again
      </button>
    ) : (
      <div className="mt-5 flex flex-col gap-4 px-2">
        {[70, 50, 60].map((width) => (
          <Skeleton key={width} style={{ width: `${width}%` }} />
        ))}
      </div>
    )
  }
  return (
    <DndContext
      sensors={sensors}
      onDragStart={({ active }) => setDragged(String(active.id))}
      onDragCancel={() => setDragged(undefined)}
      onDragEnd={drop}
    >
      {/* As wide as the sidebar: long names are cut, and don't make it scroll sideways. */}
      <div className="contain-inline-size mt-3 flex flex-col gap-2">
        {favorites.length > 0 &&
          group('Favorites', undefined, <PageRows lines={treeLines(favorites)} areShortcuts />)}
        {group('Workspace', 'workspace', pagesOf('workspace'))}
        {canEdit && group('Private', 'private', pagesOf('private'))}
      </div>
    </DndContext>
  )
}
