import type { Placed } from './alignment.ts'
import { boundsOf, middleOf, type Point } from './box.ts'

export interface Position extends Point {
  id: string
}

const mean = (values: readonly number[]) =>
  values.reduce((sum, value) => sum + value, 0) / values.length
const total = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0)
const widest = (boxes: readonly Placed[]) => Math.max(...boxes.map(({ width }) => width))
const tallest = (boxes: readonly Placed[]) => Math.max(...boxes.map(({ height }) => height))

/** As one reads them: those of about the same height are one line. */
function inReadingOrder(boxes: readonly Placed[]): Placed[] {
  return boxes.toSorted((a, b) => {
    const [ca, cb] = [a.y + a.height / 2, b.y + b.height / 2]
    return Math.abs(ca - cb) > 0.4 * Math.max(a.height, b.height) ? ca - cb : a.x - b.x
  })
}

/** Where each row or column begins, and where the last one ends. */
function offsets(sizes: readonly number[], gap: number): { starts: number[]; end: number } {
  let at = 0
  const starts = sizes.map((size) => {
    const start = at
    at += size + gap
    return start
  })
  return { starts, end: at - gap }
}

/** A near-square grid in reading order, whose rows and columns are as large as what they hold. */
export function tidyUp(boxes: readonly Placed[], gap = 40): Position[] {
  if (boxes.length < 2) return boxes.map(({ id, x, y }) => ({ id, x, y }))
  const middles = boxes.map(middleOf)
  const center = { x: mean(middles.map(({ x }) => x)), y: mean(middles.map(({ y }) => y)) }
  const order = inReadingOrder(boxes)
  const across = Math.max(2, Math.round(Math.sqrt(boxes.length)))
  const of = (isIn: (k: number) => boolean) => order.filter((_, k) => isIn(k))
  const widths = Array.from({ length: across }, (_, column) => {
    const held = of((k) => k % across === column)
    return held.length ? widest(held) : 0
  })
  const heights = Array.from({ length: Math.ceil(boxes.length / across) }, (_, row) =>
    tallest(of((k) => Math.floor(k / across) === row)),
  )
  const [columns, rows] = [offsets(widths, gap), offsets(heights, gap)]
  const origin = { x: center.x - columns.end / 2, y: center.y - rows.end / 2 }
  return order.map(({ id, width, height }, k) => {
    const [column, row] = [k % across, Math.floor(k / across)]
    return {
      id,
      x: Math.round(origin.x + columns.starts[column]! + (widths[column]! - width) / 2),
      y: Math.round(origin.y + rows.starts[row]! + (heights[row]! - height) / 2),
    }
  })
}

interface Arrangement {
  gap: number
  centerX: number
  centerY: number
}

const centered = ({ id, width, height }: Placed, x: number, y: number): Position => ({
  id,
  x: x - width / 2,
  y: y - height / 2,
})

export function arrangeGrid(
  boxes: readonly Placed[],
  { gap, centerX, centerY }: Arrangement,
): Position[] {
  if (!boxes.length) return []
  const across = Math.ceil(Math.sqrt(boxes.length))
  const [w, h] = [widest(boxes), tallest(boxes)]
  const left = centerX - (across * (w + gap) - gap) / 2
  const top = centerY - (Math.ceil(boxes.length / across) * (h + gap) - gap) / 2
  return boxes.map((box, k) =>
    centered(
      box,
      left + (k % across) * (w + gap) + w / 2,
      top + Math.floor(k / across) * (h + gap) + h / 2,
    ),
  )
}

/** One above two above four above eight. */
export function arrangePyramid(
  boxes: readonly Placed[],
  { gap, centerX, centerY }: Arrangement,
): Position[] {
  if (boxes.length < 2) return boxes.map((box) => centered(box, centerX, centerY))
  const [w, h] = [widest(boxes), tallest(boxes)]
  const rows: Placed[][] = []
  for (let from = 0, size = 1; from < boxes.length; from += size, size *= 2) {
    rows.push(boxes.slice(from, from + size))
  }
  const [across, down] = [w + gap, h + 1.5 * gap]
  const top = centerY - (rows.length * down - 0.5 * gap) / 2
  return rows.flatMap((row, r) => {
    const left = centerX - (row.length * across - gap) / 2
    return row.map((box, k) => centered(box, left + k * across + w / 2, top + r * down + h / 2))
  })
}

export function arrangeRow(
  boxes: readonly Placed[],
  { gap, centerX, centerY }: Arrangement,
): Position[] {
  let x = centerX - (total(boxes.map(({ width }) => width)) + (boxes.length - 1) * gap) / 2
  return boxes.map(({ id, width, height }) => {
    const place = { id, x, y: centerY - height / 2 }
    x += width + gap
    return place
  })
}

export function arrangeColumn(
  boxes: readonly Placed[],
  { gap, centerX, centerY }: Arrangement,
): Position[] {
  let y = centerY - (total(boxes.map(({ height }) => height)) + (boxes.length - 1) * gap) / 2
  return boxes.map(({ id, width, height }) => {
    const place = { id, x: centerX - width / 2, y }
    y += height + gap
    return place
  })
}

const spacing = 30

/** Arranges a selection about its own middle: "grid", "horizontal", "vertical", "circle" or "tree". */
export function computeSelectionLayout(kind: string, boxes: readonly Placed[]): Map<string, Point> {
  const bounds = boundsOf(boxes.map(({ x, y, width, height }) => ({ x, y, width, height })))
  if (!bounds) return new Map()
  const { x: centerX, y: centerY } = middleOf(bounds)
  const order = boxes.toSorted((a, b) => a.y - b.y || a.x - b.x)
  const about = { gap: spacing, centerX, centerY }
  const ways: Record<string, () => Position[]> = {
    grid: () => arrangeGrid(order, about),
    horizontal: () => arrangeRow(order, about),
    vertical: () => arrangeColumn(order, about),
    circle: () => {
      const size = Math.max(widest(order), tallest(order))
      const radius = Math.max(1.5 * size, (order.length * (size + spacing)) / (2 * Math.PI))
      return order.map((box, k) => {
        const angle = (2 * Math.PI * k) / order.length - Math.PI / 2
        return centered(box, centerX + radius * Math.cos(angle), centerY + radius * Math.sin(angle))
      })
    },
    tree: () => {
      const [w, h] = [widest(order), tallest(order)]
      const [root, ...children] = order
      const left = centerX - (children.length * (w + spacing) - spacing) / 2
      return [
        { id: root!.id, x: centerX - root!.width / 2, y: centerY - h - 2 * spacing },
        ...children.map(({ id, width }, k) => ({
          id,
          x: left + k * (w + spacing) + (w - width) / 2,
          y: centerY + spacing,
        })),
      ]
    },
  }
  return new Map(ways[kind]?.().map(({ id, x, y }) => [id, { x, y }]))
}
