import { readDay } from '../../day.ts'

interface ReconciliationIssue {
  code: string
  message: string
}

interface ReconciliationDraft {
  bank_account_id?: string | null
  period_start?: string | null
  period_end?: string | null
  opening_balance?: number | string | null
  closing_balance?: number | string | null
}

const issue = (code: string, message: string): ReconciliationIssue => ({ code, message })
const isDay = (text: string) => text.length === 10 && readDay(text) !== undefined
const isNumber = (value: unknown) => value == null || Number.isFinite(Number(value))

/** Everything that keeps a report from being made. */
export function validateReconciliationDraft(draft: ReconciliationDraft): ReconciliationIssue[] {
  const { period_start: start, period_end: end } = draft
  const issues: ReconciliationIssue[] = []
  if (!draft.bank_account_id) issues.push(issue('missing_account', 'Bank account is required'))
  for (const [day, code, label] of [
    [start, 'missing_period_start', 'Period start'],
    [end, 'missing_period_end', 'Period end'],
  ] as const) {
    if (!day) issues.push(issue(code, `${label} is required`))
    else if (!isDay(day)) issues.push(issue(code, `${label} must be YYYY-MM-DD`))
  }
  if (start && end && isDay(start) && isDay(end) && end < start) {
    issues.push(issue('invalid_period', 'Period end must be on or after period start'))
  }
  if (!isNumber(draft.opening_balance)) {
    issues.push(issue('invalid_opening', 'Opening balance must be a number'))
  }
  if (!isNumber(draft.closing_balance)) {
    issues.push(issue('invalid_closing', 'Closing balance must be a number'))
  }
  return issues
}

type SignOffCheck =
  | { ok: true }
  | { ok: false; reason: 'not_draft' }
  | { ok: false; reason: 'difference_exceeds_tolerance'; difference: number }
  | { ok: false; reason: 'has_unreconciled_transactions'; unreconciledCount: number }

export function checkReconciliationSignOff(report: {
  status: string
  difference: number
  txns: readonly { reconciled: boolean }[]
  tolerance?: number
}): SignOffCheck {
  if (report.status !== 'draft') return { ok: false, reason: 'not_draft' }
  // Floating point may make a little more of a cent.
  if (Math.abs(report.difference) > (report.tolerance ?? 0.01) + 1e-9) {
    return { ok: false, reason: 'difference_exceeds_tolerance', difference: report.difference }
  }
  const unreconciledCount = report.txns.filter(({ reconciled }) => !reconciled).length
  if (unreconciledCount) {
    return { ok: false, reason: 'has_unreconciled_transactions', unreconciledCount }
  }
  return { ok: true }
}

export function describeSignOffCheck(check: SignOffCheck): string {
  if (check.ok) return 'Ready to sign off'
  switch (check.reason) {
    case 'not_draft':
      return 'Only draft reports can be signed off — reopen first'
    case 'difference_exceeds_tolerance':
      return `Difference of ${check.difference.toFixed(2)} exceeds tolerance`
    case 'has_unreconciled_transactions':
      return `${check.unreconciledCount} transaction(s) still unreconciled in the period`
    default:
      return 'Cannot sign off'
  }
}

const megabyte = 1_048_576
const statementLimit = 25 * megabyte
const statementTypes = /^(application\/pdf|image\/(png|jpe?g|webp|hei[cf]))$/
const statementNames = /\.(pdf|png|jpe?g|webp|hei[cf])$/

/** What is wrong with the bank's statement that goes with a sign-off. */
export function validateStatementFile(
  file?: { name: string; size: number; type: string } | null,
): ReconciliationIssue[] {
  if (!file) return [issue('missing_file', 'Pick a statement file')]
  const issues: ReconciliationIssue[] = []
  if (file.size <= 0) issues.push(issue('empty', 'Statement file is empty'))
  if (file.size > statementLimit) {
    const size = (file.size / megabyte).toFixed(1)
    issues.push(issue('too_large', `Statement is ${size} MB — limit is 25 MB`))
  }
  if (!statementTypes.test(file.type) && !statementNames.test(file.name.toLowerCase())) {
    const message = 'Use a PDF or image (PNG / JPG / WebP / HEIC) for the statement'
    issues.push(issue('unsupported_type', message))
  }
  return issues
}

const shortestReopenReason = 3

/** Whether a sealed report can be reopened, or why not. The database asks the same. */
export function checkReopenAllowed(report: {
  status: string
  hasActiveSignoff: boolean
  isAdmin: boolean
  reason: string
}): { ok: true } | { ok: false; message: string } {
  const refused = (message: string) => ({ ok: false, message }) as const
  if (!report.isAdmin) return refused('Only admins can reopen a sealed reconciliation')
  if (report.status !== 'signed_off' || !report.hasActiveSignoff) {
    return refused('Only signed-off reports can be reopened')
  }
  if (report.reason.trim().length < shortestReopenReason) {
    return refused(`A reason of at least ${shortestReopenReason} characters is required`)
  }
  return { ok: true }
}
