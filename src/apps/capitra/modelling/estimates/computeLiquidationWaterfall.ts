import { sum } from '#lib/number.ts'

export interface WaterfallHolder {
  id: string
  name: string
  type: 'founder' | 'esop' | 'investor'
  invested: number
  /** As if every share were common. */
  ownershipPct: number
  /** A multiple of what was invested; 0 for common holders. */
  liquidationPref: number
  participating: boolean
  /** A multiple of what was invested, or none. */
  participationCap: number | null
  /** The lowest is paid first. */
  seniority: number
}

/**
 * A quick estimate of who gets what, by parts of the company. Each preferred holder decides by itself whether to convert,
 * and what a cap cuts off is given to nobody, so that payouts may add up to less than the exit. What a sale pays the
 * company's own holders comes from `prepareExit`.
 */
export function computeLiquidationWaterfall(
  exitValue: number,
  holders: readonly WaterfallHolder[],
): Record<string, number> {
  const payouts = Object.fromEntries(holders.map(({ id }) => [id, 0]))
  if (!(exitValue > 0)) return payouts
  const preferred = holders.filter(({ liquidationPref }) => liquidationPref > 0)
  const preferenceOf = ({ invested, liquidationPref }: WaterfallHolder) =>
    invested * liquidationPref

  let remaining = exitValue
  const levels = Map.groupBy(preferred, ({ seniority }) => seniority)
  for (const [, level] of [...levels].sort(([one], [other]) => one - other)) {
    const owed = sum(level.map(preferenceOf))
    const part = remaining >= owed ? 1 : remaining / owed
    for (const holder of level) payouts[holder.id] = preferenceOf(holder) * part
    if (part < 1) return payouts
    remaining -= owed
  }

  const converting = preferred.filter(
    ({ id, participating, ownershipPct }) =>
      !participating && (exitValue * ownershipPct) / 100 > payouts[id]!,
  )
  const pool = remaining + sum(converting.map(({ id }) => payouts[id]!))
  for (const { id } of converting) payouts[id] = 0
  const sharing = holders.filter(
    (holder) => holder.liquidationPref === 0 || holder.participating || converting.includes(holder),
  )
  const whole = sum(sharing.map(({ ownershipPct }) => ownershipPct))
  if (!(whole > 0)) return payouts
  for (const holder of sharing) {
    const { id, invested, ownershipPct, liquidationPref, participationCap } = holder
    const paid = payouts[id]!
    const share = (pool * ownershipPct) / whole
    const isCapped = liquidationPref > 0 && holder.participating && participationCap !== null
    const room = isCapped ? Math.max(0, invested * participationCap - paid) : Infinity
    payouts[id] = paid + Math.min(share, room)
  }
  return payouts
}
