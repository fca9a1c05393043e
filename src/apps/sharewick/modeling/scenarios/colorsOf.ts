import type { OwnershipRow } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { sliceColor } from '../../charts/sliceColor.ts'

const named = 10
export const restColor = sliceColor({ isRest: true }, 0)

/** A colour for each holder: the largest have their own, the others and the pool are grey. */
export function colorsOf(rows: readonly OwnershipRow[]): Map<string, string> {
  let position = 0
  return new Map(
    rows.map(({ id, type }) => {
      const isPool = type === 'pool'
      const color = !isPool && position >= named ? restColor : sliceColor({ isPool }, position)
      if (!isPool) position += 1
      return [id, color]
    }),
  )
}
