/*
 * Joins counted overlaps to the audiences they belong to and turns them into percentages. The
 * overlaps arrive already counted, so nothing here looks at single readers.
 */
import { percent } from '#lib/marketing/rates.ts'

interface Counted {
  id: string
  name: string
  subscriber_count: number
}

interface Shared {
  audience_a: string
  audience_b: string
  shared: number
}

/**
 * An empty audience has a share of 0 here, so nothing is divided by zero.
 */
const share = (part: number, whole: number) => (whole ? percent(part, whole) : 0)

/** Each two audiences with the readers they share, most first; pairs without any are left out. */
export function audienceOverlap(audiences: readonly Counted[], shared: readonly Shared[]) {
  const byId = new Map(audiences.map((audience) => [audience.id, audience]))
  // `flatMap` drops a pair by returning an empty list, and builds a new array, so the sort at the
  // end leaves the caller's `shared` in its order.
  return shared
    .flatMap(({ audience_a, audience_b, shared: overlap }) => {
      const a = byId.get(audience_a)
      const b = byId.get(audience_b)
      if (!a || !b) return []
      return {
        id: `${a.id} ${b.id}`,
        a: a.name,
        b: b.name,
        countA: a.subscriber_count,
        countB: b.subscriber_count,
        overlap,
        shareOfA: share(overlap, a.subscriber_count),
        shareOfB: share(overlap, b.subscriber_count),
        /** Of all who are in either. */
        jaccard: share(overlap, a.subscriber_count + b.subscriber_count - overlap),
      }
    })
    .sort((one, other) => other.overlap - one.overlap)
}
