/*
 * Pins down where a single mark is anchored and which points a tiled mark covers. The tiling part
 * checks exact grid values without rotation, then turns the points itself and looks for one near
 * each picture corner.
 */
import { expect, it } from 'vitest'
import { tilesOver, watermarkAnchor } from './placeMark.ts'

it.each([
  ['top-left', 80, 98],
  ['top-right', 920, 98],
  ['bottom-left', 80, 552],
  ['bottom-center', 500, 552],
  ['center', 500, 300],
  ['elsewhere', 500, 300],
])('anchors a mark at %s', (position, x, y) => {
  expect(watermarkAnchor(position, 1000, 600, 50)).toEqual({ x, y })
})

it('covers the usual grid, and every corner at any angle', () => {
  const straight = tilesOver({ width: 100, height: 60, stepX: 30, stepY: 20, angle: 0 })
  expect(straight[0]).toEqual({ x: -100, y: -60 })
  // Columns run from -100 in steps of 30 and stop before 200, so the last one stands at 170.
  expect(Math.max(...straight.map(({ x }) => x))).toBe(170)
  for (const angle of [-90, -45, 30, 45, 90, 180]) {
    const grid = { width: 1600, height: 900, stepX: 200, stepY: 120, angle }
    const turn = (angle * Math.PI) / 180
    const placed = tilesOver(grid).map(({ x, y }) => [
      x * Math.cos(turn) - y * Math.sin(turn),
      x * Math.sin(turn) + y * Math.cos(turn),
    ])
    for (const [cornerX, cornerY] of [
      [0, 0],
      [1600, 0],
      [0, 900],
      [1600, 900],
    ] as const) {
      const nearest = Math.min(...placed.map(([x, y]) => Math.hypot(x! - cornerX, y! - cornerY)))
      expect(nearest, `${angle}° at ${cornerX}/${cornerY}`).toBeLessThan(Math.hypot(200, 120))
    }
  }
  // A step of 0 is raised to 1 in `tilesOver`; otherwise its loop would never end.
  expect(tilesOver({ width: 5, height: 5, stepX: 0, stepY: 0, angle: 0 }).length).toBeGreaterThan(0)
})
