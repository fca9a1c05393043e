/*
 * Breaks a campaign's clicks down by hour, device, browser and country. The hours come from the
 * engagement rows the caller passes in, the rest from a device query made here. If that query has
 * no clicked rows, nothing is drawn, not even the hours.
 */
import { useQuery } from '@tanstack/react-query'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { percent } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { devicesOf } from '../figures/parts/figureQueries.ts'
import { BarList, count } from '../figures/parts/pieces.tsx'
import { countryName, normaliseDevice } from '../figures/times/timeRules.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { clicksByHour, hourLabel } from './engagement.ts'

/**
 * The type is borrowed from clicksByHour, so the two can't drift apart.
 */
interface ClickMapProps {
  campaignId: string
  counts: Parameters<typeof clicksByHour>[0]
}

/** With what, where and when the links of a campaign were pressed. */
export function ClickMap({ campaignId, counts }: ClickMapProps) {
  const { workspaceId } = useMarketing()
  const { data = [] } = useQuery(devicesOf(workspaceId, undefined, [campaignId]))
  // The filter makes a new array, so sorting it leaves the cached query data in its order.
  const clicked = data.filter(({ clicks }) => clicks > 0).sort((a, b) => b.clicks - a.clicks)
  if (clicked.length === 0) return null
  const hours = clicksByHour(counts)
  const most = Math.max(...hours)
  // Percentages are taken over all rows of a kind before the list is cut. With 60, 30 and 10
  // clicks and room for two, the list shows 60% and 30%, not shares of 90. The cut keeps the
  // largest, since the rows are already sorted.
  const itemsOf = (kind: string, nameOf: (name: string) => string, longest: number) => {
    const own = clicked.filter((each) => each.kind === kind)
    const all = sum(own.map(({ clicks }) => clicks))
    return own.slice(0, longest).map(({ name, clicks }) => ({
      id: name,
      label: nameOf(name),
      value: clicks,
      text: `${count(clicks)} (${percent(clicks, all)}%)`,
    }))
  }
  // The hourly chart needs at least one click in some hour. When two hours tie, indexOf names the
  // earlier one.
  return (
    <>
      {most > 0 && (
        <ChartCard
          title="Clicks by hour"
          description={`Most at ${hourLabel(hours.indexOf(most))}m`}
          kind="bar"
          data={hours.map((clicks, hour) => ({ hour: hourLabel(hour), clicks }))}
          xKey="hour"
          series={[{ key: 'clicks', label: 'Clicks' }]}
        />
      )}
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <BarList title="Clicked on" items={itemsOf('device', normaliseDevice, 10)} />
        <BarList title="Clicked with" items={itemsOf('browser', String, 6)} />
        <BarList
          title="Clicked in"
          items={itemsOf('country', countryName, 10)}
          className="sm:col-span-2"
        />
      </div>
    </>
  )
}
