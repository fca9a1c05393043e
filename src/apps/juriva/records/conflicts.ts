/*
 * Lists the conflicts of a practice or of one matter, and settles them. Both lists read the same
 * table, the latest first, and differ only in their key and scope. `settleConflict` leaves a real
 * conflict to a database function and changes a sample through the records themselves.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { isSample, sampled } from './sampled.ts'
import { sampleConflicts } from './samples/conflicts.ts'

/** `created_at` is how the samples are ordered; the table says `detected_at`. */
export type Conflict = Row<'juriva_conflicts'> & { created_at: string }

const options = {
  table: 'juriva_conflicts' as const,
  order: [['detected_at', 'desc']] as ['detected_at', 'desc'][],
}

export const conflicts = sampled(
  defineRecords({ ...options, key: 'juriva-conflicts', scope: 'workspace_id' }),
  sampleConflicts,
)
export const matterConflicts = sampled(
  defineRecords({ ...options, key: 'juriva-matter-conflicts', scope: 'matter_id' }),
  sampleConflicts,
)

export interface JurivaWaiver {
  reason: string
  /** Who of the client's side agreed. */
  grantedBy: string
  /**
   * May be empty; a sample then keeps null.
   */
  condition: string
}

/** Notes a waiver, or without one that there is no conflict. Who did it and when the database writes. */
export async function settleConflict(
  { id }: Pick<Conflict, 'id'>,
  decision: { waiver: JurivaWaiver } | { notes: string },
): Promise<void> {
  // Just one of the two is set. Empty notes still count as notes, since the test below is for
  // undefined.
  const waiver = 'waiver' in decision ? decision.waiver : undefined
  const notes = 'notes' in decision ? decision.notes : undefined
  // Here no database fills in the time and the name, so `sampleDecision` gets the one and sets the
  // other to "You".
  if (isSample(id)) {
    const now = new Date().toISOString()
    return sampleDecision(id, waiver, notes, now)
  }
  await write({
    run: () =>
      callDatabase('juriva_settle_conflict', {
        p_id: id,
        ...(notes !== undefined && { p_notes: notes }),
        ...(waiver && {
          p_waiver: {
            reason: waiver.reason,
            granted_by: waiver.grantedBy,
            condition: waiver.condition,
          },
        }),
      }),
    changes: ['juriva_conflicts', 'history'],
    success: waiver ? 'Waiver noted' : 'Conflict cleared',
  })
}

/**
 * A waiver leaves the severity as it was, while a decision without one sets it to `clear`. Either
 * way the conflict stops counting as open in `figures.ts`, which looks at `resolved_at` and
 * `waived_at`.
 */
const sampleDecision = (
  id: string,
  waiver: JurivaWaiver | undefined,
  notes: string | undefined,
  now: string,
) =>
  conflicts.update({
    id,
    ...(waiver
      ? {
          waived_at: now,
          waived_by_name: 'You',
          waiver_reason: waiver.reason,
          waiver_granted_by: waiver.grantedBy,
          waiver_condition: waiver.condition || null,
        }
      : { severity: 'clear', resolved_at: now, resolved_by_name: 'You', notes: notes || null }),
  })
