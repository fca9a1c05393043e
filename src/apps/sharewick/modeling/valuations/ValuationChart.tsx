import {
  Area,
  CartesianGrid,
  ComposedChart,
  Line,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts'
import { tick } from '#core/ui/chartLook.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useFigures } from '../../parts/useFigures.ts'
import { Change } from './Change.tsx'
import { methodologyLabel } from './methodologies.ts'
import { SafeHarborChip } from './SafeHarborChip.tsx'
import type { ShownValuation, TimelinePoint } from './valuationSeries.ts'

interface ValuationChartProps {
  points: TimelinePoint[]
  valuations: ShownValuation[]
}

/** What a share was worth over time, with the prices of the rounds beside it. */
export default function ValuationChart({ points, valuations }: ValuationChartProps) {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  const byId = new Map(valuations.map((valuation) => [valuation.id, valuation]))
  const data = points.map((point) => ({ ...point, at: Date.parse(point.date) }))
  const day = (at: number) => format.formatDate(new Date(at).toISOString().slice(0, 10))
  return (
    <ResponsiveContainer>
      <ComposedChart
        accessibilityLayer={false}
        data={data}
        margin={{ top: 8, right: 24, bottom: 0, left: 0 }}
      >
        <CartesianGrid
          vertical={false}
          stroke="var(--muted-foreground)"
          strokeDasharray="3 3"
          strokeOpacity={0.4}
        />
        <XAxis
          dataKey="at"
          type="number"
          scale="time"
          domain={['dataMin', 'dataMax']}
          ticks={data.map(({ at }) => at)}
          tick={tick}
          tickLine={false}
          tickFormatter={day}
          axisLine={{ stroke: 'var(--border)' }}
        />
        <YAxis
          width={64}
          tick={tick}
          tickLine={false}
          axisLine={false}
          tickFormatter={(value) => formatPrice(value)}
        />
        <Tooltip
          isAnimationActive={false}
          content={({ active, payload }) => {
            const valuation = active && byId.get(payload?.[0]?.payload.id)
            return valuation && <ValuationTip valuation={valuation} />
          }}
        />
        <Area
          dataKey="fmv"
          type="stepAfter"
          stroke="var(--chart-1)"
          strokeWidth={2}
          fill="var(--chart-1)"
          fillOpacity={0.14}
          dot={{ r: 3, fill: 'var(--chart-1)', fillOpacity: 1 }}
          isAnimationActive={false}
        />
        <Line
          dataKey="roundPrice"
          stroke="none"
          dot={{ r: 4, fill: 'var(--card)', stroke: 'var(--chart-2)', strokeWidth: 2 }}
          isAnimationActive={false}
        />
      </ComposedChart>
    </ResponsiveContainer>
  )
}

function ValuationTip({ valuation }: { valuation: ShownValuation }) {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  const {
    expiry_date: expiry,
    total_equity_value: equityValue,
    valuation_firm: appraiser,
    deltaPct,
    sh,
  } = valuation
  const lines = [
    ['Method', methodologyLabel(valuation.methodology)],
    ['Appraiser', appraiser],
    ['Equity value', equityValue && format.formatCurrency(equityValue)],
    ['Expiry', expiry && `${format.formatDate(expiry)} (${sh.daysToExpiry}d)`],
    ['vs prior', deltaPct !== undefined && <Change key="change" percent={deltaPct} signed />],
  ] as const
  return (
    <div className="rounded-lg border bg-popover px-3 py-2 text-xs shadow-popover">
      <p className="flex justify-between gap-4 text-muted-foreground">
        {format.formatDate(valuation.valuation_date)}
        {valuation.is_active && <span className="text-success">● Active</span>}
      </p>
      <p className="my-1 font-semibold text-sm tabular-nums">
        {formatPrice(valuation.fmv_per_share)} /share
      </p>
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-0.5">
        {lines.map(
          ([label, value]) =>
            value && (
              <div key={label} className="contents">
                <dt className="text-muted-foreground">{label}</dt>
                <dd className="text-right tabular-nums">{value}</dd>
              </div>
            ),
        )}
      </dl>
      <p className="mt-1.5">
        <SafeHarborChip status={sh} />
      </p>
    </div>
  )
}
