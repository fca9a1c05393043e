/*
 * Shows when contracts end, with figures on top, a filter and a table whose rows can be opened,
 * renewed or switched to renew themselves. The filter is local state that goes to
 * useRenewalTracker, which gives back the query for the rows, the figures and, at times, a
 * function for reading on. The Renew command puts its entry into state, which opens RenewDialog,
 * and closing the dialog clears it. The figures can be missing at first, so whatever uses them
 * allows for that.
 */
import { CalendarClock, CalendarPlus, FileText, RefreshCcw, RefreshCwOff } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { daysInWords } from '../parts/daysInWords.ts'
import { formatContractValue } from '../parts/looks.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { RenewalUrgencyIcon, urgencyLooks } from './RenewalUrgencyIcon.tsx'
import { RenewDialog } from './RenewDialog.tsx'
import {
  type RenewalChoice,
  type RenewalEntry,
  toggleAutoRenew,
  useRenewalTracker,
} from './renewals.ts'
import { renewalUrgencies } from './renewalUrgency.ts'

/**
 * The statuses from which a contract can be given another end. Expired is among them, so that one
 * whose renewal comes too late can still go on; a draft or a contract in negotiation can't.
 */
const isInForce = ({ status }: RenewalEntry) =>
  ['signed', 'active', 'renewed', 'expired'].includes(status)

/** When contracts end, and until when somebody can give notice. */
export default function RenewalTracker() {
  const { mayChange } = usePactora()
  const { open } = useFrame()
  const { day, money, figure } = useNotation()
  const [urgency, setUrgency] = useState<RenewalChoice | ''>('running')
  // The empty string stands for all contracts in the select, and the hook gets undefined for it.
  // The page starts with those that still run.
  const { query, readOn, stats } = useRenewalTracker(urgency || undefined)
  // The entry whose dialog is open, not one that has been renewed already.
  const [renewed, setRenewed] = useState<RenewalEntry>()

  // Kept between renders until the notation of days changes. That is the one value the cells take
  // from the component; another one would have to join the dependencies, or the cells would go on
  // showing the old one.
  const columns = useMemo(
    (): Column<RenewalEntry>[] => [
      {
        id: 'title',
        header: 'Contract',
        minWidth: 170,
        cell: ({ title }) => <span className="truncate font-medium">{title}</span>,
      },
      {
        id: 'urgency',
        header: 'Renewal',
        width: 150,
        spare: 3,
        cell: (entry) => (
          <span className="flex items-center gap-1.5">
            <RenewalUrgencyIcon urgency={entry.urgency} />
            <span className="truncate">{urgencyLooks[entry.urgency].label}</span>
          </span>
        ),
      },
      {
        id: 'end',
        header: 'Ends',
        width: 115,
        cell: ({ expiration_date }) => (expiration_date ? day(expiration_date) : '—'),
      },
      {
        id: 'left',
        header: 'That is',
        width: 115,
        spare: 1,
        cell: ({ daysUntilExpiry }) => (
          <span className="text-muted-foreground">{daysInWords(daysUntilExpiry)}</span>
        ),
      },
      {
        id: 'notice',
        header: 'Notice until',
        width: 115,
        spare: 4,
        // Goes by the notice date alone, since a contract can have an end and no day for notice.
        // How many days are left stands in the tooltip.
        cell: ({ renewal_notice_date, daysUntilNotice }) =>
          renewal_notice_date ? (
            <span title={daysInWords(daysUntilNotice)}>{day(renewal_notice_date)}</span>
          ) : (
            '—'
          ),
      },
      {
        id: 'value',
        header: 'Value',
        width: 150,
        align: 'right',
        spare: 2,
        cell: ({ value, currency }) => formatContractValue(value, currency),
      },
    ],
    [day],
  )

  // What is available depends on the row: opening is open to everybody, switching needs the right
  // to change the entry, and renewing also needs a contract in force. The entry's id is part of
  // each command's id, which keeps the commands of two rows apart.
  const commandsOf = (entry: RenewalEntry): Command[] => [
    {
      id: `renewal.open.${entry.id}`,
      label: 'Open',
      icon: FileText,
      run: () => open(`contracts/${entry.id}`),
    },
    {
      id: `renewal.renew.${entry.id}`,
      label: 'Renew…',
      icon: CalendarPlus,
      available: mayChange(entry) && isInForce(entry),
      // Only opens the dialog; the contract stays as it is until that is submitted.
      run: () => setRenewed(entry),
    },
    {
      id: `renewal.auto.${entry.id}`,
      label: entry.auto_renew ? 'Doesn’t renew itself' : 'Renews itself',
      icon: entry.auto_renew ? RefreshCwOff : RefreshCcw,
      available: mayChange(entry),
      // Sends the value that is wanted: an entry with auto_renew true sends false. The label
      // likewise names what will hold after the click, not what holds now.
      run: () => toggleAutoRenew(entry.id, !entry.auto_renew),
    },
  ]

  // An empty list has length 0 and so gives no detail, just as missing figures do.
  const without = stats?.withoutRate.length
    ? `No rate for ${stats.withoutRate.join(', ')}`
    : undefined
  // Critical means up to 14 days left and urgent 15 to 30, so the two are added up for what ends
  // within 30 days. A contract past its day for notice is judged notice_overdue before its days
  // are counted, and one that renews itself is auto_renew, so neither belongs to that sum.
  return (
    <>
      {stats ? (
        <FigureRow>
          <Figure
            label="Worth of all"
            value={money(stats.totalValue, stats.currency)}
            detail={without}
          />
          <Figure
            label="At risk"
            value={money(stats.atRiskValue, stats.currency)}
            detail="Expired or close to it"
          />
          <Figure label="Expired" value={figure(stats.count('expired'))} />
          <Figure label="Notice passed" value={figure(stats.count('notice_overdue'))} />
          <Figure
            label="Ends within 30 days"
            value={figure(stats.count('critical') + stats.count('urgent'))}
            detail="Notice still possible"
          />
        </FigureRow>
      ) : (
        <LoadingFigures count={5} />
      )}
      <Toolbar>
        <Select
          aria-label="Which contracts"
          className="w-56"
          value={urgency}
          onValueChange={setUrgency}
          options={[
            { value: 'running', label: 'All that still run' },
            { value: '', label: 'All contracts', detail: stats && figure(stats.total) },
            ...renewalUrgencies.map((value) => ({
              value,
              label: urgencyLooks[value].label,
              icon: <RenewalUrgencyIcon urgency={value} />,
              detail: stats && figure(stats.count(value)),
            })),
          ]}
        />
      </Toolbar>
      <DataTable
        label="Renewals"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => open(`contracts/${id}`)}
        rowCommands={commandsOf}
        empty={
          <EmptyState
            icon={CalendarClock}
            title={stats?.total === 0 ? 'No contracts yet' : 'None of these'}
            description="Contracts stand here by the day on which they end."
          />
        }
      />
      {readOn && (
        <Button variant="outline" size="sm" className="shrink-0 self-center" onClick={readOn}>
          Show more
        </Button>
      )}
      {renewed && <RenewDialog contract={renewed} onClose={() => setRenewed(undefined)} />}
    </>
  )
}
