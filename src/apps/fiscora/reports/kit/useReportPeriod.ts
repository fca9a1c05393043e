import { useState } from 'react'
import { type ReportPeriod, resolveReportPeriod } from '#lib/reports/period.ts'

/** Where the reports of a period start. */
export const defaultReportPeriod = (): ReportPeriod =>
  resolveReportPeriod({ preset: 'last_12_months' })

/** What was chosen last, so that the next report and the way back from an entry show the same days. */
let chosen: ReportPeriod | undefined

export function useReportPeriod(initial: () => ReportPeriod = defaultReportPeriod) {
  const [range, setRange] = useState(() => chosen ?? initial())
  return {
    range,
    setRange: (next: ReportPeriod) => {
      chosen = next
      setRange(next)
    },
  }
}
