/*
 * Draws two views of the week by weekday and hour: SendTimes shows when mail was opened, and
 * Windows how mails did by the hour in which they were sent. Both get their cells through useWeek,
 * let timeRules do the reckoning and lay the result out in a HeatGrid. They share `hours`, `week`
 * and `columns`, which fix the layout of that grid. The grid speaks of rows by position, so a row
 * has to go through `week` to become a weekday.
 */
import { useQuery } from '@tanstack/react-query'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { HeatGrid } from '#core/ui/HeatGrid.tsx'
import { counted } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useMarketing } from '../../parts/useMarketing.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { countsBy } from '../parts/figureQueries.ts'
import { BarList, count, NothingSent } from '../parts/pieces.tsx'
import {
  engagementWindows,
  hourName,
  openingTimes,
  type WeekHour,
  weekdays,
  windowInsights,
} from './timeRules.ts'

/**
 * Each position equals its hour, so a column's index can be used as the hour itself.
 */
const hours = Array.from({ length: 24 }, (_, hour) => hour)
/** From Monday on. */
const week = [1, 2, 3, 4, 5, 6, 0]
/**
 * Names every third hour and leaves the others blank. There have to be 24 entries, or the names
 * would stand over the wrong columns.
 */
const columns = hours.map((hour) =>
  hour % 3 === 0 ? hourName(hour).toLowerCase().replace(' ', '') : '',
)

/**
 * The cast states what rows counted by 'hour' look like; nothing checks it at run time. The rest
 * of the query passes through unchanged, so that QueryView can use it.
 */
const useWeek = (days: number) => {
  const { workspaceId } = useMarketing()
  const query = useQuery(countsBy(workspaceId, 'hour', days))
  return { ...query, data: query.data as WeekHour[] | undefined }
}

/** When people open their mail, whatever was sent then. */
export default function SendTimes() {
  // The 30 is repeated in the text under "Based on"; change both together.
  const query = useWeek(30)
  return (
    <QueryView query={query} empty={<NothingSent />}>
      {(cells) => {
        const times = openingTimes(cells)
        // An hour without a cell counts as 0 opens, so the grid has a value in every place.
        const opensAt = (weekday: number, hour: number) =>
          cells.find((cell) => cell.weekday === weekday && cell.hour === hour)?.opens ?? 0
        // The first slot is labelled as the most opened and the rest follow as "Then", so the
        // order from openingTimes is what readers see. `times.days` is indexed by weekday number
        // with Sunday at 0, and going through `week` makes the chart start on Monday.
        return (
          <>
            <FigureRow>
              {times.slots.map(({ weekday, hour, opens, confidence }, place) => (
                <Figure
                  key={`${weekday} ${hour}`}
                  label={place === 0 ? 'Most opened' : 'Then'}
                  value={`${weekdays[weekday]} ${hourName(hour)}`}
                  detail={`${counted(opens, 'open')} · ${confidence} confidence`}
                />
              ))}
              <Figure
                label="Based on"
                value={times.quality}
                detail={`${counted(times.total, 'open')} in 30 days`}
              />
            </FigureRow>
            <Card>
              <h2 className="mb-3 font-medium">Opens, by your clock</h2>
              <HeatGrid
                label="Opens by weekday and hour"
                columns={columns}
                rows={week.map((weekday) => ({
                  label: weekdays[weekday]!,
                  values: hours.map((hour) => opensAt(weekday, hour)),
                }))}
                describe={(row, hour) =>
                  `${weekdays[week[row]!]} ${hourName(hour)}: ${counted(opensAt(week[row]!, hour), 'open')}`
                }
              />
            </Card>
            <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
              <ChartCard
                title="By hour"
                kind="bar"
                data={times.hours.map((opens, hour) => ({ hour, opens }))}
                xKey="hour"
                series={[{ key: 'opens', label: 'Opens' }]}
                hideLegend
              />
              <ChartCard
                title="By day"
                kind="bar"
                data={week.map((day) => ({ day: weekdays[day], opens: times.days[day] }))}
                xKey="day"
                series={[{ key: 'opens', label: 'Opens' }]}
                hideLegend
              />
            </div>
            <p className="text-muted-foreground text-xs">
              People open most soon after a mail comes. Which hour to send in, “Engagement Windows”
              says.
            </p>
          </>
        )
      }}
    </QueryView>
  )
}

/** Which hours suit, judged by the mails that were sent in them. */
export function Windows() {
  // The 90 is repeated in the badge beside the heading; change both together.
  const query = useWeek(90)
  return (
    <QueryView query={query} empty={<NothingSent />}>
      {(cells) => {
        const windows = engagementWindows(cells)
        // Undefined where an hour has no cell, unlike opensAt in SendTimes, which answers 0.
        const at = (weekday: number, hour: number) =>
          windows.cells.find((cell) => cell.weekday === weekday && cell.hour === hour)
        // Makes bars for the best and the worst hours, in the order given. The bar's length is the
        // open rate, not the score that colours the grid. Weekday and hour together serve as the
        // id, since either alone would repeat.
        const lines = (list: typeof windows.best) =>
          list.map((cell) => ({
            id: `${cell.weekday} ${cell.hour}`,
            label: `${weekdays[cell.weekday]} ${hourName(cell.hour)}`,
            value: cell.openRate,
            text: `${cell.openRate}% opened · ${cell.clickRate}% clicked · ${count(cell.sent)} sent`,
          }))
        // An hour in which nothing was sent is given as undefined, not 0, to keep it apart from an
        // hour that did badly. `most` fixes the top of the scale at 100, so colours don't depend
        // on the best hour found.
        return (
          <>
            <AdviceList advice={windowInsights(windows)} />
            <Card>
              <h2 className="mb-3 flex items-center justify-between font-medium">
                How mails do by the hour in which they were sent <Badge>90 days</Badge>
              </h2>
              <HeatGrid
                label="Scores by weekday and hour of sending"
                columns={columns}
                rows={week.map((weekday) => ({
                  label: weekdays[weekday]!,
                  values: hours.map((hour) =>
                    at(weekday, hour)?.sent ? at(weekday, hour)?.score : undefined,
                  ),
                }))}
                most={100}
                describe={(row, hour) => {
                  // Row 0 is `week[0]`, which is 1 for Monday, and row 6 is 0 for Sunday.
                  const cell = at(week[row]!, hour)
                  // Tells the open rate and the number sent, though the cell's value is the score.
                  // An hour without a cell reads 0% of 0.
                  return `${weekdays[week[row]!]} ${hourName(hour)}: ${cell?.openRate ?? 0}% of ${count(cell?.sent ?? 0)} opened`
                }}
              />
            </Card>
            <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
              <BarList title="Best hours" items={lines(windows.best)} />
              <BarList title="Worst hours" items={lines(windows.worst)} />
            </div>
            <p className="text-muted-foreground text-xs">
              Hours with fewer than 50 mails are not judged.
            </p>
          </>
        )
      }}
    </QueryView>
  )
}
