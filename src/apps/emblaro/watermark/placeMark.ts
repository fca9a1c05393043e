export const markPositions = [
  { value: 'top-left', label: 'Top left' },
  { value: 'top-center', label: 'Top' },
  { value: 'top-right', label: 'Top right' },
  { value: 'center', label: 'Middle' },
  { value: 'bottom-left', label: 'Bottom left' },
  { value: 'bottom-center', label: 'Bottom' },
  { value: 'bottom-right', label: 'Bottom right' },
] as const
export type MarkPosition = (typeof markPositions)[number]['value']

/** Where a mark's lower line stands, with a margin on every side. */
export function watermarkAnchor(
  position: string,
  width: number,
  height: number,
  markHeight: number,
): { x: number; y: number } {
  const [line, side] = position.split('-')
  const isKnown = markPositions.some(({ value }) => value === position)
  if (!isKnown || line === 'center') return { x: width / 2, y: height / 2 }
  const x = side === 'left' ? 0.08 * width : side === 'right' ? 0.92 * width : width / 2
  return { x, y: line === 'top' ? 0.08 * height + markHeight : 0.92 * height }
}

interface Grid {
  width: number
  height: number
  stepX: number
  stepY: number
  /** In degrees, about the upper left corner. */
  angle: number
}

/** The first place and how many steps there are, so that the range is covered on both sides. */
function span(from: number, to: number, step: number, least: number, most: number) {
  const before = Math.max(0, Math.ceil((from - least) / step))
  const places: number[] = []
  for (let at = from - before * step; at < Math.max(to, most); at += step) places.push(at)
  return places
}

/**
 * The places of a tiled mark. Turned by an angle, the usual grid may leave a corner of a wide picture bare, and
 * then it goes on in whole steps.
 */
export function tilesOver({
  width,
  height,
  stepX,
  stepY,
  angle,
}: Grid): { x: number; y: number }[] {
  const turn = (-angle * Math.PI) / 180
  const corners = [
    [0, 0],
    [width, 0],
    [0, height],
    [width, height],
  ].map(([x = 0, y = 0]) => ({
    x: x * Math.cos(turn) - y * Math.sin(turn),
    y: x * Math.sin(turn) + y * Math.cos(turn),
  }))
  const [columns, rows] = (['x', 'y'] as const).map((axis) => {
    const all = corners.map((corner) => corner[axis])
    const [length, step] = axis === 'x' ? [width, stepX] : [height, stepY]
    // A mark of no size would never reach the other side.
    const whole = Math.max(1, step)
    return span(-length, 2 * length, whole, Math.min(...all) - whole, Math.max(...all) + whole)
  })
  return rows!.flatMap((y) => columns!.map((x) => ({ x, y })))
}
