import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { RecordList } from '#core/data/records.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { matchesSearch } from '#lib/text.ts'
import { PageIcon } from './PageIcon.tsx'
import type { Page } from './pageTree.ts'

interface ShelvedPagesProps {
  query: RecordList<Page>['query']
  icon: LucideIcon
  emptyTitle: string
  emptyText: string
  /** When a page came here. */
  timeOf: (page: Page) => string | null
  actions: (page: Page) => ReactNode
}

/** Pages that were put away, the latest first. Those below another one here come back with it. */
export function ShelvedPages({
  query,
  icon,
  emptyTitle,
  emptyText,
  timeOf,
  actions,
}: ShelvedPagesProps) {
  const [search, setSearch] = useState('')
  return (
    <QueryView
      query={query}
      failure="The pages could not be loaded."
      empty={<EmptyState icon={icon} title={emptyTitle} description={emptyText} />}
    >
      {(pages) => {
        const here = new Map(pages.map((page) => [page.id, page]))
        const shown = pages
          .filter((page) => {
            const parent = here.get(page.parent_id ?? '')
            return search.trim()
              ? matchesSearch(search, [page.title])
              : !parent || timeOf(parent) !== timeOf(page)
          })
          .sort((a, b) => (timeOf(b) ?? '').localeCompare(timeOf(a) ?? ''))
        return (
          <div className="mx-auto flex w-full max-w-2xl flex-col gap-3">
            <SearchField value={search} onValueChange={setSearch} label="Search pages" />
            <ul className="divide-y rounded-lg border bg-card">
              {shown.map((page) => (
                <li key={page.id} className="flex h-11 items-center gap-2.5 pr-2 pl-3">
                  <PageIcon icon={page.icon} />
                  <span dir="auto" className="min-w-0 flex-1 truncate text-left">
                    {page.title}
                  </span>
                  <span className="text-muted-foreground text-xs">
                    {timeAgo(timeOf(page) ?? '', new Date())}
                  </span>
                  {actions(page)}
                </li>
              ))}
              {shown.length === 0 && (
                <li className="p-3 text-muted-foreground">No page has this name.</li>
              )}
            </ul>
          </div>
        )
      }}
    </QueryView>
  )
}
