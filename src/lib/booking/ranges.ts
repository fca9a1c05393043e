/** Stretches of time in milliseconds, both ends included, in order and apart from each other. */
export type Range = readonly [from: number, to: number]

export function joined(ranges: readonly Range[]): Range[] {
  const all: [number, number][] = []
  for (const [from, to] of ranges.toSorted((a, b) => a[0] - b[0])) {
    if (to < from) continue
    const last = all.at(-1)
    if (last && from <= last[1]) last[1] = Math.max(last[1], to)
    else all.push([from, to])
  }
  return all
}

/** What is left without others, whose own ends stay: what ends at noon doesn't keep noon from beginning. */
export function without(ranges: readonly Range[], taken: readonly Range[]): Range[] {
  const blocks = taken.toSorted((a, b) => a[0] - b[0])
  let first = 0
  return ranges.flatMap(([from, to]) => {
    const left: Range[] = []
    // What ends before this range ends before all later ones, too.
    while (first < blocks.length && blocks[first]![1] <= from) first += 1
    let at = from
    for (let i = first; i < blocks.length && blocks[i]![0] < to; i++) {
      const [begin, end] = blocks[i]!
      if (end <= at) continue
      if (begin >= at) left.push([at, begin])
      at = end
    }
    return at <= to ? [...left, [at, to]] : left
  })
}

/** What lies in both. */
export function common(one: readonly Range[], other: readonly Range[]): Range[] {
  const both: Range[] = []
  let i = 0
  let j = 0
  while (i < one.length && j < other.length) {
    const [a, b] = [one[i]!, other[j]!]
    const [from, to] = [Math.max(a[0], b[0]), Math.min(a[1], b[1])]
    if (from <= to) both.push([from, to])
    if (a[1] < b[1]) i += 1
    else j += 1
  }
  return both
}

export const holds = (ranges: readonly Range[], at: number): boolean =>
  ranges.some(([from, to]) => from <= at && at <= to)
