/*
 * Lists readers page by page, with a search field and buttons for turning. Ranking and group come
 * from the caller, while the search text and the page live here; all four go into
 * useRankedReaders, whose answer fills the table and gives the total for the buttons. Opening a
 * row leads to the page of that reader.
 */
import { ChevronLeft, ChevronRight, Gauge } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { counted } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import {
  type RankedReader,
  type Ranking,
  rankedPerPage,
  useRankedReaders,
} from './rankedReaders.ts'

interface RankedListProps extends Pick<Ranking, 'by' | 'group'> {
  columns: Column<RankedReader>[]
}

/** Readers in the order of what is looked at, a page at a time. A press shows everything about one. */
export function RankedList({ by, group, columns }: RankedListProps) {
  const [search, setSearch] = useState('')
  // The query follows the settled text, while the field shows what is being typed at once.
  const settled = useSettled(search, 250)
  // The page is stored with the list it was turned in. The empty start value matches no list,
  // since the text built below contains at least its two spaces.
  const [place, setPlace] = useState({ of: '', page: 0 })
  const list = `${by} ${group} ${settled}`
  // A page counts only for its own list. On page 3 of the high risks, a switch to the low ones
  // changes the text, so page is 0 in that same render, and page 3 of the new list is never asked
  // for. An effect that resets the page would come one render late.
  const page = place.of === list ? place.page : 0
  const query = useRankedReaders({ by, group, search: settled, page })
  const { open } = useFrame()
  // Stays 0 until there is data, which keeps the buttons for turning hidden.
  const total = query.data?.total ?? 0
  // Stores the current list along with the page; without it the new page would be ignored on the
  // next render.
  const turn = (to: number) => setPlace({ of: list, page: to })
  // Pages count from 0. If a page held 50 readers and there were 100, page 1 would be the last: (1
  // + 1) * 50 reaches the total and disables the button.
  return (
    <>
      <Toolbar>
        <SearchField label="Search readers" value={search} onValueChange={setSearch} />
        <p className="text-muted-foreground">{query.data && counted(total, 'reader')}</p>
        {total > rankedPerPage && (
          <div className="ml-auto flex items-center gap-1">
            <IconButton
              icon={ChevronLeft}
              label="Page before"
              disabled={page === 0}
              onClick={() => turn(page - 1)}
            />
            <IconButton
              icon={ChevronRight}
              label="Next page"
              disabled={(page + 1) * rankedPerPage >= total}
              onClick={() => turn(page + 1)}
            />
          </div>
        )}
      </Toolbar>
      <DataTable
        label="Readers"
        columns={columns}
        rows={query.data?.readers}
        query={query}
        rowId={({ subscriber_id }) => subscriber_id}
        onOpen={({ subscriber_id }) => open(`reader/${subscriber_id}`)}
        empty={
          <EmptyState
            icon={Gauge}
            title={search ? 'Nobody found' : 'Nobody to judge yet'}
            description={search ? undefined : 'This grows out of what readers do with your emails.'}
          />
        }
      />
    </>
  )
}
