import { Card } from '../Card.tsx'
import { Funnel } from '../Funnel.tsx'
import { Gauge } from '../Gauge.tsx'
import { HeatGrid } from '../HeatGrid.tsx'
import { Radar } from '../Radar.tsx'

const axes = ['Reach', 'Engagement', 'Delivery', 'Clicks'].map((label) => ({ label, most: 100 }))
const shapes = [
  { name: 'Spring news', values: [90, 60, 95, 40] },
  { name: 'Average', values: [50, 50, 90, 50] },
  { name: 'Industry', values: [60, 40, 80, 30], color: 'var(--muted-foreground)', isDashed: true },
]
const stages = [
  { label: 'Sent', count: 1000, pct: 100, dropoff: 0 },
  { label: 'Delivered', count: 950, pct: 95, dropoff: 5 },
  { label: 'Opened', count: 300, pct: 30, dropoff: 68.4 },
]
const weeks = ['Mon', 'Tue', 'Wed'].map((label, day) => ({
  label,
  values: Array.from({ length: 8 }, (_, hour) => (hour === 7 ? undefined : ((day + 2) * hour) % 9)),
}))

/** The charts that are drawn by hand; those of the chart library stand among the screens. */
export default function Charts() {
  return (
    <div className="grid grid-cols-2 items-start gap-6">
      <Card className="flex justify-around">
        {[92, 55, 12, null].map((score) => (
          <Gauge key={score} label="Reputation" score={score} />
        ))}
      </Card>
      <Card>
        <Funnel stages={stages} />
      </Card>
      <Card>
        <Radar label="Campaigns" axes={axes} shapes={shapes} />
      </Card>
      <Card className="flex flex-col gap-6">
        <HeatGrid
          label="Opens"
          columns={['9a', '10a', '11a', '12p', '1p', '2p', '3p', '4p']}
          rows={weeks}
          describe={(row, column) => `${weeks[row]?.label}: ${weeks[row]?.values[column]}`}
        />
        <HeatGrid
          label="Opens in figures"
          columns={['9a', '10a', '11a', '12p', '1p', '2p', '3p', '4p']}
          rows={weeks}
          describe={(row, column) => `${weeks[row]?.label}: ${weeks[row]?.values[column]}`}
          write={String}
        />
      </Card>
    </div>
  )
}
