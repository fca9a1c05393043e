import { writeCsv } from '../csv.ts'
import { bookedDigits } from '../currency.ts'
import type { Day } from '../day.ts'
import type { ValidationIssue } from '../ledger/issue.ts'
import { roundTo } from '../number.ts'
import type { PostingLine } from './expensePosting.ts'

export interface ReimbursableExpense {
  id: string
  status: string
  payment_source: string
  submitted_by: string | null
  amount: number
  currency: string | null
  date: Day
  description: string | null
}

const upper = (currency: string | null | undefined) => (currency || 'USD').toUpperCase()

/** Whether an expense can be paid back in a run of this currency, and if not, why. */
export function checkReimbursementEligibility(
  expense: Pick<
    ReimbursableExpense,
    'status' | 'payment_source' | 'submitted_by' | 'amount' | 'currency'
  >,
  runCurrency: string | null | undefined,
) {
  const { status, payment_source, submitted_by, amount, currency } = expense
  const refuse = (reason: string, message: string) => ({ eligible: false, reason, message })
  if (status === 'reimbursed') return refuse('already_reimbursed', 'Already reimbursed')
  if (status !== 'approved') {
    return refuse('not_approved', 'Only approved expenses can be reimbursed')
  }
  if (payment_source !== 'personal_card') {
    return refuse('wrong_source', 'Only personal-card expenses are reimbursable')
  }
  if (!submitted_by) {
    return refuse('missing_employee', 'Missing submitter — cannot route reimbursement')
  }
  if (!(Number.isFinite(amount) && amount > 0)) {
    return refuse('non_positive_amount', 'Amount must be greater than zero')
  }
  if (upper(currency) !== upper(runCurrency)) {
    return refuse(
      'wrong_currency',
      `Expense currency ${currency} doesn't match run currency ${runCurrency}`,
    )
  }
  return { eligible: true, reason: 'ok', message: 'Eligible' }
}

interface Selection {
  runCurrency: string
  employeeIds?: readonly string[]
  minAmount?: number
  paidBy?: Day | null
}

/** The expenses that a run can pay, the oldest first. */
export const pickReimbursableExpenses = <Expense extends ReimbursableExpense>(
  expenses: readonly Expense[],
  { runCurrency, employeeIds = [], minAmount = 0, paidBy }: Selection,
): Expense[] =>
  expenses
    .filter(
      (expense) =>
        checkReimbursementEligibility(expense, runCurrency).eligible &&
        (employeeIds.length === 0 || employeeIds.includes(expense.submitted_by ?? '')) &&
        expense.amount >= minAmount &&
        !(paidBy && expense.date > paidBy),
    )
    .sort((a, b) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0))

interface RunInput {
  header: {
    payment_date?: Day | null
    currency?: string | null
    payment_method: string
    bank_account_id?: string | null
    notes?: string | null
  }
  lines: readonly { expense_id: string; employee_user_id?: string | null; amount: number }[]
  expenses: readonly ReimbursableExpense[]
}

export type RunIssue = ValidationIssue & { expense_id?: string }

