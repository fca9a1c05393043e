/*
 * Shows the active round as a dated timeline beside the list of all rounds. Activities that
 * concern money become events with a colour and, where one can be found, an amount; the round's
 * start and target close join them, and the whole is sorted by day. The list is memoised, so it is
 * rebuilt only when the activities, the investor lookup or one of the two dates changes.
 */
import { useMemo } from 'react'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import type { Day } from '#lib/day.ts'
import { useMoney } from '../parts/money.ts'
import { useFundraiseState } from '../records/fundraise.ts'
import { RoundHistory } from './RoundHistory.tsx'

interface TimelineEvent {
  key: string
  label: string
  date: Day
  color: string
  /**
   * Missing for the round's own two dates, and for an activity where no source gives a figure.
   */
  amount?: number
}

/**
 * This table is also the filter: an activity whose type has no colour here stays off the timeline,
 * so a new entry is enough to put its type on it.
 */
const moneyColors: Record<string, string> = {
  commitment: '#22c55e',
  wire_received: '#10b981',
  term_sheet_received: '#f59e0b',
}

/** The round from its first day to its last, and the rounds before it. */
export default function RoundTimeline() {
  const { activeRound, activities, investorOf } = useFundraiseState()
  const { short, money } = useMoney()
  const { day } = useNotation()
  const { startDate, targetCloseDate } = activeRound
  const events = useMemo(() => {
    // With flatMap one callback both drops and converts: an empty array removes the activity, an
    // object becomes its event.
    const found: TimelineEvent[] = activities.flatMap(
      ({ id, type, title, date, investorId, amount: own, details }) => {
        const color = moneyColors[type]
        if (!color) return []
        // `??` lets an activity's own amount of 0 stand, while `||` passes over a commitment of 0.
        // With no amount logged, 0 committed and 50,000 wired, the event shows 50,000.
        const investor = investorOf(investorId)
        // Each wire has its own; what was logged without one shows what its investor gives.
        const amount =
          own ?? details?.amount ?? (investor?.committedAmount || investor?.wiredAmount)
        return { key: id, label: title, date, color, amount }
      },
    )
    // The opening goes to the front and the close to the end because the sort is stable:
    // activities of the same day then stay after the opening and before the close.
    if (startDate) {
      found.unshift({ key: 'start', label: 'Round opened', date: startDate, color: '#22c55e' })
    }
    if (targetCloseDate) {
      found.push({
        key: 'close',
        label: 'Target close date',
        date: targetCloseDate,
        color: '#ef4444',
      })
    }
    // Days compare as strings, and equal ones give 0, which keeps the order built above. The array
    // is a fresh one, so sorting in place leaves `activities` alone.
    return found.sort((a, b) => (a.date < b.date ? -1 : Number(a.date > b.date)))
  }, [activities, investorOf, startDate, targetCloseDate])
  // `Boolean(amount)` matters in the list below: React would print a bare 0 if the number itself
  // stood before `&&`.
  return (
    <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-2">
      <Panel title="Fundraise Timeline">
        <ol className="ml-1.5 flex flex-col gap-4 border-l pl-5">
          {events.map(({ key, label, date, color, amount }) => (
            <li key={key} className="relative">
              <span
                aria-hidden
                className="absolute top-1.5 -left-[1.6rem] size-2.5 rounded-full ring-4 ring-card"
                style={{ background: color }}
              />
              <p className="flex justify-between gap-3">
                <span className="min-w-0">{label}</span>
                {Boolean(amount) && (
                  <span
                    title={money(amount ?? 0)}
                    className="shrink-0 font-medium text-success tabular-nums"
                  >
                    {short(amount ?? 0)}
                  </span>
                )}
              </p>
              <p className="text-muted-foreground text-xs">{day(date)}</p>
            </li>
          ))}
        </ol>
      </Panel>
      <RoundHistory />
    </div>
  )
}
