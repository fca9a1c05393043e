/*
 * Describes how the rows of a file can be narrowed, and decides whether one segment meets one
 * condition. The matcher doesn't look at `search` or `only`; those are plain data here. The
 * presets are complete filters, each made by laying a few settings over the empty filter.
 */
import type { Segment } from '../records/segments.ts'

export type FilterCondition =
  | { type: 'status'; statuses: readonly string[] }
  | { type: 'match_percent' | 'word_count'; min: number; max: number }
  | { type: 'has_tag'; tag: string }
  | { type: 'is_repetition' }
  | { type: 'source_contains'; text: string; caseSensitive?: boolean }

export function matchesFilterCondition(
  segment: Pick<Segment, 'status' | 'match_percent' | 'word_count' | 'tags' | 'source_text'>,
  condition: FilterCondition,
): boolean {
  switch (condition.type) {
    case 'status':
      // The statuses are alternatives, so one hit is enough; an empty list matches nothing.
      return condition.statuses.includes(segment.status)
    case 'match_percent':
    case 'word_count':
      // The condition's type is also the name of the segment's field. Both ends count: 75 to 99
      // takes in 75 and 99 but leaves out 100.
      return segment[condition.type] >= condition.min && segment[condition.type] <= condition.max
    case 'has_tag':
      return segment.tags.includes(condition.tag)
    case 'is_repetition':
      // Judged by the score, not by comparing texts. The editor stores a propagated text as
      // `translated` with 100, and typing over it sets 0, so it then stops counting as a
      // repetition.
      return segment.match_percent === 100 && segment.status !== 'untranslated'
    case 'source_contains':
      // An empty `text` matches every segment, with or without capitals.
      return condition.caseSensitive
        ? segment.source_text.includes(condition.text)
        : segment.source_text.toLowerCase().includes(condition.text.toLowerCase())
    default:
      return false
  }
}

/** What narrows the rows: all conditions have to hold, and the words may stand on either side. */
export interface SegmentFilter {
  search: string
  conditions: readonly FilterCondition[]
  /**
   * Those that a check found something about, that people talk about, that are marked, that wait for a reviewer, or that
   * one sent back.
   */
  only?: 'issues' | 'comments' | 'bookmarks' | 'unreviewed' | 'returned'
}

export const noFilter: SegmentFilter = { search: '', conditions: [] }

export interface FilterPreset {
  id: string
  name: string
  filter: SegmentFilter
  isBuiltIn: boolean
}

/**
 * What `filter` leaves out stays as in `noFilter`, so a preset that sets just `only` has no
 * conditions.
 */
const preset = (id: string, name: string, filter: Partial<SegmentFilter>): FilterPreset => ({
  id,
  name,
  filter: { ...noFilter, ...filter },
  isBuiltIn: true,
})

const withStatus = (...statuses: string[]): Partial<SegmentFilter> => ({
  conditions: [{ type: 'status', statuses }],
})

export const builtInPresets: readonly FilterPreset[] = [
  preset('untranslated', 'Not translated', withStatus('untranslated')),
  preset('drafts', 'Drafts', withStatus('draft')),
  preset('unconfirmed', 'Not confirmed', withStatus('untranslated', 'draft', 'translated')),
  preset('fuzzy', 'Similar matches, 75–99%', {
    conditions: [{ type: 'match_percent', min: 75, max: 99 }],
  }),
  preset('long', 'Long texts', { conditions: [{ type: 'word_count', min: 30, max: 1e9 }] }),
  preset('issues', 'With issues', { only: 'issues' }),
  preset('comments', 'With comments', { only: 'comments' }),
  preset('unreviewed', 'Waits for review', { only: 'unreviewed' }),
  preset('returned', 'Sent back by review', { only: 'returned' }),
  preset('bookmarks', 'Bookmarked', { only: 'bookmarks' }),
]
