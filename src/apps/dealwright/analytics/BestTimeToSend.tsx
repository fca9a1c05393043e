/*
 * Shows at which hour of which weekday mails are opened most, as a grid of tinted cells. The
 * database returns counts by hour, reckoned in the browser's time zone; computeSendGrid turns them
 * into rows of cells, the best cell, the highest rate and a total. The table, the note in the
 * heading and the legend are drawn from these. The panel stays away until enough mails were sent.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { computeSendGrid, type SendCell, type SendHour } from '#lib/deals/activityFigures.ts'
import { halfUp } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { Panel } from './Panel.tsx'

const days = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
/**
 * Seventeen hours, 6 to 22, read as 6am to 10pm. Cells are matched to them by position, so a row
 * of the grid must keep this order.
 */
const hours = Array.from({ length: 17 }, (_, i) => i + 6)
/**
 * The remainder is 0 at midnight and at noon, and `|| 12` mends that: 0 becomes 12am, 12 becomes
 * 12pm, 13 becomes 1pm.
 */
const hourText = (hour: number) => `${hour % 12 || 12}${hour < 12 ? 'am' : 'pm'}`
const swatches = [0.03, 0.2, 0.4, 0.6, 0.8, 1]
const teal = (opacity: number) => `rgb(13 148 136 / ${opacity})`

/** Counted by the database, which knows all mails; the hours are the reader's. */
const mailHours = (workspaceId: string) =>
  tableQuery<SendHour[]>({
    key: ['dealwright-mail-hours', workspaceId],
    tables: ['dealwright_email_sends'],
    read: async () => {
      const p_timezone = Intl.DateTimeFormat().resolvedOptions().timeZone
      const rows = await callDatabase('dealwright_mail_hours', {
        p_workspace_id: workspaceId,
        p_timezone,
      })
      // Makes sure the counts are numbers before computeSendGrid reckons with them.
      return rows.map((row) => ({ ...row, sent: Number(row.sent), opened: Number(row.opened) }))
    },
  })

/** When mails are opened most. Nothing until a few were sent. */
export function BestTimeToSend() {
  const { workspaceId = '', isSample } = useCrm()
  const { data } = useQuery({ ...mailHours(workspaceId), enabled: !isSample })
  // The fallback array is made inside the memo; outside, it would be new on each render and the
  // grid would be computed every time.
  const { grid, best, maxRate, total } = useMemo(() => computeSendGrid(data ?? [], hours), [data])
  if (total < 3) return null
  // An hour with mails starts at an opacity of 0.1, so it stands out from one without, which gets
  // a neutral grey. The rest grows with the rate relative to the best: a rate of 0.3 where the
  // highest is 0.6 gives 0.1 + 0.5 × 0.9 = 0.55.
  const lookOf = ({ sent, rate }: SendCell) => ({
    background: sent
      ? teal(0.1 + (rate / maxRate) * 0.9)
      : 'color-mix(in oklab, var(--foreground) 4%, transparent)',
  })
  return (
    <Panel
      title="Best Time to Send"
      note={
        best.sent >= 2 && (
          <span className="text-success">
            {days[best.day]} {hourText(best.hour)} — {halfUp(best.rate * 100)}% open rate
          </span>
        )
      }
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
      <div tabIndex={0} className="overflow-x-auto">
        <table className="w-full min-w-[25rem] table-fixed border-separate border-spacing-0.5 text-xs">
          <thead>
            <tr>
              <td className="w-10" />
              {hours.map((hour, i) => (
                <th
                  key={hour}
                  scope="col"
                  className="overflow-visible whitespace-nowrap text-left font-normal text-muted-foreground"
                >
                  {i % 2 === 0 ? hourText(hour) : <span className="sr-only">{hourText(hour)}</span>}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {grid.map((row, day) => (
              <tr key={days[day]}>
                <th scope="row" className="text-left font-normal text-muted-foreground">
                  {days[day]}
                </th>
                {row.map((cell, i) => {
                  const hour = hours[i]!
                  // The same threshold as for the note in the heading, so that outline and note
                  // appear together. One lucky mail would otherwise count as a rate of 100%.
                  const isBest = best.sent >= 2 && best.day === day && best.hour === hour
                  // Serves as tooltip and as hidden text, since colour alone tells a screen reader
                  // nothing. The rate is a fraction: 0.4 is written as 40%.
                  const text = `${days[day]} ${hourText(hour)}: ${cell.sent} sent, ${cell.opened} opened (${halfUp(cell.rate * 100)}%)`
                  return (
                    <td
                      key={hour}
                      title={text}
                      style={lookOf(cell)}
                      className={`h-6 rounded-xs ${isBest ? 'outline-2 outline-success' : ''}`}
                    >
                      <span className="sr-only">{text}</span>
                    </td>
                  )
                })}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
      <p className="flex items-center justify-end gap-1 text-muted-foreground text-xs">
        Low
        {swatches.map((level, i) => (
          <span
            key={level}
            aria-hidden
            className="size-3 rounded-xs"
            style={{ background: teal(i === 0 ? 0.03 : 0.1 + level * 0.9) }}
          />
        ))}
        High
      </p>
    </Panel>
  )
}
