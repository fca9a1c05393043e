/*
 * Shows one of two views, chosen by the settled search text: a grid of matches, or the trending
 * shelf followed by one shelf for each featured collection. The queries for matches, trending rows
 * and collections sit together at the top, and each CollectionShelf then loads its own templates
 * in two steps, first the ids and then the rows. A click on any card goes through the same
 * function, which opens the marketplace page of that template in the frame.
 */
import { useQuery } from '@tanstack/react-query'
import { Compass, SearchX, Star, TrendingUp } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useFixed } from '#core/ui/numberLocale.ts'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { counted } from '#lib/text.ts'
import { cardGrid } from '../library/TemplateList.tsx'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import {
  allCollections,
  collectionItems,
  type MarketTemplate,
  marketplace,
  type TemplateCollection,
} from '../records/market.ts'
import { Cover } from './Cover.tsx'
import { MarketCard } from './MarketCard.tsx'

/**
 * Shared by the trending shelf and the collection shelves: one row that scrolls sideways instead
 * of wrapping.
 */
const shelf = 'flex gap-3 overflow-x-auto pb-2'

/** Finds a template by its words; before that, what others install at the moment, and the shelves of the curators. */
export default function Discover(_: LibraryTabProps) {
  // All hooks here have to run before the early return for a search, since React needs the same
  // hooks in the same order on each render.
  const { workspaceId } = usePatternly()
  const { open } = useFrame()
  const [search, setSearch] = useState('')
  // Trimming comes first, so typing nothing but spaces still counts as no search and leaves the
  // shelves in place.
  const settled = useSettled(search.trim())
  // The shared options are spread first so that this enabled has the last word: without a
  // workspace or a settled search nothing is asked. At most 30 matches are requested.
  const found = useQuery({
    ...marketplace(workspaceId, { search: settled, limit: 30 }),
    enabled: Boolean(workspaceId && settled),
  })
  const trending = useQuery(marketplace(workspaceId, { order: 'trending', limit: 12 }))
  // The empty default means that collections which are still loading, or failed to load, just show
  // no shelf, while a failure of the trending query gets a message of its own.
  const { data: collections = [] } = useQuery(allCollections)
  const show = (id: string) => open(`templates/marketplace/${id}`)
  const tools = (
    <Toolbar>
      <SearchField label="Search the marketplace" value={search} onValueChange={setSearch} />
    </Toolbar>
  )
  // The toolbar is part of both views, so the search field stays available while the content below
  // it changes.
  if (settled) {
    return (
      <>
        {tools}
        <QueryView
          query={found}
          failure="The marketplace could not be loaded."
          empty={<EmptyState icon={SearchX} title="No templates found" />}
        >
          {(rows) => (
            <ul className={cardGrid}>
              {rows.map((row) => (
                <li key={row.template_id}>
                  <MarketCard row={row} onOpen={() => show(row.template_id)} />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </>
    )
  }
  return (
    <>
      {tools}
      <Section title="Trending" description="What people looked at and installed this month.">
        <QueryView
          query={trending}
          failure="The marketplace could not be loaded."
          empty={<EmptyState icon={Compass} title="Nothing is published yet" />}
        >
          {(rows) => (
            <ul className={shelf}>
              {rows.map((row) => (
                <li key={row.template_id}>
                  <TrendingTemplateCard row={row} onOpen={() => show(row.template_id)} />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </Section>
      {collections
        .filter(({ is_featured }) => is_featured)
        .map((collection) => (
          <CollectionShelf key={collection.id} collection={collection} onOpen={show} />
        ))}
    </>
  )
}

/**
 * The score and the rating are compared with 0 before they are shown, because React would print a
 * bare 0 on the left of && as text. A template with score 0 therefore has no badge, and one
 * without ratings shows installs and views alone.
 */
function TrendingTemplateCard({ row, onOpen }: { row: MarketTemplate; onOpen: () => void }) {
  const write = useFixed()
  return (
    <button
      type="button"
      onClick={onOpen}
      className="flex h-full w-55 flex-col gap-1.5 rounded-lg border bg-card p-2.5 text-left transition-colors hover:border-input"
    >
      <Cover address={row.cover_image_url} />
      {row.trending_score > 0 && (
        <Badge className="self-start">
          <TrendingUp aria-hidden className="size-3" /> {row.trending_score}
        </Badge>
      )}
      <span dir="auto" className="truncate font-medium">
        {row.title}
      </span>
      <span className="line-clamp-2 text-muted-foreground text-xs">
        {row.summary || 'No summary available'}
      </span>
      <span className="mt-auto flex items-center gap-1 text-muted-foreground text-xs">
        {row.rating_count > 0 && (
          <>
            <Star aria-hidden className="size-3" /> {write(row.avg_rating)} ·
          </>
        )}
        {counted(row.install_count, 'install')} · {counted(row.view_count, 'view')}
      </span>
    </button>
  )
}

interface CollectionShelfProps {
  collection: TemplateCollection
  onOpen: (templateId: string) => void
}

function CollectionShelf({ collection, onOpen }: CollectionShelfProps) {
  const { workspaceId } = usePatternly()
  // The ids come from the collection, and the rows below depend on them, so a shelf needs two
  // answers before it can appear.
  const { data: ids = [] } = useQuery(collectionItems(collection.id))
  // While the ids are loading, or if the collection is empty, this query stays off and rows
  // remains an empty list.
  const { data: rows = [] } = useQuery({
    ...marketplace(workspaceId, { ids, limit: 200 }),
    enabled: ids.length > 0,
  })
  // Walks the ids rather than the rows, so the shelf keeps the order of the collection whatever
  // order the rows arrive in. An id without a row becomes an empty list, which flatMap drops: ids
  // a, b, c with rows c, a give a, c.
  const found = ids.flatMap((id) => rows.find(({ template_id }) => template_id === id) ?? [])
  // Also holds while either query is loading or after it failed, so a heading never stands above
  // an empty shelf.
  if (found.length === 0) return null
  return (
    <Section title={collection.title} description={collection.description ?? undefined}>
      <ul className={shelf}>
        {found.map((row) => (
          <li key={row.template_id}>
            <button
              type="button"
              onClick={() => onOpen(row.template_id)}
              className="flex h-full w-50 flex-col gap-1.5 rounded-lg border bg-card p-2.5 text-left transition-colors hover:border-input"
            >
              <Cover address={row.cover_image_url} />
              <span dir="auto" className="truncate font-medium">
                {row.title}
              </span>
              <span className="line-clamp-2 text-muted-foreground text-xs">{row.summary}</span>
            </button>
          </li>
        ))}
      </ul>
    </Section>
  )
}
