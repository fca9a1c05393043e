/*
 * Lists the counterparties of a workspace with a search, above them the totals. Two queries run
 * side by side: one reads the list page by page and starts over for each settled search text, the
 * other reads the totals and ignores the search. Both name the tables of parties and contracts
 * that they depend on, and both wait until there is a workspace.
 */
import { infiniteQueryOptions, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { Building2, SearchX } from 'lucide-react'
import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { usePactora } from '../parts/usePactora.ts'
import { type CounterpartySummary, CounterpartySummaryCard } from './CounterpartySummaryCard.tsx'

/**
 * Has to match the number of rows that pactora_counterparties gives at once: if it gave fewer, the
 * first page would already pass for the last.
 */
const pageSize = 100

const counterparties = (workspaceId: string | undefined, search: string) =>
  infiniteQueryOptions({
    queryKey: ['pactora-counterparties', workspaceId ?? null, search],
    meta: { tables: ['pactora_parties', 'pactora_contracts'] },
    enabled: Boolean(workspaceId),
    initialPageParam: 0,
    // A short page is the last one. After one full page the next starts at 100, after two at 200.
    // If there are exactly 100 counterparties, one more read follows and comes back empty.
    getNextPageParam: (last: CounterpartySummary[], all) =>
      last.length < pageSize ? undefined : all.length * pageSize,
    // Keeps the former rows on screen while those for a new search are read, instead of an empty
    // view in between.
    placeholderData: (before) => before,
    // pageParam is the number of rows to skip, not the number of a page. The empty workspace id
    // only satisfies the type, as enabled holds the query back without one.
    queryFn: ({ pageParam }) =>
      callDatabase('pactora_counterparties', {
        p_workspace_id: workspaceId ?? '',
        p_search: search,
        p_from: pageParam,
      }),
  })

/**
 * The search isn't part of the key, so typing neither reads the totals again nor changes them.
 */
const partyFigures = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['pactora-party-figures', workspaceId ?? null],
    tables: ['pactora_parties', 'pactora_contracts'],
    enabled: Boolean(workspaceId),
    read: async () =>
      readObject(
        await callDatabase('pactora_party_figures', { p_workspace_id: workspaceId ?? '' }),
      ),
  })

/**
 * Pairs the names in the database's answer with their labels, in the order shown. LoadingFigures
 * is told to draw five, so a figure added here needs that number changed too.
 */
const figures = [
  ['totalParties', 'People'],
  ['totalCompanies', 'Companies'],
  ['totalContracts', 'Contracts'],
  ['totalSigned', 'Signed'],
  ['totalPending', 'Not signed yet'],
] as const

/** Everybody with whom the company has contracts, each with all of them. */
export default function Counterparties() {
  const { workspaceId } = usePactora()
  const { figure } = useNotation()
  const [search, setSearch] = useState('')
  // A new settled text makes a new key and so begins again with the first page.
  const query = useInfiniteQuery(counterparties(workspaceId, useSettled(search)))
  const totals = useQuery(partyFigures(workspaceId)).data
  // Joins the pages into one list. It stays undefined until the first page is there, which keeps
  // "not read yet" apart from "nothing found".
  const rows = useMemo(() => query.data?.pages.flat(), [query.data])
  // QueryView gets the joined rows in place of the pages. A figure missing from the answer is
  // shown as 0. The list key joins name and company in lower case, because a summary is told apart
  // by both: the same name at two companies makes two entries.
  return (
    <>
      {totals ? (
        <FigureRow>
          {figures.map(([key, label]) => (
            <Figure key={key} label={label} value={figure(readNumber(totals[key], 0))} />
          ))}
        </FigureRow>
      ) : (
        <LoadingFigures count={5} />
      )}
      <Toolbar>
        <SearchField label="Search counterparties" value={search} onValueChange={setSearch} />
      </Toolbar>
      <QueryView
        query={{ data: rows, error: query.error, refetch: query.refetch }}
        failure="The counterparties could not be loaded."
        empty={
          search ? (
            <EmptyState icon={SearchX} title="No counterparties found" />
          ) : (
            <EmptyState
              icon={Building2}
              title="No counterparties yet"
              description="Whoever is named on a contract stands here with all of their contracts."
            />
          )
        }
      >
        {(parties) => (
          <ul className="flex flex-col gap-2">
            {parties.map((party) => (
              <li key={`${party.name.toLowerCase()}::${party.company?.toLowerCase() ?? ''}`}>
                <CounterpartySummaryCard summary={party} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {query.hasNextPage && (
        <Button
          variant="outline"
          size="sm"
          className="self-center"
          onClick={() => query.fetchNextPage()}
        >
          Show more
        </Button>
      )}
    </>
  )
}
