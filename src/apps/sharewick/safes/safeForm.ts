import type { FormErrors } from '#core/ui/Form.tsx'
import type { Day } from '#lib/day.ts'
import { numberText, toNumber, typedNumber } from '#lib/number.ts'
import type { SafeInstrument } from '../records/safes.ts'

/** Amounts and rates as they are typed. */
export interface SafeForm {
  instrument_type: 'safe' | 'note'
  investor_name: string
  investor_email: string
  /** What was invested; of a note, its principal. */
  amount: string
  issue_date: Day | null
  valuation_cap: string
  cap_type: 'post_money' | 'pre_money'
  discount_percent: string
  interest_rate: string
  interest_accrual: 'simple' | 'compound'
  interest_compounding_periods_per_year: string
  maturity_date: Day | null
  qualified_financing_threshold: string
  is_mfn: boolean
  is_pro_rata: boolean
  notes: string
}

export const emptySafeForm = (
  today: Day,
  usual: { defaultCap: number | null; defaultDiscount: number | null },
): SafeForm => ({
  instrument_type: 'safe',
  investor_name: '',
  investor_email: '',
  amount: '',
  issue_date: today,
  valuation_cap: numberText(usual.defaultCap),
  cap_type: 'post_money',
  discount_percent: numberText(usual.defaultDiscount),
  interest_rate: '',
  interest_accrual: 'simple',
  interest_compounding_periods_per_year: '1',
  maturity_date: null,
  qualified_financing_threshold: '',
  is_mfn: false,
  is_pro_rata: false,
  notes: '',
})

export const formOfSafe = (safe: SafeInstrument): SafeForm => ({
  instrument_type: safe.instrument_type === 'note' ? 'note' : 'safe',
  investor_name: safe.investor_name,
  investor_email: safe.investor_email ?? '',
  amount: numberText(safe.principal_amount ?? safe.investment_amount),
  issue_date: safe.issue_date,
  valuation_cap: numberText(safe.valuation_cap),
  cap_type: safe.cap_type === 'pre_money' ? 'pre_money' : 'post_money',
  discount_percent: numberText(safe.discount_percent),
  interest_rate: numberText(safe.interest_rate),
  interest_accrual: safe.interest_accrual === 'compound' ? 'compound' : 'simple',
  interest_compounding_periods_per_year: numberText(
    safe.interest_compounding_periods_per_year ?? 1,
  ),
  maturity_date: safe.maturity_date,
  qualified_financing_threshold: numberText(safe.qualified_financing_threshold),
  is_mfn: safe.is_mfn,
  is_pro_rata: safe.is_pro_rata,
  notes: safe.notes ?? '',
})

/** The columns that the form stands for. A SAFE has no terms of a loan. */
export function buildSafeRecord(form: SafeForm) {
  const isNote = form.instrument_type === 'note'
  const ofNote = <Value>(value: Value) => (isNote ? value : null)
  const periods = Math.floor(toNumber(form.interest_compounding_periods_per_year))
  return {
    instrument_type: form.instrument_type,
    investor_name: form.investor_name.trim(),
    investor_email: form.investor_email.trim() || null,
    investment_amount: toNumber(form.amount),
    issue_date: form.issue_date,
    valuation_cap: typedNumber(form.valuation_cap),
    cap_type: form.cap_type,
    discount_percent: typedNumber(form.discount_percent),
    principal_amount: ofNote(toNumber(form.amount)),
    interest_rate: ofNote(typedNumber(form.interest_rate)),
    interest_accrual: ofNote(form.interest_accrual),
    interest_compounding_periods_per_year:
      isNote && form.interest_accrual === 'compound' ? Math.max(1, periods) : null,
    maturity_date: ofNote(form.maturity_date),
    qualified_financing_threshold: ofNote(typedNumber(form.qualified_financing_threshold)),
    is_mfn: form.is_mfn,
    is_pro_rata: form.is_pro_rata,
    notes: form.notes.trim() || null,
  }
}

export function mistakesInSafe(record: ReturnType<typeof buildSafeRecord>): FormErrors {
  return {
    investor_name: record.investor_name ? undefined : 'Who invests?',
    amount: record.investment_amount > 0 ? undefined : 'Enter what was invested.',
    discount_percent:
      (record.discount_percent ?? 0) < 100 ? undefined : 'A discount is less than 100%.',
  }
}
