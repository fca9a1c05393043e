/*
 * Shows the hours worked on a matter and its invoices, and lets people log, time, change and bill
 * them. `useMatterTime` brings sample hours and entries from the books into one row shape, so the
 * table need not know where a row came from. From those rows the tab works out which hours can be
 * billed now and which still wait for approval. Only the first group goes to `BillHoursDialog`.
 * Logging and editing share `LogHoursDialog`, steered by the `edited` state.
 */
import { useQuery } from '@tanstack/react-query'
import { Clock, Pencil, Plus, ReceiptText, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { type StoredEntry, timeEntriesOf } from '#apps/fiscora/public.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { type LegalTimeEntry, worthOf, worthOfAll, writeDuration } from '#lib/legal/hours.ts'
import { sum } from '#lib/number.ts'
import { isLocked } from '#lib/projects/timeEntries.ts'
import { BillHoursDialog } from '../billing/BillHoursDialog.tsx'
import { LogHoursDialog } from '../billing/LogHoursDialog.tsx'
import { MissingBooks } from '../billing/MissingBooks.tsx'
import { JurivaInvoiceCard } from '../invoices/JurivaInvoiceCard.tsx'
import { lookOf } from '../parts/looks.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { usePracticePeople } from '../parts/usePracticePeople.ts'
import { asLegalTime, removeTime, useBooks } from '../records/hours.ts'
import { useInvoices } from '../records/invoices.ts'
import type { Matter } from '../records/matters.ts'
import { isSample, useSampleList } from '../records/sampled.ts'
import { sampleHours } from '../records/samples/hours.ts'
import { MatterTimer } from './MatterTimer.tsx'
import type { MatterTabProps } from './matterTabs.ts'

/**
 * `state` is a key of `states` and picks the badge; `isOpen` tells whether the entry may still be
 * changed. They are separate because a state alone does not say whether an entry is locked.
 */
type MatterEntry = LegalTimeEntry & { state: string; isOpen: boolean }

/**
 * "billed" is no approval status of its own: `useMatterTime` sets it for entries that have an
 * invoice.
 */
const states: Record<string, { label: string; tone: Tone }> = {
  unsubmitted: { label: 'Open', tone: 'neutral' },
  pending: { label: 'Waits for approval', tone: 'warning' },
  approved: { label: 'Approved', tone: 'primary' },
  billed: { label: 'Billed', tone: 'success' },
}

/** Of one day, what was entered last stands first. */
const newness = ({ date, created_at }: StoredEntry) => `${date} ${created_at}`

/** A matter's hours, from the books or from the samples. */
function useMatterTime(matter: Matter, company: string | undefined) {
  const { id, title, project_id } = matter
  const samples = useSampleList(sampleHours)
  const filter = useMemo(() => ({ projectId: project_id ?? '' }), [project_id])
  // The company is passed only when the matter has a project as well; if either is missing, the
  // query gets `null` instead.
  const query = useQuery(timeEntriesOf((project_id && company) || null, filter))
  useLiveRows(['ledgra_time_entries'], 'project_id', project_id)
  const { data } = query
  const rows = useMemo((): MatterEntry[] | undefined => {
    // Samples carry just a `billed` flag, so those not billed count as approved and none waits for
    // approval. All of them stay open to change.
    if (isSample(id)) {
      return samples
        .filter(({ matter_id }) => matter_id === id)
        .map((each) => ({ ...each, state: each.billed ? 'billed' : 'approved', isOpen: true }))
    }
    // A matter without a project has no hours in the books. The empty list says so at once, where
    // `undefined` would mean that rows are still to come.
    if (!project_id) return []
    // An invoice outweighs the approval status, so an approved entry that was invoiced reads as
    // billed and is not offered for billing again.
    const stateOf = (entry: StoredEntry) => (entry.invoice_id ? 'billed' : entry.approval_status)
    // Entries whose timer is still running are left out, as their time is not final. `toSorted`
    // returns a new array, which leaves the data held by the query cache untouched; an in-place
    // sort would reorder it for every other reader.
    return data
      ?.filter(({ timer_started_at }) => !timer_started_at)
      .toSorted((a, b) => (newness(a) < newness(b) ? 1 : -1))
      .map((entry) => ({
        ...asLegalTime(entry, { id, title }),
        state: stateOf(entry),
        isOpen: !isLocked(entry),
      }))
  }, [id, title, project_id, samples, data])
  return { query, rows }
}

/** What was worked on a matter, and what was billed for it. */
export default function HoursTab({ matter }: MatterTabProps) {
  const { id, workspace_id } = matter
  const { userId, canEdit } = useJuriva()
  const { money, day } = useNotation()
  const navigate = useNavigate()
  const books = useBooks(workspace_id)
  // Stands in until the books are loaded, and for samples without books.
  const currency = books.data?.currency ?? 'USD'
  const { query, rows } = useMatterTime(matter, books.data?.company)
  const invoices = useInvoices(workspace_id, { matterId: id })
  // Needs the rows first, as it looks up the people who appear in them; before they load it gets
  // an empty list.
  const person = usePracticePeople(rows?.map(({ user_id }) => user_id) ?? [])
  // "new" opens the dialog for a fresh entry and is turned into `undefined` before it gets there;
  // a row opens it for editing.
  const [edited, setEdited] = useState<MatterEntry | 'new'>()
  const [isBilling, setBilling] = useState(false)
  // On a sample the right to edit is enough. Otherwise the books must also allow billing, so
  // nothing can be added until they are loaded.
  const mayAdd = canEdit && (isSample(id) || Boolean(books.data?.canBill))
  // Hours marked as not billable are left out here, so they count neither as ready nor as waiting.
  const unbilled = rows?.filter(({ billable, state }) => billable && state !== 'billed') ?? []
  // Approval is required unless the books say `isAlone`, in which case every unbilled entry is
  // ready whatever its state.
  const ready = unbilled.filter(({ state }) => state === 'approved' || books.data?.isAlone)
  // With 5 unbilled entries of which 3 are approved, 2 are waiting. Where `isAlone` holds, all 5
  // are ready and the note below the table does not appear.
  const waiting = unbilled.length - ready.length
  // Kept between renders as long as the formatting functions and the currency stay the same.
  // Whatever a cell uses from outside has to be in the dependency list, or the table would go on
  // showing old names or amounts.
  const columns = useMemo<Column<MatterEntry>[]>(
    () => [
      {
        id: 'what',
        header: 'What was done',
        minWidth: 200,
        cell: (row) => row.description || 'No description',
      },
      { id: 'date', header: 'Day', width: 110, spare: 3, cell: ({ date }) => day(date) },
      { id: 'person', header: 'Person', width: 140, spare: 2, cell: (row) => person(row.user_id) },
      {
        id: 'time',
        header: 'Time',
        width: 85,
        align: 'right',
        cell: ({ duration_minutes }) => writeDuration(duration_minutes),
        // Adds up the minutes and formats the sum once, so entries of 50 and 50 minutes are
        // written as a duration of 100.
        total: (all) => writeDuration(sum(all.map(({ duration_minutes }) => duration_minutes))),
      },
      {
        id: 'value',
        header: 'Value',
        width: 110,
        align: 'right',
        // A dash marks time that is not billable, which sets it apart from billable time worth
        // zero.
        cell: (row) => (row.billable ? money(worthOf(row), currency) : '—'),
        total: (all) => money(worthOfAll(all, currency), currency),
      },
      {
        id: 'state',
        header: 'Status',
        width: 150,
        spare: 1,
        cell: ({ state }) => {
          const { label, tone } = lookOf(states, state)
          return <StatusBadge tone={tone}>{label}</StatusBadge>
        },
      },
    ],
    [day, money, person, currency],
  )
  // Comes after all hooks, which must run on every render. Samples need no books, and only `null`
  // counts as missing, so the tab is drawn while the books are still loading.
  if (!isSample(id) && books.data === null) return <MissingBooks />
  // A row offers commands only while it is open and belongs to the current user; on a sample,
  // ownership does not matter. The timer and the billing button are left out for samples, and
  // their invoices do not open.
  return (
    <div className="flex flex-col gap-6">
      <Section
        title="Hours"
        actions={
          mayAdd && (
            <>
              {!isSample(id) && <MatterTimer matter={matter} books={books.data} />}
              <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
                <Plus aria-hidden /> Log hours
              </Button>
              {ready.length > 0 && !isSample(id) && (
                <Button size="sm" onClick={() => setBilling(true)}>
                  <ReceiptText aria-hidden /> Bill hours
                </Button>
              )}
            </>
          )
        }
      >
        <DataTable
          label="Hours of the matter"
          className="max-h-128"
          columns={columns}
          rows={rows}
          query={query}
          rowId={({ id: entry }) => entry}
          rowCommands={(entry) =>
            !entry.isOpen || (entry.user_id !== userId && !isSample(id))
              ? []
              : [
                  {
                    id: `hours.edit.${entry.id}`,
                    label: 'Edit',
                    icon: Pencil,
                    // Puts the whole row into `edited`, from which the dialog takes the entry to
                    // change.
                    run: () => setEdited(entry),
                  },
                  {
                    id: `hours.delete.${entry.id}`,
                    label: 'Delete',
                    icon: Trash2,
                    destructive: true,
                    // Hands the result of `removeTime` back to the menu instead of dropping it.
                    run: () => removeTime(entry.id),
                  },
                ]
          }
          empty={
            <EmptyState
              icon={Clock}
              title="No hours yet"
              description="Log them, or let the timer count while you work."
            />
          }
        />
        {waiting > 0 && !isSample(id) && (
          <p className="mt-2 text-muted-foreground text-xs">
            {waiting} of these {waiting === 1 ? 'is' : 'are'} billed once somebody approved{' '}
            {waiting === 1 ? 'it' : 'them'}.{' '}
            <button
              type="button"
              className="underline"
              onClick={() => navigate('/fiscora/time-tracking')}
            >
              Timesheets
            </button>
          </p>
        )}
      </Section>
      {(invoices.data?.length ?? 0) > 0 && (
        <Section title="Invoices">
          <ul className="flex flex-col gap-2">
            {invoices.data?.map((invoice) => (
              <li key={invoice.id}>
                <JurivaInvoiceCard
                  invoice={invoice}
                  onSelect={
                    isSample(id) ? undefined : () => navigate(`/fiscora/invoices/${invoice.id}`)
                  }
                />
              </li>
            ))}
          </ul>
        </Section>
      )}
      {edited && (
        <LogHoursDialog
          books={books.data}
          matterId={id}
          entry={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
      {isBilling && (
        <BillHoursDialog
          matter={matter}
          entries={ready}
          person={person}
          currency={currency}
          onClose={() => setBilling(false)}
        />
      )}
    </div>
  )
}
