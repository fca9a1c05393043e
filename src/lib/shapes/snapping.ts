import type { Box } from './box.ts'

/** A line that shows what is level with what, or how far apart two boxes are. */
export interface Guide {
  type: 'vertical' | 'horizontal'
  position: number
  from: number
  to: number
  distance?: { value: number; labelX: number; labelY: number }
}

export interface Snapped {
  x: number
  y: number
  guides: Guide[]
}

export const snapThreshold = 6

/** Gaps from here on are too wide to be meant. */
const widestGap = 200

interface Line {
  start: number
  end: number
  middle: number
}

const across = ({ x, width }: Box): Line => ({ start: x, end: x + width, middle: x + width / 2 })
const down = ({ y, height }: Box): Line => ({ start: y, end: y + height, middle: y + height / 2 })

/** How far to the nearest edge or middle; of two that are equally near the first. */
function pull(own: Line, others: readonly Line[], threshold: number): number {
  let best = threshold
  let by = 0
  const look = (from: number, to: number) => {
    const distance = Math.abs(from - to)
    if (distance >= best) return
    best = distance
    by = to - from
  }
  for (const { start, end, middle } of others) {
    look(own.start, start)
    look(own.start, end)
    look(own.start, middle)
    look(own.end, start)
    look(own.end, end)
    look(own.end, middle)
    look(own.middle, middle)
    look(own.middle, start)
    look(own.middle, end)
  }
  return by
}

const places = ({ start, end, middle }: Line) => [start, end, middle]

/** Where two boxes stand level, and the gap between them along the other axis. */
function gapBetween(own: Line, other: Line, ownSide: Line, otherSide: Line) {
  const from = Math.max(ownSide.start, otherSide.start)
  const to = Math.min(ownSide.end, otherSide.end)
  if (from > to) return undefined
  const span = own.start > other.end ? [other.end, own.start] : [own.end, other.start]
  const gap = span[1]! - span[0]!
  if (gap <= 0 || gap >= widestGap) return undefined
  return { from: span[0]!, to: span[1]!, gap, at: (from + to) / 2 }
}

/**
 * A moving box pulled onto the edges and middles of others, with the lines that show it. The others should be those in
 * view: among thousands there is one near every place.
 */
export function snapToElements(
  box: Box,
  others: readonly Box[],
  threshold = snapThreshold,
): Snapped {
  const [columns, rows] = [others.map(across), others.map(down)]
  const x = box.x + pull(across(box), columns, threshold)
  const y = box.y + pull(down(box), rows, threshold)
  const [own, ownRow] = [across({ ...box, x }), down({ ...box, y })]

  const level: Guide[] = []
  const add = (guide: Guide) => {
    const isKnown = level.some(
      ({ type, position }) => type === guide.type && Math.abs(position - guide.position) < 1,
    )
    if (!isKnown) level.push(guide)
  }
  const line = (type: Guide['type'], position: number, a: Line, b: Line): Guide => ({
    type,
    position,
    from: Math.min(a.start, b.start) - 10,
    to: Math.max(a.end, b.end) + 10,
  })
  const gaps: Guide[] = []
  for (const [i, column] of columns.entries()) {
    const row = rows[i]!
    for (const at of places(own)) {
      if (places(column).some((place) => Math.abs(place - at) < 1)) {
        add(line('vertical', at, ownRow, row))
      }
    }
    for (const at of places(ownRow)) {
      if (places(row).some((place) => Math.abs(place - at) < 1)) {
        add(line('horizontal', at, own, column))
      }
    }
    const beside = gapBetween(own, column, ownRow, row)
    if (beside) {
      const { from, to, gap, at } = beside
      const distance = { value: Math.round(gap), labelX: (from + to) / 2, labelY: at }
      gaps.push({ type: 'horizontal', position: at, from, to, distance })
    }
    const above = gapBetween(ownRow, row, own, column)
    if (above) {
      const { from, to, gap, at } = above
      const distance = { value: Math.round(gap), labelX: at, labelY: (from + to) / 2 }
      gaps.push({ type: 'vertical', position: at, from, to, distance })
    }
  }
  return { x, y, guides: [...level, ...gaps] }
}
