/*
 * Holds the editor's filter and turns it into one predicate, in which the search text, the `only`
 * choice and the conditions must all let a segment through. The checks' findings come in through
 * `useIssues`, which holds an effect and so must be called on each render. They are kept in a ref,
 * so a new map alone doesn't change the predicate's identity.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { Segment } from '../records/segments.ts'
import { matchesFilterCondition, noFilter, type SegmentFilter } from './filters.ts'

/** Which segments are shown. What the checks find is told later, by `takeIssues`. */
export function useSegmentFilter(
  bookmarked: ReadonlySet<string>,
  commented: ReadonlyMap<string, number>,
) {
  const [filter, setFilter] = useState<SegmentFilter>(noFilter)
  const withIssues = useRef<ReadonlyMap<string, unknown>>(new Map())
  // Only a dependency of `isShown`: when it flips, the callback gets a new identity, and whatever
  // is memoised on it is worked out again.
  const [isChecked, setChecked] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once all is checked, those with issues are known
  const isShown = useCallback(
    (segment: Segment) => {
      const { conditions, only } = filter
      const words = filter.search.trim().toLowerCase()
      // An empty search gives '' and skips the text test.
      const texts = words && `${segment.source_text}\n${segment.target_text}`.toLowerCase()
      if (texts && !texts.includes(words)) return false
      if (only === 'bookmarks' && !bookmarked.has(segment.id)) return false
      if (only === 'comments' && !commented.has(segment.id)) return false
      if (only === 'issues' && !withIssues.current.has(segment.id)) return false
      const { review_status, status } = segment
      const isReady = status === 'translated' || status === 'confirmed'
      if (only === 'unreviewed' && (review_status || !isReady)) return false
      if (only === 'returned' && (!review_status || review_status === 'approved')) return false
      return conditions.every((condition) => matchesFilterCondition(segment, condition))
    },
    [filter, bookmarked, commented, isChecked],
  )
  return {
    filter,
    setFilter,
    isShown: filter === noFilter ? undefined : isShown,
    /** Whoever mends one after the other keeps them in view. */
    useIssues(issues: ReadonlyMap<string, unknown>, isDone: boolean) {
      withIssues.current = issues
      useEffect(() => setChecked(isDone), [isDone])
    },
  }
}
