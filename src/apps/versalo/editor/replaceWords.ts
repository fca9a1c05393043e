/*
 * Works out a replacement over many segments without storing it: the result maps ids to changed
 * fields, and holds only segments whose text really changes.
 */
import type { Segment } from '../records/segments.ts'

export interface Replacement {
  sought: string
  by: string
  /** Capitals count. */
  isExact: boolean
}

/** What becomes of the translations that hold some words. Whoever confirmed one read other words. */
export function replaceWords(
  segments: readonly Segment[],
  { sought, by, isExact }: Replacement,
): Map<string, Partial<Segment>> {
  const changed = new Map<string, Partial<Segment>>()
  if (!sought) return changed
  const pattern = new RegExp(sought.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), isExact ? 'g' : 'gi')
  for (const { id, target_text, status } of segments) {
    // The pattern is escaped and `by` comes from a function, so signs such as `$&` stay literal on
    // both sides.
    const next = status === 'locked' ? target_text : target_text.replace(pattern, () => by)
    if (next === target_text) continue
    changed.set(id, {
      target_text: next,
      status: next.trim() ? (status === 'confirmed' ? 'translated' : status) : 'untranslated',
      match_percent: 0,
      revision_type: 'edit',
    })
  }
  return changed
}
