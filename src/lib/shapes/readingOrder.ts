import { type Box, holds, middleOf } from './box.ts'

/** Two that stand beside each other: the middle of one is level with the other. */
const isLevel = (a: Box, b: Box) =>
  Math.abs(middleOf(a).y - middleOf(b).y) < Math.min(a.height, b.height) / 2

function inRows<B extends Box>(boxes: readonly B[]): B[] {
  let left = boxes.toSorted((a, b) => a.y - b.y)
  const read: B[] = []
  while (left.length) {
    const [first] = left as [B]
    const row = left.filter((each) => each === first || isLevel(each, first))
    read.push(...row.toSorted((a, b) => a.x - b.x))
    const isRead = new Set(row)
    left = left.filter((each) => !isRead.has(each))
  }
  return read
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