export function validateReimbursementRun({ header, lines, expenses }: RunInput): RunIssue[] {
  const issues: RunIssue[] = []
  if (!header.payment_date) {
    issues.push({ code: 'missing_payment_date', message: 'Pick a payment date' })
  }
  if (!header.currency) issues.push({ code: 'missing_currency', message: 'Currency is required' })
  if (!['cheque', 'cash'].includes(header.payment_method) && !header.bank_account_id) {
    issues.push({ code: 'missing_bank_account', message: 'Select the bank account to pay from' })
  }
  if (lines.length === 0) {
    return [...issues, { code: 'no_lines', message: 'Add at least one expense' }]
  }
  const known = new Map(expenses.map((expense) => [expense.id, expense]))
  const seen = new Set<string>()
  for (const { expense_id, amount } of lines) {
    const report = (code: string, message: string) => issues.push({ code, message, expense_id })
    const expense = known.get(expense_id)
    const isDouble = seen.has(expense_id)
    seen.add(expense_id)
    if (isDouble) {
      report('duplicate_expense', 'Expense listed twice')
      continue
    }
    if (!expense) {
      report('expense_not_found', 'Expense missing from current data')
      continue
    }
    const { eligible, reason, message } = checkReimbursementEligibility(expense, header.currency)
    if (!eligible) {
      const name = (expense.description ?? '').slice(0, 40) || 'Expense'
      const code = reason === 'wrong_currency' ? reason : 'ineligible_expense'
      report(code, `${name}: ${message}`)
    } else if (!(Number.isFinite(amount) && amount > 0)) {
      report('negative_amount', 'Amount must be > 0')
      // Fractions of a cent are what floating point leaves over.
    } else if (amount - expense.amount > 0.01 + 1e-6) {
      report('over_amount', `Amount exceeds approved expense (${expense.amount.toFixed(2)})`)
    }
  }
  return issues
}

export interface ReimbursementGroup {
  employee_user_id: string
  employee_name: string
  total: number
  expense_count: number
  expense_ids: string[]
}

interface GroupedLine {
  expense_id: string
  amount: number
  employee_user_id: string | null
}

interface Profile {
  user_id: string
  display_name: string | null
  email: string | null
}

/** Dinars have thousandths; everything else is paid to the cent. */
const payoutDigits = (currency: string | undefined) => Math.max(2, bookedDigits(currency ?? 'USD'))

/** What each person gets from a run, the largest sum first. */
export function groupReimbursementsByEmployee(
  lines: readonly GroupedLine[],
  profiles: readonly Profile[],
  currency?: string,
): ReimbursementGroup[] {
  const digits = payoutDigits(currency)
  const people = new Map(profiles.map((profile) => [profile.user_id, profile]))
  const groups = new Map<string, ReimbursementGroup>()
  for (const { expense_id, amount, employee_user_id } of lines) {
    const id = employee_user_id || 'Unassigned'
    const person = people.get(id)
    const group = groups.get(id) ?? {
      employee_user_id: id,
      employee_name: person?.display_name?.trim() || person?.email?.trim() || 'Unknown employee',
      total: 0,
      expense_count: 0,
      expense_ids: [],
    }
    group.total = roundTo(group.total + roundTo(amount, digits), digits)
    group.expense_count += 1
    group.expense_ids.push(expense_id)
    groups.set(id, group)
  }
  return [...groups.values()].sort((a, b) => b.total - a.total)
}

interface RunPosting {
  payableAccountId: string | null | undefined
  bankAccountId: string | null | undefined
  groups: readonly ReimbursementGroup[]
  runNumber: string
  currency?: string
}

/** What paying a run posts, so that whoever pays sees it first. The database posts by the same rule. */
export function buildReimbursementPosting({
  payableAccountId,
  bankAccountId,
  groups,
  runNumber,
  currency,
}: RunPosting): { lines: PostingLine[]; total: number; errors: string[] } {
  const errors = [
    !payableAccountId && 'Missing 2300 Employee Reimbursements Payable account',
    !bankAccountId && 'Missing bank account for credit',
    groups.length === 0 && 'No employee groups to post',
  ].filter((error): error is string => Boolean(error))
  const digits = payoutDigits(currency)
  const paid = groups.filter(({ total }) => roundTo(total, digits) > 0)
  const total = paid.reduce((sum, group) => roundTo(sum + roundTo(group.total, digits), digits), 0)
  const lines = payableAccountId
    ? paid.map((group) => ({
        account_id: payableAccountId,
        debit: roundTo(group.total, digits),
        credit: 0,
        description: `${runNumber} — ${group.employee_name} (${group.expense_count} expense${group.expense_count === 1 ? '' : 's'})`,
      }))
    : []
  if (total > 0 && bankAccountId) {
    const description = `${runNumber} — bank disbursement`
    lines.push({ account_id: bankAccountId, debit: 0, credit: total, description })
  }
  return { lines, total, errors }
}

