import { notWorkedOut, type PayrollTaxTable, taxTableNotes } from '#lib/payroll/taxTables.ts'
import type { WholePayRun } from './payRuns.ts'

/** What whoever approves a pay run should know of its figures. */
export function notesOn(run: WholePayRun, tables: readonly PayrollTaxTable[]): string[] {
  const notes = taxTableNotes(run.country, run.payment_date, tables)
  if (run.lines.some(({ source }) => source?.includes('state-default'))) {
    notes.push('State tax is approximate: one rate for each state, until you enter its own.')
  }
  return [...notes, ...(notWorkedOut[run.country] ?? [])]
}
