import { addDays, addMonths, type Day } from '#lib/day.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import { contributionBudgetId } from './budget.ts'
import type { CohortAllocation } from './cohort.ts'
import { stockAwardTypes } from './grant.ts'
import {
  type GrantingRole,
  type GrantingScheme,
  standardVesting,
  type VestingPreset,
} from './grantingRoles.ts'

/** Terms for the notes block of a new grant. */
interface NewGrantTerms {
  conditional?: true
  subBudgetId?: string
  terms: string[]
}

interface NewGrantInput {
  companyId: string
  recipientName: string
  recipientEmail: string
  /** Who of the staff it is, where that was chosen. */
  employeeId?: string
  grantDate: Day
  shares: number
  grantType: string
  /** What one share is worth on the grant date; 0 when nobody knows yet. */
  fairValue: number
  /** The price per share; awards of shares have none. */
  strikePrice: number
  status: string
  /** Left out when everything vests at once. */
  vesting?: VestingPreset
  notes: string | null
}

/** The end date that people see. A day that the last month lacks rolls into the next month. */
export function vestingEndDate(start: Day, months: number): Day {
  const date = Number(start.slice(8, 10))
  return addDays(addMonths(`${start.slice(0, 7)}-01`, months), date - 1)
}

/** Options last ten years at most, as ISOs must; shares that were awarded don't expire. */
export const usualExpiry = (grantType: string, grantDate: Day | null | undefined): Day | null =>
  grantDate && !stockAwardTypes.includes(grantType) ? addDays(addMonths(grantDate, 120), -1) : null

/**
 * Why options can't have this price, as it was typed. Nothing typed is no price, and an ISO is priced at what
 * a share is worth, never at nothing.
 */
export function priceProblem(grantType: string, strikePrice: string): string | undefined {
  if (grantType === 'iso' && !(toNumber(strikePrice) > 0)) {
    return 'Enter the fair value per share first: an ISO can’t be priced at 0.'
  }
  const hasPrice = strikePrice.trim() !== '' || stockAwardTypes.includes(grantType)
  return hasPrice ? undefined : 'Enter what a share costs the holder.'
}

export function newGrant(input: NewGrantInput) {
  const { grantDate, grantType, vesting } = input
  return {
    company_id: input.companyId,
    employee_id: input.employeeId,
    recipient_name: input.recipientName.trim(),
    recipient_email: input.recipientEmail.trim() || null,
    grant_date: grantDate,
    shares_granted: input.shares,
    shares_vested: 0,
    shares_exercised: 0,
    strike_price: stockAwardTypes.includes(grantType) ? 0 : input.strikePrice,
    current_fmv: input.fairValue,
    grant_date_fmv: input.fairValue || null,
    status: input.status,
    vesting_start_date: grantDate,
    vesting_end_date: vesting ? vestingEndDate(grantDate, vesting.months) : null,
    cliff_months: vesting?.cliffMonths ?? 0,
    vesting_period_months: vesting?.months ?? 0,
    vesting_schedule: vesting?.schedule ?? 'monthly',
    exercise_window_days: 90,
    expiration_date: usualExpiry(grantType, grantDate),
    exercised_date: null,
    notes: input.notes,
    grant_type: grantType,
    single_trigger_pct: 0,
    double_trigger_pct: 0,
    early_exercise_allowed: false,
    iso_eligible: grantType === 'iso',
    ptt_window_days_override: null,
  }
}

type NewGrant = ReturnType<typeof newGrant>

/** What the wizard agrees with the recipient. */
export function wizardTerms(
  role: GrantingRole,
  scheme: GrantingScheme,
  performancePct: number,
): NewGrantTerms {
  const terms = [`Position: ${role.label}`, `Scheme: ${scheme.label}`]
  if (scheme.id === 'time') return { terms }
  terms.push(
    scheme.id === 'hybrid'
      ? `Hybrid split: ${roundTo(100 - performancePct, 2)}% time / ${performancePct}% performance`
      : 'Earned entirely through contribution credits',
  )
  return { conditional: true, terms }
}

type AllocatedMember = CohortAllocation['members'][number]

export function cohortTerms(
  member: AllocatedMember,
  fiscalYear: number,
  /** As the company writes its numbers; percentages have one decimal. */
  write = {
    count: (number: number): string => number.toLocaleString(),
    fixed: (number: number): string => number.toFixed(1),
  },
): NewGrantTerms {
  const share = write.fixed(member.shareOfUnits * 100)
  return {
    subBudgetId: contributionBudgetId,
    terms: [
      `Contribution equity annual allocation FY ${fiscalYear}`,
      `Band: ${member.band?.label ?? member.bandId}`,
      `Contribution score: ${member.score} / 100`,
      `Weighted units: ${write.count(member.weightedUnits)} (${share}% of the pool)`,
    ],
  }
}

/** Why a cohort can't be granted yet. */
export function cohortProblem(members: AllocatedMember[], fairValue: number): string | undefined {
  if (!members.some(({ options }) => options > 0)) return 'Nobody would receive any options.'
  if (members.some(({ name, options }) => options > 0 && !name.trim())) {
    return 'Give everybody who receives options a name.'
  }
  return priceProblem('iso', String(fairValue))
}

/** Everybody's grant, priced at fair value. Who was allocated nothing gets none. */
export function cohortGrants(
  members: AllocatedMember[],
  cohort: { companyId: string; grantDate: Day; fairValue: number },
  notesOf: (member: AllocatedMember) => string | null,
): NewGrant[] {
  return members
    .filter(({ options }) => options > 0)
    .map((member) =>
      newGrant({
        ...cohort,
        recipientName: member.name,
        recipientEmail: member.email,
        shares: member.options,
        // Only employees can hold ISOs.
        grantType: member.bandId === 'advisor' ? 'nso' : 'iso',
        strikePrice: cohort.fairValue,
        status: 'offered',
        vesting: standardVesting,
        notes: notesOf(member),
      }),
    )
}
