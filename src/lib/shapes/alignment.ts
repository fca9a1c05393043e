import { type Box, boundsOf } from './box.ts'

export interface Placed extends Box {
  id: string
}
/** Where things go: only what moves, and only along the axes on which it does. */
export type Places = Map<string, { x?: number; y?: number }>

export type Alignment =
  'left' | 'center' | 'right' | 'top' | 'middle' | 'bottom' | 'distribute-h' | 'distribute-v'

/** Outer ones stay, and the gaps between all become the same. */
function spread(boxes: readonly Placed[], at: 'x' | 'y', size: 'width' | 'height'): Places {
  const places: Places = new Map()
  if (boxes.length < 3) return places
  const sorted = boxes.toSorted((a, b) => a[at] - b[at])
  const [first, last] = [sorted[0]!, sorted.at(-1)!]
  const filled = sorted.reduce((sum, box) => sum + box[size], 0)
  const gap = (last[at] + last[size] - first[at] - filled) / (sorted.length - 1)
  let cursor = first[at]
  for (const box of sorted) {
    places.set(box.id, { [at]: cursor })
    cursor += box[size] + gap
  }
  return places
}

export function aligned(kind: Alignment, boxes: readonly Placed[]): Places {
  if (kind === 'distribute-h') return spread(boxes, 'x', 'width')
  if (kind === 'distribute-v') return spread(boxes, 'y', 'height')
  const bounds = boundsOf(boxes.map(({ x, y, width, height }) => ({ x, y, width, height })))
  if (!bounds || boxes.length < 2) return new Map()
  const { x, y, width, height } = bounds
  const placeOf: Record<typeof kind, (box: Placed) => { x?: number; y?: number }> = {
    left: () => ({ x }),
    center: (box) => ({ x: x + width / 2 - box.width / 2 }),
    right: (box) => ({ x: x + width - box.width }),
    top: () => ({ y }),
    middle: (box) => ({ y: y + height / 2 - box.height / 2 }),
    bottom: (box) => ({ y: y + height - box.height }),
  }
  const moved = boxes.flatMap((box) => {
    const place = placeOf[kind](box)
    const isThere = (place.x ?? box.x) === box.x && (place.y ?? box.y) === box.y
    return isThere ? [] : [[box.id, place] as const]
  })
  return new Map(moved)
}
