/** What the owners of deals bring. Rankings are open to every member: whoever reads the deals can add them up. */
import { type Month, monthsAround } from '../zone.ts'
import { type Activity, byDeal, type Deal, halfUp, percentOf, sumOf } from './deal.ts'
import {
  averageValue,
  type Clock,
  closedIn,
  computePipelineFigures,
  isIn,
  isLost,
  isOpen,
  isWon,
  localClock,
  meanOf,
  monthText,
  timesOf,
} from './figures.ts'

/**
 * The activities are those of the owner's deals, whoever carried them out.
 */
export interface Rep {
  ownerId: string
  name: string
  deals: readonly Deal[]
  activities: readonly Activity[]
}

/** Deals by their owner, under the names by which colleagues know each other. */
export function groupDealsByRep(
  deals: readonly Deal[],
  activities: readonly Activity[],
  nameOf: (ownerId: string) => string,
): Rep[] {
  const held = byDeal(activities)
  // Built from the deals, so an owner without any doesn't appear. Deals without an owner share one
  // entry, "Nobody", and an owner for whom `nameOf` has only an empty name is shown by the first
  // four characters of the id.
  return [...Map.groupBy(deals, ({ ownerId }) => ownerId)].map(([ownerId, own]) => ({
    ownerId,
    name: ownerId ? nameOf(ownerId) || `Rep ${ownerId.slice(0, 4)}` : 'Nobody',
    deals: own,
    activities: own.flatMap(({ id }) => held.get(id) ?? []),
  }))
}

export function computeRepMetrics({ deals, activities }: Rep) {
  const figures = computePipelineFigures(deals)
  // Any completion moment counts; whether it was on time makes no difference.
  const completedActivities = activities.filter(({ completedAt }) => completedAt).length
  return {
    openDeals: figures.openCount,
    wonDeals: figures.wonCount,
    lostDeals: figures.lostCount,
    winRate: figures.winRate,
    openPipeline: figures.totalPipeline,
    wonRevenue: figures.wonRevenue,
    avgDealSize: figures.avgDealSize,
    avgCycleDays: figures.avgCycleDays,
    totalActivities: activities.length,
    completedActivities,
    actCompletionRate: percentOf(completedActivities, activities.length),
    velocity: figures.velocity,
  }
}
/**
 * Taken from the function, so that a figure added there is known to the radar without a second
 * list.
 */
export type RepMetrics = ReturnType<typeof computeRepMetrics>

export const computeRepMonthlyRevenue = (
  { deals }: Pick<Rep, 'deals'>,
  { now, zone }: Clock = localClock(),
) =>
  monthsAround(zone, now, 5).map((month: Month) => {
    // Wins belong to the month of closing, new deals to that of their creation, so one deal may
    // count in two months.
    const won = closedIn(deals, month).filter(isWon)
    return {
      name: monthText(month.key, ''),
      wonRevenue: sumOf(won),
      wonCount: won.length,
      newDeals: deals.filter((deal) => isIn(month, timesOf(deal).created)).length,
    }
  })

/**
 * Brings figures of different sizes to one scale of 100. Open value fills it at twice the won
 * revenue, so 20,000 against 40,000 gives 25. Without revenue the divisor is 1, and almost any
 * pipeline fills the scale. A velocity of 10,000, a deal size of 50,000 or 10 open and won deals
 * fill theirs.
 */
export function buildRepRadar(metrics: RepMetrics) {
  const { wonRevenue, openPipeline, openDeals, wonDeals, velocity, avgDealSize } = metrics
  const entries: Record<string, number> = {
    'Win Rate': metrics.winRate,
    Pipeline: Math.min(100, halfUp((openPipeline / (wonRevenue > 0 ? wonRevenue : 1)) * 50)),
    Activity: metrics.actCompletionRate,
    Velocity: Math.min(100, halfUp(velocity / 100)),
    'Deal Size': Math.min(100, halfUp(avgDealSize / 500)),
    Volume: Math.min(100, (openDeals + wonDeals) * 10),
  }
  return Object.entries(entries).map(([subject, value]) => ({ subject, value, fullMark: 100 }))
}

// ---------------------------------------------------------------- the team

export interface TeamMember {
  userId: string
  displayName: string
  avatarUrl: string | null
  role: string
}

export interface MemberStats {
  member: TeamMember
  openDeals: number
  totalPipelineValue: number
  wonDeals: number
  wonRevenue: number
  lostDeals: number
  winRate: number
  avgDealSize: number
  activitiesLogged: number
  avgProbability: number
}

/** The members' figures, who won most first. An activity counts for the owner of its deal. */
export function computeMemberStats(
  members: readonly TeamMember[],
  deals: readonly Deal[],
  activities: readonly Activity[],
): MemberStats[] {
  // Deals of owners who are not among the members count for nobody, while members without deals
  // stay in the list with zeros.
  const owned = Map.groupBy(deals, ({ ownerId }) => ownerId)
  const held = byDeal(activities)
  return members
    .map((member): MemberStats => {
      const own = owned.get(member.userId) ?? []
      const [open, won, lost] = [own.filter(isOpen), own.filter(isWon), own.filter(isLost)]
      // Average size and probability are over the open deals, the win rate over the closed ones.
      return {
        member,
        openDeals: open.length,
        totalPipelineValue: sumOf(open),
        wonDeals: won.length,
        wonRevenue: sumOf(won),
        lostDeals: lost.length,
        winRate: percentOf(won.length, won.length + lost.length),
        avgDealSize: halfUp(averageValue(open)),
        activitiesLogged: own.reduce((sum, { id }) => sum + (held.get(id)?.length ?? 0), 0),
        avgProbability: halfUp(meanOf(open, ({ probability }) => probability)),
      }
    })
    .sort((a, b) => b.wonRevenue - a.wonRevenue)
}

export function computeTeamTotals(stats: readonly MemberStats[]) {
  // `member` is left out of the keys because it is the one field that can't be added up.
  const total = (key: Exclude<keyof MemberStats, 'member'>) =>
    stats.reduce((sum, each) => sum + each[key], 0)
  // The team's rate comes from the summed counts, not from the members' rates: 1 win of 1 and 1 of
  // 9 make 2 of 10, where the mean of both rates would be above 55 percent.
  const won = total('wonDeals')
  return {
    totalPipeline: total('totalPipelineValue'),
    totalWonRevenue: total('wonRevenue'),
    totalDeals: total('openDeals'),
    totalWon: won,
    winRate: percentOf(won, won + total('lostDeals')),
    totalActivities: total('activitiesLogged'),
  }
}
