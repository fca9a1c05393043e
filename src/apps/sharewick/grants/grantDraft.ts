import { parseDay } from '#core/ui/dayText.ts'
import type { Day } from '#lib/day.ts'
import { editedGrant, type GrantForm, grantFormProblems } from '#lib/grants/editGrant.ts'
import { stockAwardTypes } from '#lib/grants/grant.ts'
import { priceProblem } from '#lib/grants/newGrants.ts'
import { type GrantNotes, readGrantNotes, writeGrantNotes } from '#lib/notes/grantNotes.ts'
import { numberText } from '#lib/number.ts'
import type { ExtractionResult } from '../intake/extraction/extractionResult.ts'
import type { NewGrant, OptionGrant } from '../records/grants.ts'
import { grantStatuses, vestingSchedules } from './grantWords.ts'
import type { Recipient } from './RecipientFields.tsx'

/** A grant as it is typed. In a new one, date and status are empty until somebody chooses them. */
export interface GrantDraft extends GrantForm, Pick<Recipient, 'employeeId'> {
  terminationDate: Day | null
  notes: GrantNotes
}

export const newDraft = (grantType = 'iso'): GrantDraft => ({
  recipientName: '',
  recipientEmail: '',
  grantDate: '',
  vestingStartDate: '',
  sharesGranted: '',
  strikePrice: '',
  currentFmv: '',
  grantDateFmv: '',
  status: '',
  vestingPeriodMonths: '48',
  cliffMonths: '12',
  vestingSchedule: 'monthly',
  exerciseWindowDays: '90',
  grantType,
  singleTriggerPct: '',
  doubleTriggerPct: '',
  earlyExerciseAllowed: false,
  pttWindowDaysOverride: '',
  terminationDate: null,
  notes: { text: '' },
})

export const draftOf = (grant: OptionGrant): GrantDraft => ({
  recipientName: grant.recipient_name,
  recipientEmail: grant.recipient_email ?? '',
  grantDate: grant.grant_date,
  vestingStartDate:
    grant.vesting_start_date === grant.grant_date ? '' : (grant.vesting_start_date ?? ''),
  expirationDate: grant.expiration_date,
  sharesGranted: numberText(grant.shares_granted),
  strikePrice: numberText(grant.strike_price),
  currentFmv: numberText(grant.current_fmv),
  grantDateFmv: numberText(grant.grant_date_fmv),
  status: grant.status === 'canceled' ? 'cancelled' : grant.status,
  vestingPeriodMonths: numberText(grant.vesting_period_months),
  cliffMonths: numberText(grant.cliff_months),
  vestingSchedule: grant.vesting_schedule ?? 'monthly',
  exerciseWindowDays: numberText(grant.exercise_window_days),
  grantType: grant.grant_type ?? 'nso',
  singleTriggerPct: numberText(grant.single_trigger_pct || null),
  doubleTriggerPct: numberText(grant.double_trigger_pct || null),
  earlyExerciseAllowed: grant.early_exercise_allowed,
  pttWindowDaysOverride: numberText(grant.ptt_window_days_override),
  terminationDate: grant.termination_date,
  notes: readGrantNotes(grant.notes),
})

/** Mistakes by field; nothing is saved while there are any. */
export function draftProblems(
  draft: GrantDraft,
  grant?: OptionGrant,
  write?: (number: number) => string,
) {
  const price = priceProblem(draft.grantType, draft.strikePrice)
  return {
    ...grantFormProblems(draft, { shares_exercised: grant?.shares_exercised ?? 0 }, write),
    // An old grant may have been priced at 0, and must stay open to other changes.
    ...(price && !(grant && grant.strike_price === 0) && { strikePrice: price }),
    ...(draft.status === 'terminated' &&
      !draft.terminationDate && {
        terminationDate: 'Enter the last day, or the grant goes on vesting.',
      }),
  }
}

/** The row of a new grant. */
export function newGrantRow(draft: GrantDraft, companyId: string, today: Day): NewGrant {
  const grantDate = draft.grantDate || today
  const form = {
    ...draft,
    grantDate,
    status: draft.status || 'offered',
    strikePrice: stockAwardTypes.includes(draft.grantType) ? '0' : draft.strikePrice,
    currentFmv: draft.grantDateFmv,
  }
  return {
    ...editedGrant(form, { id: '', status: form.status, shares_granted: 0 }),
    company_id: companyId,
    employee_id: draft.employeeId,
    termination_date: draft.terminationDate,
    notes: writeGrantNotes(draft.notes),
  }
}

export const changedGrantRow = (draft: GrantDraft, grant: OptionGrant) => ({
  ...editedGrant(draft, grant),
  termination_date: draft.terminationDate,
  notes: writeGrantNotes(draft.notes),
})

/** What a grant letter says and the form still lacks. Vesting terms belong together, and come whole. */
export function fillGrantDraft(
  draft: GrantDraft,
  { grant = {}, shareholder = {} }: ExtractionResult,
): Partial<GrantDraft> {
  const taken: Partial<GrantDraft> = {}
  const name = grant.recipient_name || shareholder.name
  const email = grant.recipient_email || shareholder.email
  const day = grant.grant_date && parseDay(grant.grant_date)
  const status = grant.status?.toLowerCase() ?? ''
  const schedule = grant.vesting_schedule?.toLowerCase() ?? ''
  if (name && !draft.recipientName.trim()) taken.recipientName = name
  if (email && !draft.recipientEmail.trim()) taken.recipientEmail = email
  if (day && !draft.grantDate) taken.grantDate = day
  if (grant.shares_granted && !draft.sharesGranted) {
    taken.sharesGranted = String(grant.shares_granted)
  }
  if (grant.strike_price !== undefined && !draft.strikePrice) {
    taken.strikePrice = String(grant.strike_price)
  }
  if (status in grantStatuses && !draft.status) taken.status = status
  if (grant.vesting_period_months) taken.vestingPeriodMonths = String(grant.vesting_period_months)
  if (grant.cliff_months !== undefined) taken.cliffMonths = String(grant.cliff_months)
  if (schedule in vestingSchedules) taken.vestingSchedule = schedule
  if (grant.exercise_window_days) taken.exerciseWindowDays = String(grant.exercise_window_days)
  return taken
}
