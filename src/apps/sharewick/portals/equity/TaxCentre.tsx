import { Download } from 'lucide-react'
import { useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import type { PortalAnswer } from '#lib/equity/personEquity.ts'
import { sum } from '#lib/number.ts'
import { amountText, countText } from '../portalFormats.ts'
import { paysUsTax, summarizeTaxYear, taxSummaryCsv, taxYears, yearOf } from './taxSummary.ts'

/** One year's figures for the tax return. */
export function TaxCentre({ equity }: { equity: PortalAnswer }) {
  const years = taxYears(equity)
  // The latest year with anything to declare: in January that is the one that has just ended.
  const eventful = [...equity.vests, ...equity.exercises].map(({ date }) => yearOf(date) ?? 0)
  const [chosen, setYear] = useState(Math.max(...eventful))
  const year = years.includes(chosen) ? chosen : years[0]!
  if (equity.vests.length + equity.exercises.length === 0) return null
  const summary = summarizeTaxYear(equity, year)
  // Companies that never said where they are count as American, but not those that pay in yen.
  const isUs = equity.company.currency === 'USD' && paysUsTax(equity.company.region)
  const money = (amount: number) => amountText(amount, equity.company.currency)
  const lines = [
    ['Shares vested', countText(summary.sharesVested)],
    ['Options exercised', countText(summary.sharesExercised)],
    ...(isUs
      ? [
          ['ISO bargain element', money(summary.bargain.iso)],
          ['NSO bargain element', money(summary.bargain.nso)],
          ['AMT preference, 28% of ISO', money(summary.amtPreference)],
          ['Income tax at most, 37% of NSO', money(summary.incomeCeiling)],
          ['Long-term shares today', countText(summary.longTermToday)],
          ['Long-term within 90 days', countText(summary.longTermSoon)],
        ]
      : [['Gain when exercising', money(sum(Object.values(summary.bargain)))]]),
  ]
  return (
    <section className="flex flex-col gap-3">
      <div className="mt-2 flex items-center justify-between">
        <h2 className="font-semibold text-lg">Tax centre</h2>
        <select
          aria-label="Tax year"
          value={year}
          onChange={(event) => setYear(Number(event.target.value))}
          className="h-11 rounded-xl border bg-card px-3 text-lg tabular-nums"
        >
          {years.map((each) => (
            <option key={each}>{each}</option>
          ))}
        </select>
      </div>
      <div className="rounded-2xl border bg-card p-4">
        <dl className="flex flex-col divide-y">
          {lines.map(([label, value]) => (
            <div key={label} className="flex justify-between gap-4 py-2.5 text-base">
              <dt className="text-muted-foreground">{label}</dt>
              <dd className="font-medium tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
        <p className="mt-2 text-muted-foreground text-sm">
          {isUs
            ? 'Estimates of US federal tax. Ask an adviser before you act on them.'
            : 'What of it is taxed depends on where you live. Ask an adviser there.'}
        </p>
        <OutsideButton
          variant="secondary"
          className="mt-4 w-full"
          onClick={() =>
            saveTextFile(
              `tax-summary-${year}.csv`,
              taxSummaryCsv(equity.company.name, summary, isUs),
              'text/csv;charset=utf-8;',
            )
          }
        >
          <Download aria-hidden className="size-5" />
          Download {year}
        </OutsideButton>
      </div>
    </section>
  )
}
