/*
 * Shows the companies derived from deals and contacts, as a table or as cards, with a pane beside
 * them for the one that is opened. The records from the CRM hook are rolled up into one list; the
 * segment counts and the figures take that whole list, while table and cards take only what passes
 * the segment and the search. The choice between table and cards is an address parameter too,
 * whereas the opened company and the open dialog are component state and end with the component.
 */
import { Building2, Download, LayoutGrid, Merge, Table2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useSearchParam } from '#core/frame/useSearchParam.ts'
import { useTableLook } from '#core/frame/useTableLook.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import {
  type CompanyRollup,
  classifyCompanyHealth,
  isDormant,
  rollUpCompanies,
} from '#lib/deals/companies.ts'
import { countDuplicateCompanyNames } from '#lib/deals/duplicates.ts'
import { readOneOf } from '#lib/read.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import { DuplicateDialog } from '../duplicates/DuplicateDialog.tsx'
import { ExportDialog } from '../export/ExportDialog.tsx'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { ActivityStrip } from './ActivityStrip.tsx'
import { CompanyCards } from './CompanyCards.tsx'
import { CompanyFigures } from './CompanyFigures.tsx'
import { CompanyPane } from './CompanyPane.tsx'
import { companyHealthLooks } from './companyHealthLooks.ts'

/**
 * The order here is the order of the buttons, and these words are also the values that coseg may
 * have in the address.
 */
const segments = ['all', 'top', 'atRisk', 'dormant'] as const
type Segment = (typeof segments)[number]

const segmentLabels: Record<Segment, string> = {
  all: 'All',
  top: 'Top Accounts',
  atRisk: 'At Risk',
  dormant: 'Dormant',
}

/**
 * Each test stands alone, so a company can count in more than one segment, as it does with 'all'.
 * The record type makes a new segment fail to compile until it has a test here.
 */
const belongs: Record<Segment, (company: CompanyRollup) => boolean> = {
  all: () => true,
  // Good health alone is not enough: a healthy company with 0 open and 0 won stays out, while one
  // with 0 open and 500 won is in.
  top: (company) =>
    classifyCompanyHealth(company) === 'healthy' && company.totalPipeline + company.wonValue > 0,
  atRisk: (company) => classifyCompanyHealth(company) === 'critical',
  dormant: (company) => isDormant(company),
}

/**
 * Made once for the module, not per render, so what it remembers outlives the component. The memos
 * below have its result as a dependency and save work only while the same array comes back for
 * unchanged records.
 */
const companiesOf = rememberLast(rollUpCompanies)
/**
 * The column has to be the id of one of the columns below; 'value' is open pipeline and won
 * revenue together.
 */
const usualSort = { column: 'value', direction: 'desc' } as const
const rowId = ({ id }: CompanyRollup) => id

