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

/** How far somebody has come by the money that arrived; nothing before any has. */
function stageByMoney({ committedAmount, wiredAmount }: Changed) {
  if (!wiredAmount) return ''
  return wiredAmount >= (committedAmount ?? 0) ? 'wired' : 'committed'
}

/** How far somebody has come by what was logged. */
function stageBy(type: string, amounts: Changed) {
  if (type === 'term_sheet_received') return 'term_sheet'
  if (type === 'commitment') return stageByMoney(amounts) || 'committed'
  return type === 'wire_received' ? stageByMoney(amounts) : ''
}

/** What somebody corrects of an investor, and the stage to which the corrected amounts lead. */
export function withStage(investor: FundraiseInvestor, changed: Changed): Changed {
  const { stage, passedOn, typedCommitment, wiredAmount } = investor
  const isMoney = 'committedAmount' in changed || 'wiredAmount' in changed
  if (!isMoney || 'stage' in changed || passedOn) return changed
  const isWired = stage === 'wired'
  const next =
    stageByMoney({ committedAmount: typedCommitment, wiredAmount, ...changed }) ||
    (isWired && wiredAmount ? 'committed' : '')
  const moves = isWired ? next === 'committed' : stageIndex(next) > stageIndex(stage)
  return moves ? { ...changed, stage: next } : changed
}

/**
 * What is logged changes its investor. Nobody is moved back by it, but for whoever promises more than has arrived, and
 * whoever commits is in the round again.
 */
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
  const isMore =
    amount !== undefined && stage === 'wired' && next === 'committed' && wiredAmount > 0
  const moves = isMore || stageIndex(next) > stageIndex(stage)
  if (moves) changed.stage = next
  return {
    changed,
    // So that all of it can be taken back.
    details: {
      ...(amount !== undefined && { amount }),
      ...(amount !== undefined && type === 'commitment' && { formerAmount: typedCommitment }),
      ...(moves && { formerStage: stage }),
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
  // What has arrived otherwise still stands.
  const isUndone = amount === undefined && !{ wiredAmount, ...changed }.wiredAmount
  const next = isUndone ? formerStage : left
  if (next && next !== stage) changed.stage = next
  return changed
}
