import { type Box, holds, middleOf } from './box.ts'

/** Two that stand beside each other: the middle of one is level with the other. */
const isLevel = (a: Box, b: Box) =>
  Math.abs(middleOf(a).y - middleOf(b).y) < Math.min(a.height, b.height) / 2

/** On a board of thousands everything further on is another row. */
const longestRow = 1000

function inRows<B extends Box>(boxes: readonly B[]): B[] {
  const fromTop = boxes.toSorted((a, b) => a.y - b.y)
  const read = new Set<B>()
  fromTop.forEach((first, i) => {
    if (read.has(first)) return
    const row = [first]
    for (const each of fromTop.slice(i + 1, i + 1 + longestRow)) {
      if (each.y > first.y + first.height) break
      if (!read.has(each) && isLevel(each, first)) row.push(each)
    }
    for (const each of row.sort((a, b) => a.x - b.x)) read.add(each)
  })
  return [...read]
}

/** Boxes as they are read: row by row, and what lies in a frame right after it. */
export function readingOrder<B extends Box>(
  boxes: readonly B[],
  isFrame: (box: B) => boolean = () => false,
): B[] {
  const frames = boxes.filter(isFrame)
  const inside = new Map<B, B[]>(frames.map((frame) => [frame, []]))
  const outside: B[] = []
  for (const box of boxes) {
    const frame = inside.has(box) ? undefined : frames.find((each) => holds(each, middleOf(box)))
    const place = frame ? inside.get(frame)! : outside
    place.push(box)
  }
  return inRows(outside).flatMap((box) => [box, ...inRows(inside.get(box) ?? [])])
}
