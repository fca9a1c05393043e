/*
 * Lists the people in a table that can be searched, filtered by warmth and sorted, with a button
 * for the graph of relationships. The rows pass through two steps: `sorted` orders everybody, then
 * `shown` keeps those who match. Search text, warmth, order and the open graph are local to the
 * view, while people and the opening of records come from the shared state.
 */
import { Network, SearchX, UserPlus, Users } from 'lucide-react'
import { Suspense, useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable, type Sort } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { lazyView } from '#core/ui/lazyView.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { matchesSearch } from '#lib/text.ts'
import { useDesk } from '../frame/desk.ts'
import { WarmthTag } from '../parts/marks.tsx'
import { labelled, warmths } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundContact } from '../records/records.ts'
import { sortPeople } from './sortPeople.ts'

/**
 * The graph's code is fetched on first use. It is rendered under `isGraph` and inside `Suspense`,
 * which covers the time until it has loaded.
 */
const RelationshipGraphView = lazyView(() => import('./RelationshipGraphView.tsx'))

/** Of these the most come first, so that their usual order counts down. */
const countsDown = ['relationship', 'lastContacted']

/** The founders, partners and others around the fund's companies. */
export default function People() {
  const { people, canEdit, open } = useDealFlowState()
  const { ask } = useDesk()
  const { date } = useNotation()
  const [search, setSearch] = useState('')
  // The empty value stands for "Any warmth" and switches this filter off.
  const [warmth, setWarmth] = useState('')
  // Both the table header and `sorted` work from this one value, so the order shown in the header
  // matches the rows.
  const [sort, setSort] = useState<Sort>({ column: 'name', direction: 'asc' })
  const [isGraph, setGraph] = useState(false)
  // The filter reads this settled copy, so the field follows each keystroke while the table waits
  // until the typing pauses.
  const sought = useSettled(search, 150)

  const sorted = useMemo(() => {
    // Translates the header's direction into forward or reversed for `sortPeople`. For name,
    // ascending is forward: false === false gives true. For relationship, descending is forward:
    // true === true gives true, and ascending gives false. A new column whose natural order starts
    // with the most must be added to `countsDown`, or its direction comes out the wrong way round.
    const isForward = (sort.direction === 'desc') === countsDown.includes(sort.column)
    return sortPeople(people, sort.column, isForward)
  }, [people, sort])
  // Kept apart from sorting, so that a new search or warmth filters the ordered list without
  // sorting it again. Both conditions must hold: the chosen warmth, if there is one, and a match
  // in name, company, email or title.
  const shown = useMemo(
    () =>
      sorted.filter(
        (person) =>
          (!warmth || person.warmth === warmth) &&
          matchesSearch(sought, [person.name, person.companyName, person.email, person.title]),
      ),
    [sorted, warmth, sought],
  )
  // Memoised on `date`, the only outside value the cells use, so the table gets the same columns
  // until the date notation changes.
  const columns = useMemo(
    (): Column<FundContact>[] => [
      { id: 'name', header: 'Name', cell: ({ name }) => name, sort: ({ name }) => name },
      { id: 'title', header: 'Title', cell: ({ title }) => title, spare: 2 },
      { id: 'company', header: 'Company', cell: ({ companyName }) => companyName },
      { id: 'role', header: 'Role', width: 120, cell: ({ roleType }) => roleType, spare: 1 },
      {
        id: 'warmth',
        header: 'Warmth',
        width: 100,
        cell: (person) => <WarmthTag warmth={person.warmth} />,
        // The order of the rows is decided in `sortPeople` by column id. A column that gets a
        // `sort` here therefore needs an id which that function knows.
        sort: (person) => person.warmth,
      },
      {
        id: 'relationship',
        header: 'Relationship',
        width: 135,
        align: 'right',
        cell: ({ relationshipScore }) => relationshipScore,
        sort: ({ relationshipScore }) => relationshipScore,
      },
      {
        id: 'lastContacted',
        header: 'Last contact',
        width: 130,
        align: 'right',
        // Somebody without a date reads as "Never" instead of passing an empty value to the
        // formatter.
        cell: ({ lastContacted }) => (lastContacted ? date(lastContacted) : 'Never'),
        sort: ({ lastContacted }) => lastContacted,
      },
    ],
    [date],
  )
  // Shared by the toolbar and the empty state, so both open the same dialog for a new person.
  const add = () => ask({ kind: 'person' })
  // The empty table has two meanings. If there are people, the search or the warmth has hidden
  // them all; if there are none, the reader is invited to add the first one, provided they may
  // edit.
  return (
    <>
      <Toolbar>
        <SearchField label="Search people" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Warmth"
          className="w-36"
          value={warmth}
          onValueChange={setWarmth}
          options={[
            { value: '', label: 'Any warmth' },
            ...labelled(warmths).map(({ value, label }) => ({ value, label })),
          ]}
        />
        <div className="ml-auto flex gap-2">
          <Button variant="outline" disabled={people.length === 0} onClick={() => setGraph(true)}>
            <Network aria-hidden /> Relationships
          </Button>
          {canEdit && (
            <Button onClick={add}>
              <UserPlus aria-hidden /> Add person
            </Button>
          )}
        </div>
      </Toolbar>
      <DataTable
        fill
        label="People"
        columns={columns}
        rows={shown}
        rowId={({ id }) => id}
        order={{ sort, onSort: setSort }}
        onOpen={({ id }) => open({ kind: 'person', id })}
        empty={
          people.length > 0 ? (
            <EmptyState icon={SearchX} title="No people found" />
          ) : (
            <EmptyState
              icon={Users}
              title="No people yet"
              description="Founders, partners and whoever introduces you to them."
              actionLabel={canEdit ? 'Add person' : undefined}
              onAction={add}
            />
          )
        }
      />
      {isGraph && (
        <Suspense>
          <RelationshipGraphView onClose={() => setGraph(false)} />
        </Suspense>
      )}
    </>
  )
}
