import type { Day } from '#lib/day.ts'
import { dividedBy, exact, minus, times, wholePart } from '#lib/fraction.ts'
import { toNumber } from '#lib/number.ts'
import {
  CapTableDraft,
  type Holdings,
  isWholeShares,
  type NewId,
  noonOf,
  type Planned,
} from './capTablePlan.ts'
import type { Stored, Warrant } from './records.ts'

/** An expired or cancelled warrant stays so; any other follows from what was exercised. */
export function warrantStatus(status: string, shares: number, exercised: number): string {
  if (status === 'expired' || status === 'cancelled') return status
  if (exercised <= 0) return 'outstanding'
  return exercised >= shares ? 'exercised' : 'partially_exercised'
}

/** The form as typed: texts, empty where nothing is entered. */
export interface WarrantForm {
  holder_name: string
  holder_email: string
  holder_shareholder_id: string | null
  share_class_id: string | null
  linked_round_id: string | null
  shares: string
  strike_price: string
  issue_date: Day
  expiration_date: string
  exercise_type: string
  status: string
  shares_exercised: string
  warrant_coverage_percent: string
  notes: string
}

type Counted = 'shares' | 'strike_price' | 'shares_exercised'
type Filled = 'holder_name' | 'issue_date' | 'exercise_type' | 'status'

export type WarrantValues = Record<Counted, number> &
  Record<Filled, string> &
  Record<
    Exclude<keyof WarrantForm, Counted | Filled | 'warrant_coverage_percent'>,
    string | null
  > & {
    warrant_coverage_percent: number | null
    exercised_at: string | null
    linked_safe_id: string | null
  }

/**
 * The row that the form stands for, or what is wrong with it. A warrant that exists keeps the SAFE
 * it belongs to, and the time of its exercise until the exercised count changes.
 */
export function readWarrantForm(
  form: WarrantForm,
  now: string,
  existing?: Pick<Warrant, 'shares_exercised' | 'linked_safe_id' | 'exercised_at'>,
): { values: WarrantValues; problem?: undefined } | { values?: undefined; problem: string } {
  const shares = Number.parseFloat(form.shares)
  const strike = Number.parseFloat(form.strike_price)
  const exercised = Math.max(0, toNumber(form.shares_exercised))
  if (!form.holder_name.trim()) return { problem: 'Holder name is required' }
  if (!(shares > 0)) return { problem: 'Shares must be positive' }
  if (!(strike >= 0)) return { problem: 'Strike price must be ≥ 0' }
  if (exercised > shares) return { problem: 'Exercised cannot exceed shares' }
  if (!Number.isSafeInteger(shares) || !Number.isSafeInteger(exercised)) {
    return { problem: 'Shares must be whole' }
  }

  const sameCount = existing && toNumber(existing.shares_exercised) === exercised
  return {
    values: {
      ...form,
      holder_name: form.holder_name.trim(),
      holder_email: form.holder_email.trim() || null,
      linked_safe_id: existing?.linked_safe_id ?? null,
      shares,
      strike_price: strike,
      expiration_date: form.expiration_date || null,
      status: warrantStatus(form.status, shares, exercised),
      shares_exercised: exercised,
      exercised_at: exercised === 0 ? null : (sameCount && existing.exercised_at) || now,
      warrant_coverage_percent: form.warrant_coverage_percent.trim()
        ? toNumber(form.warrant_coverage_percent)
        : null,
      notes: form.notes.trim() || null,
    },
  }
}

export interface WarrantExercise {
  warrantId: string
  shares: number
  /** The day of an exercise that is entered later; today's needs none. */
  date?: Day | null
  /** What a share is worth, for a holder who pays with a part of the shares instead of cash. */
  fairValue?: number | null
}

/** The shares that are left of a net exercise once those worth the strike price are given up. */
export function netShares(shares: number, strike: number, fairValue: number): number {
  if (!(fairValue > strike)) return 0
  const gain = minus(exact(fairValue), exact(strike))
  return wholePart(dividedBy(times(exact(shares), gain), exact(fairValue)))
}

/** Issues the shares of a warrant whose holder pays the strike price, in cash or in shares. */
export function planWarrantExercise(
  warrant: Stored<Warrant>,
  { shares, date, fairValue }: Omit<WarrantExercise, 'warrantId'>,
  holdings: Holdings,
  { today, newId }: { today: Day; newId: NewId },
): Planned {
  const day = date ?? today
  const exercised = toNumber(warrant.shares_exercised)
  const open = toNumber(warrant.shares) - exercised
  const expired = warrant.expiration_date && warrant.expiration_date < day
  if (warrant.archived_at || expired || ['expired', 'cancelled'].includes(warrant.status)) {
    return { problem: 'This warrant can no longer be exercised.' }
  }
  if (warrant.issue_date && warrant.issue_date > day) {
    return { problem: 'On that day, this warrant had not been issued yet.' }
  }
  if (!isWholeShares(shares) || shares > open) {
    return { problem: `Choose from 1 to ${open.toLocaleString('en-US')} shares.` }
  }

  const strike = toNumber(warrant.strike_price)
  const isNet = warrant.exercise_type === 'net'
  const issued = isNet ? netShares(shares, strike, toNumber(fairValue)) : shares
  if (issued === 0) return { problem: 'At this value per share, nothing is left to issue.' }

  const draft = new CapTableDraft(holdings, newId)
  const named = { name: warrant.holder_name, email: warrant.holder_email }
  const { holder, entry } = draft.issue(
    draft.holder(warrant.holder_shareholder_id) ?? named,
    warrant.share_class_id ?? null,
    { shares: issued, price: isNet ? 0 : strike },
  )
  return {
    plan: draft.plan({
      warrants: [
        {
          id: warrant.id,
          seen: warrant.updated_at,
          shares_exercised: exercised + shares,
          status: warrantStatus(warrant.status, toNumber(warrant.shares), exercised + shares),
          exercised_at: noonOf(day),
        },
      ],
      transactions: [
        {
          ...entry,
          transaction_type: 'warrant_exercise',
          description: isNet
            ? `Net exercise of ${shares.toLocaleString('en-US')} warrants by ${holder.name}`
            : `Warrant exercise by ${holder.name}`,
          instrument_id: warrant.id,
          ...(isNet && { instrument_shares: shares }),
          ...(day !== today && { created_at: noonOf(day) }),
        },
      ],
    }),
  }
}
