import { BookUp, CalendarRange, Send } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { localToday } from '#lib/day.ts'
import type { ExpenseMonth } from '#lib/grants/expense.ts'
import { postingsOf, sbcPosting, unpostedExpense } from '#lib/grants/postings.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useColumns } from '../parts/useColumns.ts'
import { useFinanceBooks } from './financeBooks.ts'
import { postToBooks, queueSbcPostings, useJournalPostings } from './journalPostings.ts'
import { MissingRateLink } from './MissingRateLink.tsx'

interface ExpenseScheduleProps {
  months: ExpenseMonth[] | undefined
  query: QueryState<unknown>
}

const periodOf = ({ monthKey }: ExpenseMonth) => {
  const [year = 0, month = 0] = monthKey.split('-').map(Number)
  return { period_year: year, period_month: month }
}

/** The cost of every month, who it comes from, and what of it is on its way to finance. */
export function ExpenseSchedule({ months, query }: ExpenseScheduleProps) {
  const { company, companyId, canEdit, settings, format } = useEquity()
  const { count, money } = useColumns()
  const { postings, query: queue } = useJournalPostings(companyId)
  const { mayPost } = useFinanceBooks(company)
  const [opened, setOpened] = useState<ExpenseMonth>()
  const thisMonth = localToday().slice(0, 7)

  /** A month can be booked once it has begun, and only where all earlier postings are known. */
  const leftOf = (month: ExpenseMonth) =>
    queue.data && month.monthKey <= thisMonth ? unpostedExpense(month, postings) : 0

  /** What of a month is queued and not in the books yet. */
  const waitingOf = (month: ExpenseMonth) =>
    postingsOf(periodOf(month), postings).filter(({ status }) => status !== 'posted')

  /** Queues what the months lack, and where there are books for it posts all that waits. */
  const handOver = async (months: readonly ExpenseMonth[]) => {
    const inOrder = months.toSorted((a, b) => a.monthKey.localeCompare(b.monthKey))
    const next = inOrder.flatMap(
      (month) =>
        sbcPosting(
          { year: periodOf(month).period_year, month: periodOf(month).period_month },
          leftOf(month),
          settings.currency,
          { source: 'schedule' },
        ) ?? [],
    )
    const queued =
      next.length > 0 ? await queueSbcPostings(company, next, postings, { isSilent: mayPost }) : []
    if (mayPost) await postToBooks([...inOrder.flatMap(waitingOf), ...queued])
  }
  const handOverCommand = (id: string, months: readonly ExpenseMonth[]): Command => ({
    id,
    label: mayPost ? 'Post to Fiscora' : 'Queue for finance',
    icon: mayPost ? BookUp : Send,
    available:
      canEdit &&
      months.some((month) => leftOf(month) !== 0 || (mayPost && waitingOf(month).length > 0)),
    run: () => handOver(months),
  })

  const stateOf = (month: ExpenseMonth) => {
    const left = leftOf(month)
    const waiting = waitingOf(month)
    if (left !== 0) {
      return left === month.total ? 'Not posted' : `${format.formatCurrency(left)} to post`
    }
    if (waiting.some(({ status }) => status === 'failed')) return 'Refused'
    if (waiting.length > 0) return 'Queued'
    return month.total === 0 ? '' : 'Posted'
  }

  const columns: Column<ExpenseMonth>[] = [
    {
      id: 'month',
      header: 'Month',
      sort: ({ monthKey }) => monthKey,
      cell: ({ monthKey, monthLabel }) => (
        <span className="flex items-center gap-2 font-medium">
          {monthLabel}
          {monthKey === thisMonth && <Badge tone="primary">This month</Badge>}
        </span>
      ),
    },
    count('grants', 'Grants', 90, ({ perGrant }) => perGrant.length),
    money('total', 'Expense', 150, ({ total }) => total),
    money('cumulative', 'Running total', 160, ({ cumulative }) => cumulative, { sort: undefined }),
    {
      id: 'queue',
      header: 'Finance',
      width: 190,
      cell: (month) => {
        if (!queue.data || month.monthKey > thisMonth) return null
        const command = handOverCommand(`expense.post.${month.monthKey}`, [month])
        const refused = waitingOf(month).find(({ status }) => status === 'failed')
        return (
          <span className="flex items-center justify-between gap-2">
            <span className={command.available ? 'text-muted-foreground' : undefined}>
              {stateOf(month)}
            </span>
            {refused && <MissingRateLink posting={refused} />}
            {command.available && <CommandButton command={command} size="icon-sm" />}
          </span>
        )
      },
    },
  ]

  return (
    <>
      <DataTable
        label="Expense schedule"
        columns={columns}
        rows={months}
        query={query}
        fill
        rowId={({ monthKey }) => monthKey}
        onOpen={setOpened}
        rowCommands={(month) => [handOverCommand(`expense.post.${month.monthKey}`, [month])]}
        selectionCommands={(months) => [handOverCommand('expense.post', months)]}
        empty={
          <EmptyState
            icon={CalendarRange}
            title="No expense yet"
            description="Once grants vest and have a value, their cost is spread over the months here."
          />
        }
      />
      <Sheet
        open={opened !== undefined}
        onOpenChange={() => setOpened(undefined)}
        title={opened?.monthLabel}
        description={opened && `${format.formatCurrency(opened.total)} in all`}
      >
        <DialogBody>
          <dl>
            {opened?.perGrant.map(({ grantId, recipient, amount }) => (
              <div key={grantId} className="flex justify-between gap-4 border-b py-2">
                <dt className="min-w-0 truncate">{recipient}</dt>
                <dd className="tabular-nums">{format.formatCurrency(amount)}</dd>
              </div>
            ))}
          </dl>
        </DialogBody>
      </Sheet>
    </>
  )
}
