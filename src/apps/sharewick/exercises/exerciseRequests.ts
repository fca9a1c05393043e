import type { Row } from '#core/data/client.ts'
import { type BodyOf, callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { ExerciseDecision } from '#lib/equity/exerciseGrant.ts'
import type { StatusWords } from '../parts/StoredStatus.tsx'

export type ExerciseRequest = Row<'sharewick_exercise_requests'>

export const exerciseStatuses: StatusWords = {
  pending: { label: 'Pending', tone: 'warning' },
  approved: { label: 'Approved', tone: 'success' },
  declined: { label: 'Declined', tone: 'destructive' },
  cancelled: { label: 'Cancelled', tone: 'neutral' },
}

const exerciseRecords = defineRecords({
  table: 'sharewick_exercise_requests',
  key: 'sharewick-exercise-requests',
  scope: 'company_id',
  order: [['requested_at', 'desc']],
  messages: { added: 'Exercise request submitted' },
})

interface DecisionBody extends ExerciseDecision {
  request_id: string
}

const outcomes = { approve: 'approved', decline: 'declined', cancel: 'cancelled' }

const decideRequest = (decision: DecisionBody) =>
  write({
    run: () => callFunction('sharewick-exercise-action', decision),
    changes: [
      'sharewick_exercise_requests',
      'sharewick_option_grants',
      'sharewick_shareholders',
      'sharewick_share_classes',
      'sharewick_transactions',
      'sharewick_notifications',
      'sharewick_snapshots',
      'sharewick_audit_log',
    ],
    success: `Request ${outcomes[decision.action]}`,
  })

type ExerciseWish = Omit<Extract<BodyOf<'sharewick-exercise-action'>, { action: 'ask' }>, 'action'>

/** A holder asks for an exercise of their own options. Editors ask for others, by adding the request. */
const askForExercise = (wish: ExerciseWish) =>
  write({
    run: () => callFunction('sharewick-exercise-action', { ...wish, action: 'ask' }),
    changes: ['sharewick_exercise_requests', 'sharewick_notifications'],
    success: 'Exercise request submitted',
  })

export function useExerciseRequests(companyId: string | null | undefined) {
  const { rows: requests, ...list } = exerciseRecords.useList(companyId)
  return { requests, ...list, createRequest: exerciseRecords.add, askForExercise, decideRequest }
}
