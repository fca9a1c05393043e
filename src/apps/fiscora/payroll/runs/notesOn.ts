import { type PayrollTaxTable, taxTableNotes } from '#lib/payroll/taxTables.ts'
import type { WholePayRun } from './payRuns.ts'

/** What whoever approves a pay run should know of its figures. */
export function notesOn(run: WholePayRun, tables: readonly PayrollTaxTable[]): string[] {
  const notes = taxTableNotes(run.country, run.payment_date, tables)
  if (run.lines.some(({ source }) => source?.includes('state-default'))) {
    notes.push('State tax is approximate: one rate for each state, until you enter its own.')
  }
  if (run.country === 'US' || run.country === 'UK') {
    const share = run.country === 'US' ? 'Social Security and Medicare' : 'National Insurance'
    notes.push(`The company’s own share of ${share} is not worked out here.`)
  }
  return notes
}
