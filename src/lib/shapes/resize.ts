import { type Box, middleOf, type TurnedBox, turned } from './box.ts'

export const handles = ['nw', 'n', 'ne', 'w', 'e', 'sw', 's', 'se'] as const
export type Handle = (typeof handles)[number]

/** The box that a handle makes which was pulled this far. The side or corner across from it stays where it is. */
export function computeResize(
  handle: Handle,
  x: number,
  y: number,
  width: number,
  height: number,
  dx: number,
  dy: number,
  keepAspect = false,
  least = 20,
): Box {
  const [isWest, isNorth] = [handle.includes('w'), handle.includes('n')]
  let wide = width
  let high = height
  if (handle.includes('e')) wide = Math.max(least, width + dx)
  if (isWest) wide = Math.max(least, width - dx)
  if (handle.includes('s')) high = Math.max(least, height + dy)
  if (isNorth) high = Math.max(least, height - dy)
  if (keepAspect && handle.length === 2) {
    const ratio = width / height
    if (wide / high > ratio) wide = high * ratio
    else high = wide / ratio
  }
  return {
    x: isWest ? x + width - wide : x,
    y: isNorth ? y + height - high : y,
    width: Math.round(wide),
    height: Math.round(high),
  }
}

/** A resized box moved so that what lies across from the handle stays where it was, as the box is turned. */
export function heldInPlace(handle: Handle, before: TurnedBox, after: Box): Box {
  const { rotation = 0 } = before
  if (!rotation) return after
  const across = (box: Box) => ({
    x: box.x + box.width * (handle.includes('w') ? 1 : handle.includes('e') ? 0 : 0.5),
    y: box.y + box.height * (handle.includes('n') ? 1 : handle.includes('s') ? 0 : 0.5),
  })
  const was = turned(across(before), middleOf(before), rotation)
  const is = turned(across(after), middleOf(after), rotation)
  return { ...after, x: after.x + was.x - is.x, y: after.y + was.y - is.y }
}

const whole = (degrees: number) => ((degrees % 360) + 360) % 360

/** A turn that ends within one round, in steps where that is wanted. */
export const turnedBy = (start: number, by: number, step = 0): number =>
  whole(step ? Math.round((start + by) / step) * step : start + by)
