import { type LoanForm, loanFigures, readWebsite } from '#lib/lending/validateLoan.ts'
import { numberText, typedNumber } from '#lib/number.ts'
import type { LoanApplication } from './loans.ts'

/** What the sections of the form share. */
export interface LoanFormState {
  values: LoanForm
  set: (changes: Partial<LoanForm>) => void
}

const texts = [
  'legal_name',
  'trade_name',
  'registration_number',
  'country',
  'industry',
  'website',
  'purpose',
  'contact_name',
  'contact_title',
  'contact_email',
  'contact_phone',
] as const
const numbers = [
  'employee_count',
  'requested_amount',
  'term_months',
  ...loanFigures.map(([key]) => key),
] as const

/** An application as its form shows it; a new one begins with what the books know. */
export function toLoanForm(loan: LoanApplication | undefined, known: Partial<LoanForm>): LoanForm {
  const filled = Object.fromEntries([
    ...texts.map((key) => [key, loan ? (loan[key] ?? '') : (known[key] ?? '')]),
    ...numbers.map((key) => [key, numberText(loan?.[key])]),
  ])
  return {
    ...(filled as unknown as LoanForm),
    loan_type: loan?.loan_type ?? 'term_loan',
    currency: loan?.currency ?? known.currency ?? 'USD',
  }
}

/** The columns as they are stored: an empty field is none. */
export const fromLoanForm = (form: LoanForm) => ({
  ...(Object.fromEntries(texts.map((key) => [key, form[key].trim() || null])) as Record<
    (typeof texts)[number],
    string | null
  >),
  ...(Object.fromEntries(numbers.map((key) => [key, typedNumber(form[key])])) as Record<
    (typeof numbers)[number],
    number | null
  >),
  website: readWebsite(form.website) ?? null,
  loan_type: form.loan_type,
  currency: form.currency,
})
