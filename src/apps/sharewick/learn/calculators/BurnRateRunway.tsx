import { writeDay } from '#core/ui/dayText.ts'
import { addMonths, localToday } from '#lib/day.ts'
import { formatUsd } from '../figures.ts'
import { CalculatorSheet } from './kit/CalculatorSheet.tsx'
import { LabeledNumberInput, StatCard } from './kit/fundCalculatorKit.tsx'
import { useInputs } from './kit/useInputs.ts'

/** Beyond this nobody's forecast means anything. */
const farthest = 120
const monthsToRaise = 6

/** Whole months that the money covers; nothing when it never runs out. */
function runwayMonths(values: { cash: number; costs: number; revenue: number; growth: number }) {
  let { cash, revenue } = values
  for (let month = 0; month < farthest; month++) {
    cash += revenue - values.costs
    if (cash < 0) return month
    revenue *= 1 + values.growth / 100
  }
  return undefined
}

export function BurnRateRunwayCalc() {
  const [values, field] = useInputs({ cash: 3_000_000, costs: 190_000, revenue: 40_000, growth: 4 })
  const burn = values.costs - values.revenue
  const months = runwayMonths(values)
  const dayAfter = (count: number) => writeDay(addMonths(localToday(), count))
  return (
    <CalculatorSheet
      inputs={
        <>
          <LabeledNumberInput label="Cash in the bank $" step={50_000} {...field('cash')} />
          <LabeledNumberInput label="Costs a month $" step={5_000} {...field('costs')} />
          <LabeledNumberInput label="Revenue a month $" step={5_000} {...field('revenue')} />
          <LabeledNumberInput label="Revenue growth % a month" step={0.5} {...field('growth')} />
        </>
      }
      results={
        <>
          <StatCard
            label="Runway"
            value={months === undefined ? 'No end in sight' : `${months} months`}
            tone={months === undefined ? 'success' : months < 9 ? 'danger' : 'primary'}
            sub={months === undefined ? undefined : `Until ${dayAfter(months)}`}
          />
          <StatCard
            label="Burn rate"
            value={formatUsd(Math.max(0, burn))}
            sub={burn > 0 ? 'This month' : 'Revenue covers the costs'}
          />
          {months !== undefined && (
            <StatCard
              label="Start to raise by"
              value={months > monthsToRaise ? dayAfter(months - monthsToRaise) : 'Now'}
              tone={months > monthsToRaise ? 'default' : 'warning'}
              sub={`${monthsToRaise} months before the end`}
            />
          )}
        </>
      }
      note="Costs stay the same here. If you plan to hire, put in what the team will cost then."
    />
  )
}

export default BurnRateRunwayCalc
