import { useState } from 'react'
import { Link } from 'react-router'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { periodSubtitle, type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { sheetFromRows } from '#lib/reports/workbook.ts'
import { combineQueries } from '../kit/combineQueries.ts'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage, type ReportSpec } from '../kit/ReportPage.tsx'
import { ReportEmptyMessage } from '../kit/reportStates.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { useBreakdown } from './breakdownQuery.ts'

interface BilledVendor {
  contactId: string
  name: string
  taxId: string | null
  total: number
  bills: number
}

const threshold1099 = 600

/** What each vendor billed, and whom the tax office asks about. */
export function useTaxCompliance(period: ReportPeriod) {
  const query = useBreakdown<BilledVendor[]>(
    'fiscora-tax-compliance',
    'ledgra_billed_vendors',
    ['ledgra_bills', 'ledgra_contacts'],
    period,
  )
  return combineQueries([query], (vendors) => ({
    vendors,
    vendors1099: vendors.filter(({ total }) => total >= threshold1099),
    missingTaxId: vendors.filter(({ taxId }) => !taxId),
    threshold1099,
  }))
}

const forms = {
  1099: {
    label: '1099-NEC (US)',
    description: 'Vendors ≥ $600',
    rows: 'vendors1099',
    note: `Vendors with total payments ≥ $${threshold1099} in the period.`,
  },
  w9: {
    label: 'W-9 (US)',
    description: 'Missing tax IDs',
    rows: 'missingTaxId',
    note: 'Vendors paid in the period with no tax ID on file.',
  },
  form16: { label: 'Form 16 (IN)', description: 'Payroll TDS — coming soon' },
  tds: {
    label: 'TDS (IN)',
    description: 'Vendor TDS deductions',
    rows: 'vendors',
    note: undefined,
  },
} as const
type Form = keyof typeof forms

export default function TaxComplianceReport() {
  const { range, setRange } = useReportPeriod()
  const [key, setKey] = useState<`${Form}`>('1099')
  const query = useTaxCompliance(range)
  const period = tidyPeriod(range)
  const form = forms[key]

  const choice = (
    <OptionCardPicker
      aria-label="Form"
      columns={4}
      options={(Object.keys(forms) as `${Form}`[]).map((value) => ({
        value,
        label: forms[value].label,
        description: forms[value].description,
      }))}
      value={key}
      onChange={setKey}
    />
  )
  if (!('rows' in form)) {
    return (
      <>
        {choice}
        <ReportEmptyMessage message="Form 16 generation requires payroll data." />
        <p className="text-center">
          <Link to="/fiscora/pay-runs/year-end" className="text-primary hover:underline">
            Year-end forms of your pay runs
          </Link>
        </p>
      </>
    )
  }
  return (
    <>
      {choice}
      <ReportPage
        query={query}
        controls={<ReportPeriodPicker value={range} onChange={setRange} />}
        emptyText="No qualifying vendors in this period"
        csv={(data) => ({
          filename: `tax-${key}.csv`,
          rows: data[form.rows],
          first: ['name', 'taxId', 'total', 'bills'],
        })}
        report={(data): ReportSpec => {
          const vendors = data[form.rows]
          const sheet = sheetFromRows(
            form.label,
            [
              { header: 'Vendor', width: 36 },
              { header: 'Tax ID', width: 18 },
              { header: 'Bills', kind: 'qty' },
              { header: 'Total Paid', kind: 'money' },
            ],
            vendors.map(({ name, taxId, bills, total }) => [
              name,
              taxId ?? 'MISSING',
              bills,
              total,
            ]),
            { totalRow: true, ...(form.note && { note: form.note }) },
          )
          return {
            filename: `tax-compliance-${key}-${period.to ?? 'all'}`,
            title: `Tax Compliance — ${form.label}`,
            subtitle: periodSubtitle(period.from, period.to),
            sheets: [
              {
                ...sheet,
                rows: sheet.rows.map((row, i) => {
                  const vendor = vendors[i]
                  if (!vendor) return row
                  const { contactId, name, taxId } = vendor
                  return {
                    ...row,
                    tones: taxId ? [] : [undefined, 'bad'],
                    behind: {
                      label: name,
                      kind: 'bill',
                      period,
                      where: { contact_id: contactId, valid: true },
                    },
                  }
                }),
              },
            ],
          }
        }}
      />
    </>
  )
}
