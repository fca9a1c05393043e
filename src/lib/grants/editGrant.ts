import { type Day, readDay } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { type Grant, wholeNumber } from './grant.ts'
import { usualExpiry, vestingEndDate } from './newGrants.ts'

/** The edit form as typed. */
export interface GrantForm {
  recipientName: string
  recipientEmail: string
  grantDate: string
  /** Blank where vesting begins with the grant, as it usually does. */
  vestingStartDate: string
  /** Left out until somebody chooses; null where the grant never expires. */
  expirationDate?: Day | null
  sharesGranted: string
  strikePrice: string
  currentFmv: string
  grantDateFmv: string
  status: string
  vestingPeriodMonths: string
  cliffMonths: string
  vestingSchedule: string
  exerciseWindowDays: string
  grantType: string
  singleTriggerPct: string
  doubleTriggerPct: string
  earlyExerciseAllowed: boolean
  pttWindowDaysOverride: string
}

/** The whole number typed, or the fallback for a blank field or something else than a number. */
export function parseWholeNumberOr(text: string, fallback: number): number {
  const number = text.trim() === '' ? Number.NaN : Number(text)
  return Number.isFinite(number) ? wholeNumber(number) : fallback
}

/** Mistakes by field; nothing is saved while there are any. */
export function grantFormProblems(
  form: GrantForm,
  grant: Pick<Grant, 'shares_exercised'>,
  /** As the company writes its numbers. */
  write = (number: number) => number.toLocaleString(),
): Partial<Record<keyof GrantForm, string>> {
  const shares = parseWholeNumberOr(form.sharesGranted, 0)
  const exercised = wholeNumber(grant.shares_exercised)
  const problems: Partial<Record<keyof GrantForm, string>> = {}
  if (!form.recipientName.trim()) problems.recipientName = 'Enter the recipient’s name.'
  if (shares === 0) problems.sharesGranted = 'Enter how many shares are granted.'
  else if (shares < exercised) {
    problems.sharesGranted = `${write(exercised)} shares are exercised already.`
  }
  return problems
}

/** The columns to change. The notes are written by whoever holds their blocks. */
export function editedGrant(form: GrantForm, grant: Grant) {
  const grantDate = readDay(form.grantDate) ?? grant.grant_date
  // 0 months mean the usual four years, except for a grant that was made without vesting.
  const noVesting = grant.vesting_period_months === 0
  const months = parseWholeNumberOr(form.vestingPeriodMonths, 48) || (noVesting ? 0 : 48)
  const start = readDay(form.vestingStartDate) ?? readDay(grantDate)
  return {
    recipient_name: form.recipientName.trim(),
    recipient_email: form.recipientEmail.trim() || null,
    grant_date: grantDate ?? undefined,
    shares_granted: parseWholeNumberOr(form.sharesGranted, 0),
    strike_price: toNumber(form.strikePrice),
    current_fmv: toNumber(form.currentFmv),
    grant_date_fmv: toNumber(form.grantDateFmv) || null,
    status: form.status,
    vesting_start_date: start ?? null,
    vesting_schedule: form.vestingSchedule,
    vesting_period_months: months,
    vesting_end_date: start && months > 0 ? vestingEndDate(start, months) : null,
    cliff_months: parseWholeNumberOr(form.cliffMonths, 12),
    expiration_date:
      form.expirationDate === undefined
        ? usualExpiry(form.grantType, grantDate)
        : form.expirationDate,
    exercise_window_days: parseWholeNumberOr(form.exerciseWindowDays, 90) || 90,
    grant_type: form.grantType,
    early_exercise_allowed: form.earlyExerciseAllowed,
    single_trigger_pct: toNumber(form.singleTriggerPct),
    double_trigger_pct: toNumber(form.doubleTriggerPct),
    iso_eligible: form.grantType === 'iso',
    ptt_window_days_override: parseWholeNumberOr(form.pttWindowDaysOverride, 0) || null,
  }
}
