import {
  type FundraiseActivity,
  type FundraiseInvestor,
  stageIndex,
} from '#lib/fundraising/records.ts'
import { tidy } from '#lib/number.ts'

type Changed = Partial<FundraiseInvestor>

/** Words for the amount of what brings money; nothing for all else. */
export const moneyWords: Record<string, { label: string; help: string } | undefined> = {
  commitment: {
    label: 'Committed in all',
    help: 'Stands in place of what was committed before.',
  },
  wire_received: { label: 'Arrived now', help: 'Added to what arrived before.' },
}

/** How far somebody has come by what was logged. */
function stageBy(type: string, { committedAmount = 0, wiredAmount = 0 }: Changed) {
  if (type === 'term_sheet_received') return 'term_sheet'
  if (type === 'commitment') return 'committed'
  if (type !== 'wire_received' || wiredAmount === 0) return ''
  return wiredAmount >= committedAmount ? 'wired' : 'committed'
}

/** What is logged changes its investor: nobody is moved back by it, and whoever commits is in the round again. */
export function recordMoney(
  type: string,
  investor: FundraiseInvestor,
  amount: number | undefined,
): { changed: Changed; details: FundraiseActivity['details'] } {
  const { typedCommitment, wiredAmount = 0, stage } = investor
  const changed: Changed = {}
  if (amount !== undefined && type === 'commitment') changed.committedAmount = amount
  if (amount !== undefined && type === 'wire_received') {
    changed.wiredAmount = tidy(wiredAmount + amount)
  }
  if (type === 'commitment' && investor.passedOn) {
    Object.assign(changed, { passedOn: undefined, passReason: undefined })
  }
  const next = stageBy(type, { ...investor, ...changed })
  const isFurther = stageIndex(next) > stageIndex(stage)
  if (isFurther) changed.stage = next
  return {
    changed,
    // So that all of it can be taken back.
    details: {
      ...(amount !== undefined && { amount }),
      ...(amount !== undefined && type === 'commitment' && { formerAmount: typedCommitment }),
      ...(isFurther && { formerStage: stage }),
    },
  }
}

/** What a correction changes with the investor; without an amount the activity is taken back. */
export function correctMoney(
  { type, details = {} }: Pick<FundraiseActivity, 'type' | 'details'>,
  investor: FundraiseInvestor,
  amount?: number,
): Changed {
  const { amount: before = 0, formerAmount, formerStage } = details as Record<string, never>
  const { typedCommitment, wiredAmount = 0, stage } = investor
  const changed: Changed = {}
  if (type === 'wire_received' && amount !== before) {
    changed.wiredAmount = Math.max(0, tidy(wiredAmount - before + (amount ?? 0))) || undefined
  }
  // A later commitment stands.
  if (type === 'commitment' && before && typedCommitment === before && amount !== before) {
    changed.committedAmount = amount ?? formerAmount
  }
  if (stage !== stageBy(type, investor)) return changed
  const left = stageBy(type, { ...investor, committedAmount: typedCommitment, ...changed })
  // Of several wires, what the others brought still stands.
  const isUndone = amount === undefined && (type !== 'wire_received' || left === '')
  const next = isUndone ? formerStage : left
  if (next && next !== stage) changed.stage = next
  return changed
}
