import { type Activity, type Deal, loggedTypes, percentOf } from './deal.ts'
import { isWon } from './figures.ts'

export interface ActivityTypeEntry {
  type: Activity['type']
  totalCount: number
  completionRate: number
  winRateWithActivity: number
  avgActivitiesPerWon: number
  wonDeals: number
  lostDeals: number
  associatedDeals: number
  impact: 'high' | 'medium' | 'low'
}

/** How often each kind of activity is done, and how the deals went that it was about. */
export function computeActivityTypes(
  deals: readonly Deal[],
  activities: readonly Activity[],
): ActivityTypeEntry[] {
  const byId = new Map(deals.map((deal) => [deal.id, deal]))
  const closed = deals.filter(({ outcome }) => outcome !== 'open')
  const overall = percentOf(closed.filter(isWon).length, closed.length)
  const held = Map.groupBy(
    activities.filter(({ dealId }) => byId.has(dealId)),
    ({ type }) => type,
  )
  return loggedTypes
    .map((type): ActivityTypeEntry => {
      const own = held.get(type) ?? []
      const touched = [...new Set(own.map(({ dealId }) => dealId))].map((id) => byId.get(id)!)
      const won = touched.filter(isWon).length
      const lost = touched.filter(({ outcome }) => outcome === 'lost').length
      const onWon = own.filter(({ dealId }) => isWon(byId.get(dealId)!)).length
      const winRate = percentOf(won, won + lost)
      return {
        type,
        totalCount: own.length,
        completionRate: percentOf(own.filter(({ completedAt }) => completedAt).length, own.length),
        winRateWithActivity: winRate,
        avgActivitiesPerWon: won ? Math.round((onWon / won) * 10) / 10 : 0,
        wonDeals: won,
        lostDeals: lost,
        associatedDeals: touched.length,
        // Of few deals, a difference says nothing.
        impact:
          won + lost < 5 || winRate <= overall
            ? 'low'
            : winRate >= overall + 10
              ? 'high'
              : 'medium',
      }
    })
    .sort((a, b) => b.totalCount - a.totalCount)
}

export interface SendHour {
  weekday: number
  hour: number
  sent: number
  opened: number
}

export interface SendCell {
  sent: number
  opened: number
  rate: number
}

/** The open rate of mails by weekday and hour, and the best time to send. */
export function computeSendGrid(found: readonly SendHour[], hours: readonly number[]) {
  const cells = new Map(found.map((each) => [`${each.weekday} ${each.hour}`, each]))
  const grid = Array.from({ length: 7 }, (_, weekday) =>
    hours.map((hour): SendCell => {
      const { sent = 0, opened = 0 } = cells.get(`${weekday} ${hour}`) ?? {}
      return { sent, opened, rate: sent ? opened / sent : 0 }
    }),
  )
  const best = { day: 0, hour: hours[0] ?? 0, rate: 0, sent: 0 }
  grid.forEach((row, day) => {
    row.forEach(({ sent, rate }, i) => {
      if (sent >= 2 && rate > best.rate) Object.assign(best, { day, hour: hours[i], rate, sent })
    })
  })
  return {
    grid,
    best,
    maxRate: Math.max(0, ...grid.flat().map(({ rate }) => rate)) || 1,
    total: found.reduce((sum, { sent }) => sum + sent, 0),
  }
}
