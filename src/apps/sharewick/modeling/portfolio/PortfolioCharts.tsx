import { useState } from 'react'
import {
  CartesianGrid,
  ResponsiveContainer,
  Scatter,
  ScatterChart,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { tick } from '#core/ui/chartLook.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { CursorTooltip } from '../pool/CursorTooltip.tsx'
import { SeriesTooltipContent } from '../pool/SeriesTooltipContent.tsx'
import type { PortfolioCompany, PortfolioStats } from './portfolioStats.ts'

interface PortfolioChartsProps {
  companies: readonly PortfolioCompany[]
  stats: PortfolioStats
  currencyOf: (companyId: string) => string
  /** An amount in short, in a currency. */
  shorten: (amount: number, currency: string) => string
}

interface Point {
  name: string
  raised: number
  valuation: number
}

/** Only amounts of one currency share an axis. */
export function PortfolioCharts({ companies, stats, currencyOf, shorten }: PortfolioChartsProps) {
  const [chosen, setChosen] = useState<string>()
  const priced = companies.filter(({ id }) => stats.get(id)?.totalRaised)
  const byCurrency = [...Map.groupBy(priced, ({ id }) => currencyOf(id))].sort(
    ([, a], [, b]) => b.length - a.length,
  )
  const [currency, own] = byCurrency.find(([code]) => code === chosen) ?? byCurrency[0] ?? []
  // One company beside nothing compares nothing.
  if (!currency || !own || priced.length < 2) return null

  const points = own.map(({ id, name }): Point => {
    const { totalRaised: raised = 0, latestValuation: valuation = 0 } = stats.get(id) ?? {}
    return { name, raised, valuation }
  })
  const write = (amount: number) => withoutEmptyDecimals(shorten(amount, currency))
  return (
    <div className="flex flex-col gap-3">
      {byCurrency.length > 1 && (
        <SegmentedControl
          label="Currency of the charts"
          options={byCurrency.map(([code]) => ({ value: code, label: code }))}
          value={currency}
          onValueChange={setChosen}
        />
      )}
      <div className="grid grid-cols-2 gap-3">
        <ChartCard
          title="Raised and worth"
          description="Priced rounds, and the latest post-money valuation"
          kind="bar"
          data={points.map((point) => ({ ...point }))}
          xKey="name"
          series={[
            { key: 'raised', label: 'Raised' },
            { key: 'valuation', label: 'Valuation' },
          ]}
          numberFormat={write}
        />
        <Card className="flex h-72 flex-col">
          <h2 className="font-medium">Worth for what was raised</h2>
          <p className="text-muted-foreground text-xs">
            The higher, the more each raised amount made
          </p>
          <div aria-hidden className="mt-3 min-h-0 flex-1">
            <RaisedAndWorth points={points} write={write} />
          </div>
        </Card>
      </div>
    </div>
  )
}

function RaisedAndWorth({ points, write }: { points: Point[]; write: (amount: number) => string }) {
  return (
    <ResponsiveContainer>
      <ScatterChart accessibilityLayer={false} margin={{ top: 8, right: 16, bottom: 0, left: 8 }}>
        <CartesianGrid stroke="var(--muted-foreground)" strokeDasharray="3 3" strokeOpacity={0.3} />
        <XAxis
          type="number"
          dataKey="raised"
          name="Raised"
          tick={tick}
          tickLine={false}
          axisLine={{ stroke: 'var(--border)' }}
          tickFormatter={write}
        />
        <YAxis
          type="number"
          dataKey="valuation"
          name="Valuation"
          width={56}
          tick={tick}
          tickLine={false}
          axisLine={false}
          tickFormatter={write}
        />
        <Tooltip
          cursor={false}
          isAnimationActive={false}
          content={
            <CursorTooltip<{ payload?: Point }>
              render={([entry]) => (
                <SeriesTooltipContent
                  label={entry?.payload?.name}
                  payload={[
                    {
                      name: 'Raised',
                      value: write(entry?.payload?.raised ?? 0),
                      color: 'var(--chart-1)',
                    },
                    {
                      name: 'Valuation',
                      value: write(entry?.payload?.valuation ?? 0),
                      color: 'var(--chart-2)',
                    },
                  ]}
                />
              )}
            />
          }
        />
        <Scatter data={points} fill="var(--chart-1)" isAnimationActive={false} />
      </ScatterChart>
    </ResponsiveContainer>
  )
}
