import type { Box, Point } from '#lib/shapes/box.ts'

/** Where the board's origin lies on the stage, in its pixels, and how many of these a unit of the board takes. */
export interface View extends Point {
  zoom: number
}

export interface Size {
  width: number
  height: number
}

export interface ZoomLimits {
  least: number
  most: number
}

export const toBoard = ({ x, y, zoom }: View, point: Point): Point => ({
  x: (point.x - x) / zoom,
  y: (point.y - y) / zoom,
})

export const toScreen = ({ x, y, zoom }: View, point: Point): Point => ({
  x: point.x * zoom + x,
  y: point.y * zoom + y,
})

/** Enlarged, while what lies under a point of the stage stays there. */
export function zoomedTo(view: View, zoom: number, at: Point, { least, most }: ZoomLimits): View {
  const next = Math.min(most, Math.max(least, zoom))
  const ratio = next / view.zoom
  return { x: at.x - (at.x - view.x) * ratio, y: at.y - (at.y - view.y) * ratio, zoom: next }
}

/** The part of the board that is seen. */
export const seenBox = ({ x, y, zoom }: View, { width, height }: Size): Box => ({
  x: -x / zoom,
  y: -y / zoom,
  width: width / zoom,
  height: height / zoom,
})

/** A box in the middle, as large as it fits; nothing for one without an extent. */
export function fitted(box: Box | undefined, size: Size, margin = 60, most = 2): View | undefined {
  if (!box || box.width <= 0 || box.height <= 0) return undefined
  const [wide, high] = [size.width - 2 * margin, size.height - 2 * margin]
  const zoom = Math.max(0.01, Math.min(wide / box.width, high / box.height, most))
  return {
    x: size.width / 2 - (box.x + box.width / 2) * zoom,
    y: size.height / 2 - (box.y + box.height / 2) * zoom,
    zoom,
  }
}

/** What a notch of a mouse wheel reports at least. */
const notch = 50
/** As much movement as makes one step, on a trackpad that reports it bit by bit. */
const oneStep = 100

/** How much a turn of the wheel enlarges. Small movements add up to one step; sideways ones don't count. */
export function wheelFactor(
  { deltaX, deltaY, deltaMode, ctrlKey }: WheelEvent,
  step = 0.1,
): number {
  if (Math.abs(deltaX) >= Math.abs(deltaY)) return 1
  const pixels = deltaMode === 0 ? deltaY : deltaY * notch
  if (Math.abs(pixels) >= notch) return pixels < 0 ? 1 + step : 1 - step
  // Two fingers that are spread on a trackpad arrive as a wheel with Ctrl, and what is below them spreads along.
  if (ctrlKey) return Math.exp(-pixels / 100)
  return (1 + step) ** (-pixels / oneStep)
}
