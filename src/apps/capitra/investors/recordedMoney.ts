import { loggedMoney, moneyOf } from '#lib/fundraising/loggedMoney.ts'
import {
  type FundraiseActivity,
  type FundraiseInvestor,
  stageIndex,
} from '#lib/fundraising/records.ts'
import { tidy } from '#lib/number.ts'

type Changed = Partial<FundraiseInvestor>
type Money = ReturnType<typeof moneyOf>

/** Words for the amount of what brings money; nothing for all else. */
export const moneyWords: Record<string, { label: string; help: string } | undefined> = {
  commitment: {
    label: 'Committed in all',
    help: 'Stands in place of what was committed before.',
  },
  wire_received: { label: 'Arrived now', help: 'Added to what arrived before.' },
}

/** How far somebody has come by the money that arrived; nothing before any has. */
function stageByMoney({ committedAmount, wiredAmount }: Money) {
  if (!wiredAmount) return ''
  return wiredAmount >= (committedAmount ?? 0) ? 'wired' : 'committed'
}

/** How far somebody has come by what was logged. */
function stageBy(type: string, money: Money) {
  if (type === 'term_sheet_received') return 'term_sheet'
  if (type === 'commitment') return stageByMoney(money) || 'committed'
  return type === 'wire_received' ? stageByMoney(money) : ''
}

/** What was typed or logged of somebody's money, also where a promise no longer counts. */
const moneyNow = ({ typedCommitment, wiredAmount }: FundraiseInvestor): Money => ({
  committedAmount: typedCommitment,
  wiredAmount,
})

/** What somebody corrects of an investor, and the stage to which the corrected amounts lead. */
export function withStage(investor: FundraiseInvestor, changed: Changed): Changed {
  const { stage, passedOn, wiredAmount = 0, typedWires = 0 } = investor
  const isMoney = 'typedCommitment' in changed || 'typedWires' in changed
  if (!isMoney || 'stage' in changed || passedOn) return changed
  const money = moneyNow({ ...investor, ...changed })
  if ('typedWires' in changed) {
    money.wiredAmount = tidy(wiredAmount - typedWires + (changed.typedWires ?? 0))
  }
  const isWired = stage === 'wired'
  const next = stageByMoney(money) || (isWired && wiredAmount ? 'committed' : '')
  const moves = isWired ? next === 'committed' : stageIndex(next) > stageIndex(stage)
  return moves ? { ...changed, stage: next } : changed
}

/**
 * What is logged changes its investor; their amounts follow by themselves. Nobody is moved back by it, but for whoever
 * promises more than has arrived, and whoever commits is in the round again.
 */
export function recordMoney(
  type: string,
  investor: FundraiseInvestor,
  amount: number | undefined,
): { changed: Changed; details: FundraiseActivity['details'] } {
  const { stage } = investor
  const money = moneyNow(investor)
  if (amount !== undefined && type === 'commitment') money.committedAmount = amount
  if (amount !== undefined && type === 'wire_received') {
    money.wiredAmount = tidy((money.wiredAmount ?? 0) + amount)
  }
  const changed: Changed = {}
  if (type === 'commitment' && investor.passedOn) {
    Object.assign(changed, { passedOn: undefined, passReason: undefined })
  }
  const next = stageBy(type, money)
  const isMore =
    amount !== undefined && stage === 'wired' && next === 'committed' && Boolean(money.wiredAmount)
  const moves = isMore || stageIndex(next) > stageIndex(stage)
  if (moves) changed.stage = next
  // So that the stage can be taken back.
  return { changed, details: moves ? { formerStage: stage } : {} }
}

/** The stage to which a correction leads; without an amount the activity is taken back. */
export function correctMoney(
  { id, type, details = {} }: Pick<FundraiseActivity, 'id' | 'type' | 'details'>,
  investor: FundraiseInvestor,
  /** All that was logged with the investor, the newest first. */
  activities: readonly FundraiseActivity[],
  amount?: number,
): Changed {
  const { stage, firstCommitment, typedWires } = investor
  if (stage !== stageBy(type, moneyNow(investor))) return {}
  const corrected = activities.map((one) => (one.id === id ? { ...one, amount } : one))
  const entered = { committedAmount: firstCommitment, wiredAmount: typedWires }
  const left = moneyOf(entered, loggedMoney(corrected))
  // What has arrived otherwise still stands.
  const next = amount === undefined && !left.wiredAmount ? details.formerStage : stageBy(type, left)
  return typeof next === 'string' && next && next !== stage ? { stage: next } : {}
}