/** Companies as deals and contacts name them. Search and segment stand in the address. */
export default function CompanyList() {
  const { userId, deals, contacts, activities, amountOf, query, activityQuery, canEdit } = useCrm()
  // The user's id is part of the key, so the look of the table is kept apart for each user.
  const look = useTableLook(`dealwright-company-table-${userId}`, usualSort)
  const money = useMoney()
  const [params, setParams] = useSearchParams()
  // The field shows the text as it is typed, while the filter below waits for the settled one.
  const { text: search, setText: setSearch, settled: sought } = useSearchParam('coq')
  // A missing or unknown value in the address falls back to 'all', so segment can be used as a key
  // of belongs without a further check.
  const segment = readOneOf(params.get('coseg'), segments, 'all')
  const [openId, setOpenId] = useState<string>()
  // Opening the company that is already open closes its pane; another one takes its place.
  const toggle = (id: string) => setOpenId(id === openId ? undefined : id)
  // The roll-up needs activities as well as the records of the first query, so rows wait for both.
  // Otherwise a half-loaded list would pass for a complete one.
  const isReady = query.data !== undefined && activityQuery.data !== undefined
  const isGrid = params.get('coview') === 'grid'
  const [dialog, setDialog] = useState<'duplicates' | 'export'>()
  // Changes one parameter and leaves the others in the address as they are. Replacing the history
  // entry keeps the back button from stepping through each segment and view that was tried.
  const setParam = (name: string, value: string) =>
    setParams(
      (before) => {
        // The default choices are passed as an empty text and so leave the address: 'all' removes
        // coseg, and the list view removes coview.
        if (value) before.set(name, value)
        else before.delete(name)
        return before
      },
      { replace: true },
    )

  const companies = companiesOf(deals, contacts, activities, amountOf)
  // Counts over the names as written on deals and contacts, not over the rolled-up companies,
  // where different spellings may already have come together as aliases.
  const duplicates = useMemo(
    () =>
      countDuplicateCompanyNames(
        deals.map(({ companyName }) => companyName),
        contacts.map(({ company }) => company),
      ),
    [deals, contacts],
  )
  // Counted before segment and search are applied, so the numbers on the buttons stay the same
  // while someone searches.
  const counts = useMemo(
    () => new Map(segments.map((each) => [each, companies.filter(belongs[each]).length])),
    [companies],
  )
  // Both sides are lowercased, so "acme" finds "ACME Ltd". A search of nothing but spaces counts
  // as none and leaves the whole segment.
  const shown = useMemo(() => {
    const wanted = sought.toLowerCase()
    return companies.filter(
      (company) =>
        belongs[segment](company) &&
        (!sought.trim() || company.name.toLowerCase().includes(wanted)),
    )
  }, [companies, segment, sought])

  // Rebuilt only when the money writer changes. Cells write for the eye, while sort returns the
  // plain value: as texts, "900" would come after "1,000".
  const columns = useMemo((): Column<CompanyRollup>[] => {
    // One moment shared by all rows, so their ages are measured against the same time.
    const now = new Date()
    return [
      {
        id: 'name',
        header: 'Company',
        minWidth: 180,
        cell: ({ name }) => name,
        sort: ({ name }) => name,
      },
      {
        id: 'health',
        header: 'Health',
        width: 110,
        spare: 2,
        cell: (company) => {
          // The label comes from the same classification that the 'top' and 'atRisk' segments use,
          // so badge and segment agree.
          const { tone, label } = companyHealthLooks[classifyCompanyHealth(company)]
          return <StatusBadge tone={tone}>{label}</StatusBadge>
        },
        sort: (company) => classifyCompanyHealth(company),
      },
      {
        id: 'value',
        header: 'Pipeline Value',
        width: 130,
        align: 'right',
        spare: 4,
        // Open and won together: 40,000 open and 10,000 won give 50,000. The sort adds the same
        // two, so the order matches what is shown.
        cell: ({ totalPipeline, wonValue }) => money(totalPipeline + wonValue),
        sort: ({ totalPipeline, wonValue }) => totalPipeline + wonValue,
      },
      {
        id: 'open',
        header: 'Open Pipeline',
        width: 130,
        align: 'right',
        cell: ({ totalPipeline }) => money(totalPipeline),
        sort: ({ totalPipeline }) => totalPipeline,
      },
      {
        id: 'won',
        header: 'Won Revenue',
        width: 130,
        align: 'right',
        spare: 3,
        cell: ({ wonValue }) => money(wonValue),
        sort: ({ wonValue }) => wonValue,
      },
      {
        id: 'deals',
        header: 'Deals',
        width: 72,
        align: 'right',
        cell: (company) => company.deals.length,
        sort: (company) => company.deals.length,
      },
      {
        id: 'rate',
        header: 'Win Rate',
        width: 90,
        align: 'right',
        spare: 1,
        // Without a won or lost deal there is no rate to tell, hence the dash; 0 won and 2 lost is
        // a real rate and is written as a percentage.
        cell: ({ winRate, wonCount, lostCount }) => (wonCount + lostCount ? `${winRate}%` : '—'),
        sort: ({ winRate }) => winRate,
      },
      {
        id: 'active',
        header: 'Last Active',
        width: 130,
        cell: ({ lastActivity }) => timeAgo(lastActivity ?? '', now),
        sort: ({ lastActivity }) => lastActivity,
      },
    ]
  }, [money])
  // Looked up among all companies, not just those shown, so the pane stays when a search or
  // segment hides its row. If the id is gone after the records change, nothing is found and the
  // pane disappears.
  const open = companies.find(({ id }) => id === openId)

  // Cards appear only when there is something to put on them; loading, errors and the empty list
  // are left to the table, even in grid view. An error of the first query goes before the state of
  // the activities. The key on the pane gives each company a fresh one, so a half-typed tag does
  // not move to the next.
  return (
    <div className="flex h-full min-h-0 gap-4">
      <div className="flex min-w-0 flex-1 flex-col gap-3">
        <div className="flex flex-wrap items-center gap-2">
          <SearchField label="Search companies" value={search} onValueChange={setSearch} />
          <SegmentedControl
            label="Segment"
            value={segment}
            onValueChange={(next) => setParam('coseg', next === 'all' ? '' : next)}
            options={segments.map((value) => ({
              value,
              label: `${segmentLabels[value]}${value !== 'all' && counts.get(value) ? ` ${counts.get(value)}` : ''}`,
            }))}
          />
          <SegmentedControl
            label="View"
            value={isGrid ? 'grid' : 'list'}
            onValueChange={(view) => setParam('coview', view === 'grid' ? view : '')}
            options={[
              { value: 'list', name: 'List view', label: <Table2 aria-hidden /> },
              { value: 'grid', name: 'Grid view', label: <LayoutGrid aria-hidden /> },
            ]}
          />
          <div className="ml-auto flex gap-2">
            {canEdit && duplicates > 0 && (
              <Button variant="outline" size="sm" onClick={() => setDialog('duplicates')}>
                <Merge aria-hidden />
                {writeFigure(duplicates)} Duplicates
              </Button>
            )}
            <Button variant="outline" size="sm" onClick={() => setDialog('export')}>
              <Download aria-hidden />
              Export
            </Button>
          </div>
        </div>
        <CompanyFigures companies={companies} />
        <ActivityStrip activities={activities} />
        {isGrid && isReady && shown.length > 0 ? (
          <CompanyCards companies={shown} onOpen={toggle} />
        ) : (
          <DataTable
            fill
            label="Companies"
            columns={columns}
            rows={isReady ? shown : undefined}
            query={query.error ? query : activityQuery}
            rowId={rowId}
            {...look}
            onOpen={({ id }) => toggle(id)}
            empty={
              <EmptyState
                icon={Building2}
                title="No companies found"
                description="Companies are derived from your deals and contacts"
              />
            }
          />
        )}
      </div>
      {open && <CompanyPane key={open.id} company={open} onClose={() => setOpenId(undefined)} />}
      {dialog === 'duplicates' && (
        <DuplicateDialog kind="companies" onClose={() => setDialog(undefined)} />
      )}
      {dialog === 'export' && (
        <ExportDialog first="companies" onClose={() => setDialog(undefined)} />
      )}
    </div>
  )
}
