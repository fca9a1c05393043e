/*
 * Lists the few contracts whose end or notice day comes next. The database is asked twice, once by
 * each date, and the two answers are merged, freed of duplicates, sorted by the nearer useful day
 * and cut to length. The same `today` feeds the query, its key and the wording of each row, so
 * they agree on what has passed.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarX } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { addDays, type Day, localToday } from '#lib/day.ts'
import { usePactora } from '../parts/usePactora.ts'

/**
 * Length of the window in days, counted from today with both ends included. The texts below speak
 * of three months, so they have to change along with it.
 */
const days = 90

/**
 * Limits each of the two queries and then the merged list. Eight per date are enough as long as
 * notice falls no later than the end: whatever a query cuts off has eight others before it.
 */
const most = 8

/** Those that end, and those on which notice has to be given long before. */
const comingUp = (workspaceId: string | undefined, today: Day) =>
  tableQuery({
    key: ['pactora-ends-soon', workspaceId ?? null, today],
    tables: ['pactora_contracts'],
    enabled: Boolean(workspaceId),
    // The signal goes to both requests, so a cancelled query stops the pair.
    read: async (signal) => {
      // Ordering by id after the date settles ties, so the limit cuts at the same contract each
      // time.
      const firstBy = async (column: 'expiration_date' | 'renewal_notice_date') =>
        dataOf(
          await supabase
            .from('pactora_contracts')
            .select('id, title, counterparty, expiration_date, renewal_notice_date, auto_renew')
            .match({ workspace_id: workspaceId, is_archived: false })
            .in('status', ['signed', 'active', 'renewed'])
            .gte(column, today)
            .lte(column, addDays(today, days))
            .order(column)
            .order('id')
            .limit(most)
            .abortSignal(signal),
        ) ?? []
      const found = await Promise.all([firstBy('renewal_notice_date'), firstBy('expiration_date')])
      // The day to sort by: notice if it is today or later, otherwise the end. With notice gone
      // since yesterday and the end in 30 days, the end counts. Days are compared as text, which
      // works because they are written year first with leading zeros.
      const next = ({ renewal_notice_date: notice, expiration_date: end }: (typeof found)[0][0]) =>
        (notice && notice >= today ? notice : end) ?? ''
      // A contract found by both dates would appear twice; the Map keeps one per id. Both queries
      // select the same columns, so it does not matter which copy stays.
      return [...new Map(found.flat().map((contract) => [contract.id, contract])).values()]
        .sort((a, b) => next(a).localeCompare(next(b)))
        .slice(0, most)
    },
  })

/** The contracts that need a decision next, with the last day on which something can be done about it. */
export function EndsSoon() {
  const { workspaceId } = usePactora()
  const { open } = useFrame()
  const { day } = useNotation()
  // Part of the query key, so the first render after midnight asks anew.
  const today = localToday()
  return (
    <Section title="Ends, or needs notice, within three months">
      <QueryView
        query={useQuery(comingUp(workspaceId, today))}
        failure="The contracts that end could not be loaded."
        empty={
          <EmptyHint
            icon={CalendarX}
            title="Nothing ends soon"
            hint="Contracts stand here three months before their last day, or the last day for notice."
          />
        }
      >
        {(contracts) => (
          <ul className="divide-y rounded-lg border bg-card">
            {contracts.map((contract) => {
              // On the day itself notice is still open, since just an earlier day counts as ended.
              // Renewal is mentioned only where no notice day is set.
              const { renewal_notice_date: notice } = contract
              return (
                <li key={contract.id}>
                  <button
                    type="button"
                    onClick={() => open(`contracts/${contract.id}`)}
                    className="flex w-full items-center gap-3 px-3 py-2 text-left hover:bg-accent"
                  >
                    <span className="min-w-0 flex-1">
                      <span className="block truncate font-medium">{contract.title}</span>
                      <span className="block truncate text-muted-foreground text-xs">
                        {contract.counterparty ?? 'No counterparty yet'}
                      </span>
                    </span>
                    <span className="shrink-0 text-right">
                      <span className="block tabular-nums">
                        {contract.expiration_date ? day(contract.expiration_date) : '—'}
                      </span>
                      <span className="block text-muted-foreground text-xs">
                        {notice
                          ? notice < today
                            ? `Notice ended ${day(notice)}`
                            : `Notice until ${day(notice)}`
                          : contract.auto_renew && 'Renews by itself'}
                      </span>
                    </span>
                  </button>
                </li>
              )
            })}
          </ul>
        )}
      </QueryView>
    </Section>
  )
}
