/*
 * Shows the icons of an outside collection page by page and copies the chosen one into the
 * workspace's storage. Three queries to the same function follow from each other: the collections,
 * the names in one of them, and the drawings of the names on the current page. Searching and
 * paging happen here, over the full list of names, so the service is asked for at most 48 drawings
 * at a time. The caller gets a reference to the stored copy and not the outside name.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useSettled } from '#core/ui/useSettled.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { moveInGrid } from './gridKeys.ts'
import { findIcons } from './iconSearch.ts'
import { storeIcon } from './storeIcon.ts'

/**
 * Answers are kept without going stale, and a failed call is reported at once instead of being
 * tried again.
 */
const lasting = { staleTime: Number.POSITIVE_INFINITY, retry: false }

/** Collections of an outside service; none where the settings name no such service. */
export const useFurtherCollections = () =>
  useQuery({
    ...lasting,
    queryKey: ['further-icon-collections'],
    // A failed call leaves the data undefined, which the hook turns into an empty list. Callers
    // can't tell a failure from a service that isn't set up.
    queryFn: async () => {
      const { collections = [] } = await callFunction('glyphen-further-icons', {
        ask: 'collections',
      })
      return collections
    },
  }).data ?? []

const namesOf = (prefix: string) => ({
  ...lasting,
  queryKey: ['further-icon-names', prefix],
  queryFn: async () => {
    const { names = [] } = await callFunction('glyphen-further-icons', { ask: 'names', prefix })
    return names
  },
})

/**
 * The names are part of the key, so each page is cached by itself and going back to one needs no
 * new call. Nothing is asked while there are no names.
 */
const drawingsOf = (prefix: string, names: string[]) => ({
  ...lasting,
  queryKey: ['further-icon-drawings', prefix, names],
  enabled: names.length > 0,
  queryFn: async () => {
    const asked = { ask: 'drawings' as const, prefix, names }
    const { drawings = [] } = await callFunction('glyphen-further-icons', asked)
    return drawings
  },
})

const perPage = 48

interface FurtherIconsProps {
  collection: string
  query: string
  color: string | undefined
  onChoose: (icon: string) => void
}

/**
 * Icons of an outside collection. A chosen one is copied among the workspace's own, so that everyone sees it
 * without that service.
 */
export function FurtherIcons({ collection, query, color, onChoose }: FurtherIconsProps) {
  const { currentWorkspace } = useWorkspace()
  const { user } = useAuth()
  const [page, setPage] = useState(0)
  const [isCopying, run] = useBusy()
  const names = useQuery(namesOf(collection))
  // Every new set of matches asks for other drawings, so the search follows the settled query and
  // not each keystroke.
  const sought = useSettled(query, 250)
  // The search is given names with a colon in front, as in "mdi:home" but with nothing before it.
  // The colon is cut off again below, because the service is asked for bare names.
  const found = findIcons(
    (names.data ?? []).map((name) => `:${name}`),
    sought,
  )
  // Pages count from 0. With 100 matches it is ceil(100 / 48) - 1 = 2, and that last page holds 4;
  // with none the -1 is raised to 0.
  const last = Math.max(0, Math.ceil(found.length / perPage) - 1)
  // The page isn't reset when the query changes, so it may lie past the end of a shorter result.
  // Someone on page 2 whose search leaves 30 matches sees page 0. The buttons step from this
  // value, not from the state.
  const at = Math.min(page, last)
  const shown = found.slice(at * perPage, (at + 1) * perPage).map((name) => name.slice(1))
  const drawings = useQuery(drawingsOf(collection, shown))

  // While this runs a spinner stands in place of the grid, so a second icon can't be clicked
  // meanwhile.
  const copy = (svg: string) =>
    run(async () => {
      if (!currentWorkspace || !user) return
      // A picture has no text around it, whose colour it could take.
      const drawn = svg.replaceAll('currentColor', color ?? '#171717')
      const place = { workspaceId: currentWorkspace.id, purpose: 'icons', owner: user.id }
      // The choice is passed on after the copy is stored. If storing fails, the former icon stays
      // and a toast tells why.
      try {
        onChoose(await storeIcon(new Blob([drawn], { type: 'image/svg+xml' }), place))
      } catch (error) {
        toast.error('This icon could not be copied', { description: (error as Error).message })
      }
    })
  // The drawings depend on the names, so an error of the names comes first, and retrying repeats
  // the query that failed.
  const failed = names.error ?? drawings.error
  if (failed)
    return <LoadFailure error={failed} onRetry={names.error ? names.refetch : drawings.refetch} />
  return (
    <div className="flex h-60 flex-col gap-1">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it. */}
      <div onKeyDown={moveInGrid} className="min-h-0 flex-1 overflow-y-auto">
        {drawings.isPending || isCopying ? (
          <div className="grid h-full place-items-center">
            <Spinner />
          </div>
        ) : (
          <div className="grid grid-cols-[repeat(auto-fill,2.5rem)] justify-between">
            {drawings.data?.map(({ name, svg }) => (
              <button
                key={name}
                type="button"
                data-cell
                aria-label={name}
                title={name}
                onClick={() => copy(svg)}
                className="grid size-10 place-items-center rounded-md bg-white hover:bg-neutral-200"
              >
                <img
                  src={`data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`}
                  alt=""
                  className="size-5"
                />
              </button>
            ))}
          </div>
        )}
      </div>
      <div className="flex items-center justify-between text-muted-foreground text-xs">
        <Button variant="ghost" size="sm" disabled={at === 0} onClick={() => setPage(at - 1)}>
          Back
        </Button>
        {at + 1} of {last + 1}
        <Button variant="ghost" size="sm" disabled={at === last} onClick={() => setPage(at + 1)}>
          More
        </Button>
      </div>
    </div>
  )
}
