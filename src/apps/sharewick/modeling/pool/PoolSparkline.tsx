import { Area, AreaChart, Tooltip, YAxis } from 'recharts'
import { useNotation } from '#core/ui/notation.ts'
import { CursorTooltip } from './CursorTooltip.tsx'
import type { PoolSeriesPoint } from './poolRunway.ts'

interface PoolSparklineProps {
  data: readonly PoolSeriesPoint[]
  authorized: number
  ariaLabel: string
}

const size = { width: 96, height: 24 }

/** How a pool filled up, against all that it holds. */
export function PoolSparkline({ data, authorized, ariaLabel }: PoolSparklineProps) {
  const { locale } = useNotation()
  if (data.length === 0 || authorized <= 0) {
    return <span role="img" aria-label={ariaLabel} className="inline-block" style={size} />
  }
  const moves = data.some(({ granted }) => granted !== data[0]?.granted)
  const count = (value: number) => value.toLocaleString(locale)
  const describe = ({ granted, available }: Partial<PoolSeriesPoint>) =>
    `${count(granted ?? 0)} granted · ${count(available ?? Math.max(0, authorized - (granted ?? 0)))} avail`
  return (
    <span role="img" aria-label={ariaLabel} title={ariaLabel} className="inline-block align-middle">
      <AreaChart
        {...size}
        data={data as PoolSeriesPoint[]}
        margin={{ top: 2, right: 0, bottom: 2, left: 0 }}
        accessibilityLayer={false}
      >
        <YAxis hide domain={[0, authorized]} />
        <Tooltip
          cursor={false}
          isAnimationActive={false}
          content={
            <CursorTooltip<{ payload?: PoolSeriesPoint }>
              render={([entry]) => (
                <span className="tabular-nums">{describe(entry?.payload ?? {})}</span>
              )}
            />
          }
        />
        <Area
          type="monotone"
          dataKey="granted"
          stroke="var(--chart-1)"
          strokeWidth={moves ? 1.75 : 1}
          strokeDasharray={moves ? undefined : '3 3'}
          fill="var(--chart-1)"
          fillOpacity={0.14}
          dot={false}
          isAnimationActive={false}
        />
      </AreaChart>
    </span>
  )
}
