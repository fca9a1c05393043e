import { draftChanges, type PayBasis } from '#lib/payroll/draft.ts'
import { changePayRunLines, type WholePayRun } from './payRuns.ts'

/** Brings a draft up to date. What was set by hand stays. */
export const workOutAgain = (run: WholePayRun, basis: PayBasis) =>
  changePayRunLines(run, draftChanges(run, basis), 'Worked out again')
