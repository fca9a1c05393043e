import type { Day } from '#lib/day.ts'
import { type Grant, grantTypeOf, wholeNumber } from '#lib/grants/grant.ts'
import { exercisableShares } from '#lib/grants/leaving.ts'
import { toNumber } from '#lib/number.ts'
import {
  CapTableDraft,
  type CapTablePlan,
  type GrantWrite,
  type Holdings,
  type NewId,
  noonOf,
  type Planned,
} from './capTablePlan.ts'
import type { FundingRound, OptionGrant, ShareClass, Stored } from './records.ts'
import { type SnapshotData, snapshotData } from './snapshot.ts'

export interface ExerciseRequest {
  id: string
  grant_id: string
  shares: number
  status: string
  /** When the holder asked: it counts, however long the decision takes. */
  exercise_date: Day
}

export interface ExerciseDecision {
  action: 'approve' | 'decline' | 'cancel'
  reason?: string
}

/** What the company reads among its notices. */
export interface Notice {
  type: string
  title: string
  message: string
  severity: string
  related_entity_type: string
  related_entity_id: string
  action_url: string
}

interface ExerciseRecords extends Holdings {
  grants: readonly Stored<OptionGrant>[]
  rounds: readonly FundingRound[]
}

interface ExercisePlan extends Partial<CapTablePlan> {
  snapshot?: { label: string; trigger_type: 'grant_exercise'; snapshot_data: SnapshotData }
  exerciseRequests: NonNullable<CapTablePlan['exerciseRequests']>
  notifications: Notice[]
}

const outcomes = { approve: 'approved', decline: 'declined', cancel: 'cancelled' } as const

/** Why nobody can exercise so many options of a grant on a day; nothing when they can. */
export function exerciseProblem(grant: Grant, shares: number, today: Day): string | undefined {
  if (grantTypeOf(grant) === 'sar') {
    return 'A SAR pays out its gain, so there are no shares to issue.'
  }
  const most = exercisableShares(grant, today)
  if (most === 0) return 'None of this grant’s options can be exercised on that day.'
  if (!Number.isSafeInteger(shares) || shares < 1 || shares > most) {
    return `Choose from 1 to ${most.toLocaleString('en-US')} options.`
  }
  return undefined
}

/** The class that the options buy: the grant's own, or else the only common one. */
export function boughtClass(
  grant: Pick<OptionGrant, 'share_class_id'>,
  shareClasses: readonly ShareClass[],
): string | null {
  const own = shareClasses.find(({ id }) => id === grant.share_class_id)
  if (own && own.class_type !== 'option_pool') return own.id
  const common = shareClasses.filter((row) => row.class_type === 'common' && !row.archived_at)
  return common.length === 1 ? common[0]!.id : null
}

/** Issues the shares to the holder, at the strike price that the grant names. */
function planExercise(
  grant: Stored<OptionGrant>,
  shares: number,
  records: ExerciseRecords,
  { day, today, newId }: { day: Day; today: Day; newId: NewId },
): Omit<ExercisePlan, 'exerciseRequests' | 'notifications'> {
  const draft = new CapTableDraft(records, newId)
  const { holder, entry } = draft.issue(
    draft.holder(grant.shareholder_id) ?? {
      name: grant.recipient_name ?? '',
      email: grant.recipient_email,
      type: 'employee',
    },
    boughtClass(grant, records.shareClasses),
    { shares, price: toNumber(grant.strike_price) },
  )
  const exercised = wholeNumber(grant.shares_exercised) + shares
  const status = exercised === wholeNumber(grant.shares_granted) ? 'exercised' : grant.status
  const grants = records.grants.map((row) => (row.id === grant.id ? { ...row, status } : row))
  return {
    ...draft.plan({
      grants: [
        {
          id: grant.id,
          seen: grant.updated_at,
          status,
          shares_exercised: exercised,
          exercised_date: day,
          shareholder_id: grant.shareholder_id ?? holder.id,
        },
      ],
      transactions: [
        {
          ...entry,
          transaction_type: 'exercise',
          description: `Option exercise by ${holder.name}`,
          instrument_id: grant.id,
          ...(day < today && { created_at: noonOf(day) }),
        },
      ],
    }),
    snapshot: {
      label: `Exercise by ${holder.name}`,
      trigger_type: 'grant_exercise',
      snapshot_data: snapshotData(draft.shareholders, records.rounds, grants, today),
    },
  }
}

/** Decides a request. Everything but the number of options comes from the grant as it stands. */
export function planExerciseDecision(
  { action, reason }: ExerciseDecision,
  request: Stored<ExerciseRequest>,
  records: ExerciseRecords,
  clock: { today: Day; newId: NewId },
): Planned<ExercisePlan> {
  if (request.status !== 'pending') return { problem: 'This request has been decided already.' }
  const grant = records.grants.find(({ id }) => id === request.grant_id)
  if (!grant) return { problem: 'The grant of this request is no longer on record.' }
  const shares = toNumber(request.shares)
  const day = request.exercise_date
  const problem = action === 'approve' ? exerciseProblem(grant, shares, day) : undefined
  if (problem) return { problem }

  const outcome = outcomes[action]
  const note = reason?.trim() || null
  // Stored for readers of every number format: "5,000" could be five, a space groups for all.
  const count = shares.toLocaleString('en-US').replaceAll(',', '\u202f')
  const asked = `${grant.recipient_name}: ${count} options`
  return {
    plan: {
      ...(action === 'approve' && planExercise(grant, shares, records, { ...clock, day })),
      exerciseRequests: [
        { id: request.id, seen: request.updated_at, status: outcome, decision_reason: note },
      ],
      notifications: [
        {
          type: 'exercise',
          title: `Exercise ${outcome}`,
          message: note ? `${asked}. ${note}` : `${asked}.`,
          severity: 'info',
          related_entity_type: 'grant',
          related_entity_id: grant.id,
          action_url: '#view=grants/exercises',
        },
      ],
    },
  }
}

/** The grant once shares that came from it have been taken back. */
export function unexercisedGrant(grant: Stored<OptionGrant>, shares: number): GrantWrite {
  const exercised = Math.max(0, wholeNumber(grant.shares_exercised) - shares)
  // All of it had been exercised, so all of it had vested, unless that was not asked for.
  const before = grant.early_exercise_allowed ? 'vesting' : 'fully_vested'
  return {
    id: grant.id,
    seen: grant.updated_at,
    status: grant.status === 'exercised' ? before : grant.status,
    shares_exercised: exercised,
    exercised_date: exercised > 0 ? (grant.exercised_date ?? null) : null,
    shareholder_id: grant.shareholder_id ?? null,
  }
}
