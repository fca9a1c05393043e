import { type ExitPayout, perShareOf } from '#lib/equity/scenarios/prepareExit.ts'
import { clamp, splitWhole, sum } from '#lib/number.ts'
import type { EscrowTranche } from './scenario.ts'

export interface EscrowLine {
  name: string
  type: string
  shares: number
  grossPayout: number
  escrowHeld: number
  upfrontPayout: number
  perShareUpfront: number
}

interface EscrowResult<Line extends EscrowLine = EscrowLine> {
  lines: Line[]
  totalEscrowAmount: number
  /** From 0 to 1. */
  escrowPct: number
}

export const totalEscrowPercent = (tranches: readonly EscrowTranche[]): number =>
  sum(tranches.map(({ percent }) => percent))

/**
 * Holds back the same part of every payout. With `digits` nobody's part has more of them, and the
 * parts still add up to what is held of all payouts together.
 */
export function applyEscrowHoldback<Payout extends ExitPayout>(
  payouts: readonly Payout[],
  exitValue: number,
  totalPercent: number,
  digits?: number,
): EscrowResult<EscrowLine & Payout> {
  const escrowPct = clamp(totalPercent, 0, 100) / 100
  const unit = 10 ** (digits ?? 0)
  const exact = payouts.map(({ payout }) => payout * escrowPct)
  const held =
    digits === undefined
      ? exact
      : splitWhole(Math.round(sum(exact) * unit), exact).map((units) => units / unit)
  return {
    lines: payouts.map((line, position) => {
      const escrowHeld = held[position]!
      const upfrontPayout = line.payout - escrowHeld
      return {
        ...line,
        grossPayout: line.payout,
        escrowHeld,
        upfrontPayout,
        perShareUpfront: perShareOf(upfrontPayout, line.shares),
      }
    }),
    totalEscrowAmount: exitValue * escrowPct,
    escrowPct,
  }
}

/** What is wrong, by the tranche's id and field, and "total" for all of them together. */
export function validateEscrowTranches(tranches: readonly EscrowTranche[]): Record<string, string> {
  const errors: Record<string, string> = {}
  const checkRange = (key: string, value: number, most: number) => {
    if (!Number.isFinite(value) || value < 0) errors[key] = '≥ 0'
    else if (value > most) errors[key] = `≤ ${most}`
  }
  for (const { id, label, percent, monthsFromExit } of tranches) {
    if (!label.trim()) errors[`${id}.label`] = 'Required'
    checkRange(`${id}.percent`, percent, 100)
    checkRange(`${id}.months`, monthsFromExit, 240)
  }
  if (totalEscrowPercent(tranches) > 100) errors.total = 'Total escrow > 100% of exit value'
  return errors
}

export function patchTranche(tranche: EscrowTranche, edit: Partial<EscrowTranche>): EscrowTranche {
  const merged = { ...tranche, ...edit }
  const figure = (value: number) => (Number.isFinite(value) ? value : 0)
  return {
    ...merged,
    percent: clamp(figure(merged.percent), 0, 100),
    monthsFromExit: clamp(Math.round(figure(merged.monthsFromExit)), 0, 240),
  }
}
