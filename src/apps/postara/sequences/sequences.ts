/*
 * Defines the three record stores behind sequences, all scoped by account_id, and works out the
 * figures the views show. Steps and enrollments point to their sequence through sequence_id, and
 * summarizeSequences joins them in memory. No status is stored for a sequence: sequenceStatus
 * derives it from the switch and the counts.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'

export type MailSequence = Row<'postara_sequences'>
export type SequenceStep = Row<'postara_sequence_steps'>
export type SequenceEnrollment = Row<'postara_sequence_enrollments'>

export const sequences = defineRecords({
  table: 'postara_sequences',
  key: 'postara-sequences',
  scope: 'account_id',
  order: [['updated_at', 'desc']],
  alsoChanges: ['postara_sequence_steps', 'postara_sequence_enrollments'],
})

/**
 * The ascending order matters: SequenceDetail numbers the steps by position and takes the last one
 * to place a new step.
 */
export const sequenceSteps = defineRecords({
  table: 'postara_sequence_steps',
  key: 'postara-sequence-steps',
  scope: 'account_id',
  order: [['step_order', 'asc']],
})

export const enrollments = defineRecords({
  table: 'postara_sequence_enrollments',
  key: 'postara-enrollments',
  scope: 'account_id',
  order: [['created_at', 'desc']],
})

interface Counted {
  steps: number
  enrolled: number
  active: number
}

/** What a sequence does at this moment, by what it holds. */
export function sequenceStatus(
  { is_active }: Pick<MailSequence, 'is_active'>,
  { steps, enrolled, active }: Counted,
): 'draft' | 'paused' | 'completed' | 'active' {
  // The order of the checks decides. Without steps a sequence is a draft even when switched on,
  // and a paused one stays paused though everybody has finished.
  if (steps === 0) return 'draft'
  if (!is_active) return 'paused'
  // Needs somebody enrolled to be completed: 5 enrolled with 0 active is completed, while 0
  // enrolled is still active.
  return enrolled > 0 && active === 0 ? 'completed' : 'active'
}

/** How far the people of each sequence have come. */
export const summarizeSequences = (
  all: readonly MailSequence[],
  steps: readonly Pick<SequenceStep, 'sequence_id'>[],
  people: readonly Pick<SequenceEnrollment, 'sequence_id' | 'status'>[],
) =>
  all.map((sequence) => {
    const own = people.filter(({ sequence_id }) => sequence_id === sequence.id)
    const count = (...statuses: string[]) =>
      own.filter(({ status }) => statuses.includes(status)).length
    const stepCount = steps.filter(({ sequence_id }) => sequence_id === sequence.id).length
    const [enrolled, active, completed, replied] = [
      own.length,
      count('pending', 'running'),
      count('completed'),
      count('replied'),
    ]
    // Rates are 0 when nobody is enrolled, which avoids 0 / 0. The reply rate keeps one decimal: 1
    // of 3 gives 333 / 10, so 33.3. Completion counts a reply as an end reached: 1 completed and 1
    // replied of 4 is 50. Stopped and bounced people count as enrolled but not as completed.
    return {
      sequence,
      status: sequenceStatus(sequence, { steps: stepCount, enrolled, active }),
      stepCount,
      enrolled,
      active,
      completed,
      replied,
      bounced: count('bounced'),
      replyRatePct: enrolled === 0 ? 0 : Math.round((replied / enrolled) * 1000) / 10,
      completionPct: enrolled === 0 ? 0 : Math.round(((completed + replied) / enrolled) * 100),
    }
  })
export type SequenceSummary = ReturnType<typeof summarizeSequences>[number]
