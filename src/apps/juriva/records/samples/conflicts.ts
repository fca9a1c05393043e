/*
 * Builds a store with two conflicts on first use, one still potential and one cleared and
 * resolved. Each is written as its differences from a set of defaults, which make completes into a
 * full row.
 */
import { sampleScope } from '#core/live/sampleRows.ts'
import type { Conflict } from '../conflicts.ts'
import { sampleRows } from '../sampled.ts'

export const sampleConflicts = sampleRows<Conflict>(() => {
  // Spread into each row first, so a conflict that nobody waived or resolved still has all these
  // fields, as null.
  const none = {
    notes: null,
    waiver_reason: null,
    waiver_granted_by: null,
    waiver_condition: null,
    waived_at: null,
    waived_by: null,
    waived_by_name: null,
    resolved_at: null,
    resolved_by: null,
    resolved_by_name: null,
  }
  const at = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
  // The given row is spread last and wins over the defaults: 'clear' replaces 'potential' for
  // meridian. The key makes the id, so it must not occur twice.
  const make = (key: string, days: number, row: Partial<Conflict>): Conflict => ({
    ...none,
    id: `sample-conflict-${key}`,
    workspace_id: sampleScope,
    party_id: null,
    other_id: null,
    matter_id: null,
    other_matter_id: null,
    entity_a: '',
    entity_b: '',
    role_a: 'opposing',
    role_b: 'client',
    severity: 'potential',
    reason: '',
    detected_at: at(days),
    created_at: at(days),
    ...row,
  })
  // Days count back, so meridian, found 200 days ago and resolved at 199, took one day.
  return [
    make('quayside', 48, {
      matter_id: 'sample-lease',
      other_matter_id: 'sample-archive',
      entity_a: 'Quayside Estates',
      entity_b: 'Quayside Estates',
      reason:
        'Quayside Estates is on the other side here, and was our client in another matter. Name matches exactly.',
    }),
    make('meridian', 200, {
      matter_id: 'sample-patent',
      entity_a: 'Meridian Optics',
      entity_b: 'Meridian Optic GmbH',
      severity: 'clear',
      reason:
        'Meridian Optics is on the other side here, and was our client in another matter (as “Meridian Optic GmbH”). Spelling 97% similar.',
      resolved_at: at(199),
      resolved_by: 'sample-jonah',
      resolved_by_name: 'Jonah Adeyemi',
      notes: 'Another company with a similar name.',
    }),
  ]
})
