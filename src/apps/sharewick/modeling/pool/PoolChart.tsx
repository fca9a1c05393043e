import { Bar, BarChart, ResponsiveContainer, Tooltip, XAxis, YAxis } from 'recharts'
import { Legend } from '#core/ui/Bar.tsx'
import { CursorTooltip } from './CursorTooltip.tsx'
import { PoolUtilizationTooltip } from './PoolUtilizationTooltip.tsx'
import { poolColors } from './poolColors.ts'
import type { PoolUtilizationRow } from './poolUtilization.ts'
import type { PoolVestingRow } from './poolVesting.ts'
import { type SeriesEntry, SeriesTooltipContent } from './SeriesTooltipContent.tsx'

interface Part<Row> {
  key: string
  label: string
  color: string
  value: (row: Row) => number
}

const utilizationParts: Part<PoolUtilizationRow>[] = [
  {
    key: 'exercised',
    label: 'Exercised',
    color: poolColors.exercised,
    value: ({ exercised, granted }) => Math.min(exercised, granted),
  },
  {
    key: 'open',
    label: 'Granted',
    color: poolColors.granted,
    value: ({ exercised, granted }) => Math.max(0, granted - exercised),
  },
  {
    key: 'free',
    label: 'Available',
    color: poolColors.available,
    value: ({ available }) => available,
  },
]

const vestingParts: Part<PoolVestingRow>[] = [
  {
    key: 'vestedExercised',
    label: 'Vested, exercised',
    color: poolColors.vestedExercised,
    value: (row) => row.vestedExercised,
  },
  {
    key: 'vestedUnexercised',
    label: 'Vested, not exercised',
    color: poolColors.vestedUnexercised,
    value: (row) => row.vestedUnexercised,
  },
  {
    key: 'unvested',
    label: 'Unvested',
    color: poolColors.unvested,
    value: (row) => row.unvested,
  },
  {
    key: 'unknown',
    label: 'Vesting unknown',
    color: poolColors.unknown,
    value: (row) => row.unknown,
  },
  {
    key: 'free',
    label: 'Available',
    color: poolColors.available,
    value: ({ authorized, granted }) => Math.max(0, authorized - granted),
  },
]

const barHeight = 36

interface PartBarsProps<Row> {
  rows: readonly Row[]
  parts: Part<Row>[]
  tooltip: React.ReactElement
}

/** One bar per row, as long as the pool is large. */
function PartBars<Row extends { id: string; name: string; authorized: number }>({
  rows,
  parts,
  tooltip,
}: PartBarsProps<Row>) {
  // The parts get names of their own, so that a row keeps its figures for the tooltip.
  const data = rows.map((row) => ({
    ...row,
    ...Object.fromEntries(parts.map(({ key, value }) => [`part:${key}`, value(row)])),
  }))
  const shown = parts.filter(({ value }) => rows.some((row) => value(row) > 0))
  return (
    <div className="flex flex-col gap-2">
      <div aria-hidden style={{ height: rows.length * barHeight }}>
        <ResponsiveContainer>
          <BarChart
            accessibilityLayer={false}
            data={data}
            layout="vertical"
            margin={{ top: 0, right: 4, bottom: 0, left: 0 }}
          >
            <XAxis type="number" hide domain={[0, 'dataMax']} />
            <YAxis
              type="category"
              dataKey="name"
              width={148}
              tickLine={false}
              axisLine={false}
              tick={{ fontSize: 12, fill: 'var(--foreground)' }}
              tickFormatter={(name: string) => (name.length > 22 ? `${name.slice(0, 21)}…` : name)}
            />
            <Tooltip
              isAnimationActive={false}
              cursor={{ fill: 'var(--foreground)', fillOpacity: 0.04, stroke: 'none' }}
              content={tooltip}
            />
            {shown.map(({ key, label, color }) => (
              <Bar
                key={key}
                dataKey={`part:${key}`}
                name={label}
                stackId="whole"
                fill={color}
                barSize={14}
                isAnimationActive={false}
              />
            ))}
          </BarChart>
        </ResponsiveContainer>
      </div>
      <Legend parts={shown.map(({ key, label, color }) => ({ id: key, label, color, value: 0 }))} />
    </div>
  )
}

export const UtilizationChart = ({ rows }: { rows: readonly PoolUtilizationRow[] }) => (
  <PartBars
    rows={rows}
    parts={utilizationParts}
    tooltip={
      <CursorTooltip<{ payload?: PoolUtilizationRow }>
        render={(payload) => <PoolUtilizationTooltip active payload={payload} />}
      />
    }
  />
)

export const VestingChart = ({ rows }: { rows: readonly PoolVestingRow[] }) => (
  <PartBars
    rows={rows}
    parts={vestingParts}
    tooltip={
      <CursorTooltip<SeriesEntry>
        render={(payload, label) => <SeriesTooltipContent label={label} payload={payload} />}
      />
    }
  />
)