interface PaidLine {
  reimbursed_at: string | null
  exported_at: string | null
}

/**
 * The lines that a bank file is for. What failed in a paid run isn't owed now, and what an earlier file told
 * the bank is told again only where nothing else is left.
 */
export function linesForBank<Line extends PaidLine>(
  lines: readonly Line[],
  isPaid: boolean,
): readonly Line[] {
  const due = isPaid ? lines.filter(({ reimbursed_at }) => reimbursed_at) : lines
  const untold = due.filter(({ exported_at }) => !exported_at)
  return untold.length > 0 ? untold : due
}

export interface PayoutAccount {
  account_holder: string
  iban: string | null
  bic: string | null
  account_number: string | null
  routing_number: string | null
}

interface Remittance {
  runNumber: string
  paymentDate: Day
  currency: string
  paymentMethod: string
  payments: readonly {
    name: string
    email: string | null
    amount: number
    account: PayoutAccount | undefined
  }[]
}

const remittanceColumns = [
  'run_number',
  'payment_date',
  'payment_method',
  'employee_name',
  'employee_email',
  'account_holder',
  'account',
  'bank_code',
  'currency',
  'amount',
  'reference',
]

/** The file with which the bank is told whom to pay: one payment for each person. */
export function buildRemittanceCsv(run: Remittance): string {
  const { runNumber, paymentDate, currency, paymentMethod, payments } = run
  const rows = payments.map(({ name, email, amount, account }) => [
    runNumber,
    paymentDate,
    paymentMethod,
    name,
    email,
    account?.account_holder ?? name,
    account?.iban || account?.account_number,
    account?.iban ? account.bic : account?.routing_number,
    currency,
    amount.toFixed(payoutDigits(currency)),
    `${runNumber} expenses`,
  ])
  return `${writeCsv([remittanceColumns, ...rows])}\n`
}

export type RunAction =
  'approve' | 'draft' | 'cancel' | 'process' | 'retry' | 'export' | 'delete' | 'takeBack'

interface ActionTexts {
  title: string
  description: string
  label: string
  style?: 'caution' | 'danger'
}

/** What the question before each step of a run says. */
export function reimbursementRunActionTexts(
  action: RunAction,
  run: { run_number: string | null },
): ActionTexts {
  const name = run.run_number || 'Reimbursement Run'
  const texts: Record<RunAction, ActionTexts> = {
    approve: {
      title: `Approve ${name}?`,
      description: 'Approved runs can be exported or processed for payout.',
      label: 'Approve run',
    },
    draft: {
      title: `Move ${name} back to draft?`,
      description: 'The run will leave the approved queue until it is approved again.',
      label: 'Back to draft',
    },
    cancel: {
      title: `Cancel ${name}?`,
      description: 'Cancelled runs stop payout processing but keep their audit history.',
      label: 'Cancel run',
      style: 'caution',
    },
    process: {
      title: `Process payout for ${name}?`,
      description:
        'Fiscora will post the reimbursement journal and mark included expenses reimbursed.',
      label: 'Process payout',
    },
    retry: {
      title: `Retry failed lines for ${name}?`,
      description: 'Fiscora will retry only lines that are not already reimbursed.',
      label: 'Retry failed lines',
      style: 'caution',
    },
    export: {
      title: `Export remittance for ${name}?`,
      description: 'A CSV remittance file will be downloaded and the run will be marked exported.',
      label: 'Export remittance',
    },
    delete: {
      title: `Delete ${name}?`,
      description: 'This removes the draft or cancelled run. Expenses are not affected.',
      label: 'Delete run',
      style: 'danger',
    },
    takeBack: {
      title: `Take back ${name}?`,
      description:
        'For money that never arrived: its journal entry is reversed, and its expenses are owed again.',
      label: 'Take back payout',
      style: 'danger',
    },
  }
  return texts[action]
}
