import type { Segment } from '../records/segments.ts'

const most = 120

export interface MinimapMark {
  /** The first segment that it stands for, counted from 0. */
  at: number
  status: string
  isBookmarked: boolean
  isActive: boolean
}

/** At most 120 marks for a file, each for as many segments. A short file needs none. */
export function minimapMarks(
  segments: readonly Pick<Segment, 'id' | 'status'>[],
  activeIndex: number,
  bookmarked: ReadonlySet<string>,
): MinimapMark[] {
  if (segments.length < 10) return []
  const size = Math.max(1, Math.ceil(segments.length / most))
  return Array.from({ length: Math.ceil(segments.length / size) }, (_, i) => {
    const { id, status } = segments[i * size]!
    return {
      at: i * size,
      status,
      isBookmarked: bookmarked.has(id),
      isActive: i === Math.floor(activeIndex / size),
    }
  })
}
