import { total } from '#lib/reports/balances.ts'
import { periodSubtitle, type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { combineQueries } from '../kit/combineQueries.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportStatTile } from '../kit/ReportCard.tsx'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import type { ReportRow } from '../kit/ReportSheet.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { useBreakdown } from './breakdownQuery.ts'

interface TaxByRate {
  id: string | null
  name: string
  rate: number
  region: string | null
  outputBase: number
  outputTax: number
  inputBase: number
  inputTax: number
}

/** The tax on the invoices and bills of a period, by its rate. */
export function useTaxReturnSummary(period: ReportPeriod) {
  const query = useBreakdown<TaxByRate[]>(
    'fiscora-tax-returns',
    'ledgra_tax_by_rate',
    ['ledgra_invoices', 'ledgra_bills', 'ledgra_tax_rates'],
    period,
  )
  return combineQueries([query], (rows) => {
    const totalOutput = total(rows.map(({ outputTax }) => outputTax))
    const totalInput = total(rows.map(({ inputTax }) => inputTax))
    return { rows, totalOutput, totalInput, netPayable: total([totalOutput, -totalInput]) }
  })
}

export default function TaxSummaryReport() {
  const { money } = useFinanceFormats()
  const { range, setRange } = useReportPeriod()
  const period = tidyPeriod(range)
  return (
    <ReportPage
      query={useTaxReturnSummary(range)}
      controls={<ReportPeriodPicker value={range} onChange={setRange} />}
      emptyText="No taxed sales or purchases in this period"
      summary={({ totalOutput, totalInput, netPayable }) => (
        <div className="grid shrink-0 grid-cols-3 max-sm:grid-cols-2 gap-3">
          <ReportStatTile label="Tax on sales" value={money(totalOutput)} />
          <ReportStatTile label="Tax on purchases" value={money(totalInput)} />
          <ReportStatTile label="Net payable" value={money(netPayable)} />
        </div>
      )}
      csv={({ rows }) => ({
        filename: 'tax-summary.csv',
        rows,
        first: ['name', 'rate', 'region', 'outputBase', 'outputTax', 'inputBase', 'inputTax'],
      })}
      report={({ rows }) => ({
        filename: `tax-summary-${period.to ?? 'all'}`,
        title: 'Tax Summary',
        subtitle: periodSubtitle(period.from, period.to),
        sheets: [
          {
            name: 'Tax Summary',
            columns: [
              { header: 'Tax', width: 30 },
              { header: 'Rate', kind: 'percent' },
              { header: 'Region', width: 14 },
              { header: 'Sales', kind: 'money' },
              { header: 'Tax on Sales', kind: 'money' },
              { header: 'Purchases', kind: 'money' },
              { header: 'Tax on Purchases', kind: 'money', width: 18 },
            ],
            rows: [
              ...rows.map((row): ReportRow => {
                const behind = (kind: 'invoice' | 'bill'): Drill => ({
                  label: row.name,
                  kind,
                  period,
                  where: { tax_rate_id: row.id, valid: true },
                })
                return {
                  kind: 'data',
                  cells: [
                    row.name,
                    row.rate,
                    row.region,
                    row.outputBase,
                    row.outputTax,
                    row.inputBase,
                    row.inputTax,
                  ],
                  behind: [
                    undefined,
                    undefined,
                    undefined,
                    behind('invoice'),
                    undefined,
                    behind('bill'),
                  ],
                }
              }),
              { kind: 'total', cells: ['Total'], autoSum: true },
            ],
            note: 'From invoices and bills alone, without void ones. Tax returns also count credit notes, expenses and journal entries.',
          },
        ],
      })}
    />
  )
}
