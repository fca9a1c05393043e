/*
 * Writes a positive amount of minor units as money, and anything else as Free.
 */
import { useNotation } from '#core/ui/notation.ts'
import { fromMinor } from '../records/market.ts'

export function Price({ minor, currency }: { minor: number; currency: string }) {
  const { money } = useNotation()
  return <>{minor > 0 ? money(fromMinor(minor), currency) : 'Free'}</>
}
