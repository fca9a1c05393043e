import { type Day, daysBetween } from '#lib/day.ts'
import {
  type FundraiseInvestor,
  fundraiseStages,
  type StageId,
  stageIndex,
} from '#lib/fundraising/records.ts'
import { mean } from '#lib/number.ts'

export interface FunnelStage {
  stage: string
  /** Who reached it. */
  entered: number
  /** Who went on from it. */
  converted: number
  /** Who is still there while the round goes on. */
  waiting: number
  /** "3 — Too early": how many were lost here, and why. */
  dropped: string[]
  avgDays: number
}

/** How many investors reached each stage, how many went on, and why the others didn't. */
export function retroFunnel(
  investors: readonly FundraiseInvestor[],
  today: Day,
  isClosed = true,
): FunnelStage[] {
  const placed = investors.map((investor) => ({ investor, place: stageIndex(investor.stage) }))
  return fundraiseStages.map(({ id, label }, i) => {
    const entered = placed.filter(({ place }) => place >= i)
    const isLast = i === fundraiseStages.length - 1
    const converted = isLast ? entered : entered.filter(({ place }) => place > i)
    const reasons = Map.groupBy(
      entered.filter(({ investor, place }) => place === i && investor.passedOn),
      ({ investor }) => investor.passReason?.trim() || 'No reason given',
    )
    const next = fundraiseStages[i + 1]?.id
    const days = entered.flatMap(({ investor: { reached = {}, passedOn } }) => {
      const from = reached[id]
      const until = (next && reached[next]) ?? passedOn ?? today
      return from && !isLast ? [Math.max(0, daysBetween(from, until))] : []
    })
    return {
      stage: id === 'first_meeting' ? 'First Meeting' : label,
      entered: entered.length,
      converted: converted.length,
      waiting: isClosed
        ? 0
        : entered.length -
          converted.length -
          (isLast ? 0 : [...reasons.values()].reduce((count, own) => count + own.length, 0)),
      dropped: [...reasons]
        .sort(([, a], [, b]) => b.length - a.length)
        .map(([reason, own]) => `${own.length} — ${reason}`),
      avgDays: Math.round(mean(days)),
    }
  })
}

/** How long it took: between stages on average, and for the first and the last to wire after their first day in the round. */
export function raiseTimes(investors: readonly FundraiseInvestor[]) {
  const between = (from: StageId, to: StageId) => {
    const days = investors.flatMap(({ reached = {} }) => {
      const [begin, end] = [reached[from], reached[to]]
      return begin && end ? [daysBetween(begin, end)] : []
    })
    return days.length > 0 ? Math.round(mean(days)) : undefined
  }
  const wired = investors
    .flatMap(({ name, reached = {} }) => {
      const [first, ...later] = Object.values(reached).sort()
      // Somebody who was entered with their wire took no time that anybody knows of.
      return first && later.length > 0 && reached.wired
        ? [{ name, days: daysBetween(first, reached.wired) }]
        : []
    })
    .sort((a, b) => a.days - b.days)
  return {
    toTermSheet: between('first_meeting', 'term_sheet'),
    toWire: between('term_sheet', 'wired'),
    fastest: wired[0],
    slowest: wired.at(-1),
  }
}
