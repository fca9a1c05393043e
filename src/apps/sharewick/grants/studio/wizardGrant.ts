import type { Day } from '#lib/day.ts'
import { parseWholeNumberOr } from '#lib/grants/editGrant.ts'
import type { EarnedLot } from '#lib/grants/grant.ts'
import {
  type GrantingRole,
  type GrantingSchemeId,
  grantingSchemes,
} from '#lib/grants/grantingRoles.ts'
import { newGrant, wizardTerms } from '#lib/grants/newGrants.ts'
import type { LedgerEntry } from '#lib/notes/grantLedger.ts'
import { writeGrantNotes } from '#lib/notes/grantNotes.ts'
import type { GrantCondition } from '#lib/notes/grantTerms.ts'
import { toNumber } from '#lib/number.ts'
import { newCondition } from '../conditions.ts'
import type { GrantBasicsForm } from '../GrantBasics.tsx'
import { type VestingText, vestingText } from '../vestingText.ts'

/** What the wizard knows of a grant. */
export interface WizardGrant extends VestingText, GrantBasicsForm {
  role: GrantingRole
  schemeId: GrantingSchemeId
  /** The part of a hybrid grant that is earned by goals, in percent. */
  performancePct: number
  creditSchemeId: string
  vests: boolean
  conditions: GrantCondition[]
  credits: LedgerEntry[]
  /** The shares that those credits earned already. */
  earned?: EarnedLot[]
  subBudgetId?: string
  notes: string
}

/** What a step of the wizard shows and changes. */
export interface WizardStepProps {
  grant: WizardGrant
  set: (change: Partial<WizardGrant>) => void
}

/** What a position proposes; everything stays open to change. */
export const proposalOf = (role: GrantingRole) => ({
  role,
  schemeId: role.scheme,
  performancePct: role.performancePct,
  creditSchemeId: role.creditSchemeId,
  // Each scheme counts contributions of its own.
  credits: [],
  earned: undefined,
  grantType: role.grantType,
  ...vestingText(role.vesting),
})

export const newWizardGrant = (role: GrantingRole, today: Day): WizardGrant => ({
  ...proposalOf(role),
  recipientName: '',
  recipientEmail: '',
  grantDate: today,
  sharesGranted: '',
  grantDateFmv: '',
  strikePrice: '',
  status: 'offered',
  vests: true,
  conditions: [],
  notes: '',
})

/** The goals of a hybrid grant. Until some are named, one stands for the whole performance part, so that it doesn't vest by time. */
export const hybridConditions = (grant: WizardGrant): GrantCondition[] =>
  grant.conditions.some(({ label }) => label.trim())
    ? grant.conditions
    : [
        newCondition({
          id: 'performance',
          label: 'Performance milestones',
          sharesPct: grant.performancePct,
        }),
      ]

export function buildWizardGrant(grant: WizardGrant, companyId: string) {
  const { schemeId, creditSchemeId, performancePct } = grant
  const scheme = grantingSchemes.find(({ id }) => id === schemeId)
  if (!scheme) throw new Error(`Unknown granting scheme ${schemeId}`)
  return newGrant({
    companyId,
    recipientName: grant.recipientName,
    recipientEmail: grant.recipientEmail,
    employeeId: grant.employeeId,
    grantDate: grant.grantDate,
    shares: parseWholeNumberOr(grant.sharesGranted, 0),
    grantType: grant.grantType,
    fairValue: toNumber(grant.grantDateFmv),
    strikePrice: toNumber(grant.strikePrice),
    status: grant.status,
    vesting: grant.vests
      ? {
          months: Math.max(1, parseWholeNumberOr(grant.vestingPeriodMonths, 48)),
          cliffMonths: parseWholeNumberOr(grant.cliffMonths, 0),
          schedule: grant.vestingSchedule,
        }
      : undefined,
    notes: writeGrantNotes({
      text: grant.notes,
      terms: {
        ...wizardTerms(grant.role, scheme, performancePct),
        subBudgetId: grant.subBudgetId,
        conditions: schemeId === 'hybrid' ? hybridConditions(grant) : undefined,
      },
      ledger:
        schemeId === 'contribution'
          ? { schemeId: creditSchemeId, entries: grant.credits, earned: grant.earned }
          : null,
    }),
  })
}
