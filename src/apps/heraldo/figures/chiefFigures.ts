/*
 * A React hook that gathers the marketing figures of a workspace and boils each view down to a
 * short phrase, keyed by the view's place. It reads the queries first, derives shared values such
 * as the ranked campaigns and the busiest hour, and builds the record from them at the end. The
 * calculations lie in the rules modules it imports. An undefined entry means there is nothing to
 * say, which also covers queries still loading, as their data falls back to empty lists or
 * undefined.
 */
import { useQuery } from '@tanstack/react-query'
import { counted, writeMoney } from '#core/ui/notation.ts'
import { percent, sendRates } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { dayIn } from '#lib/zone.ts'
import { plannedSends } from '../calendar/plannedSends.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { listDaysOf } from '../records/audiences.ts'
import { useZone } from '../settings/zone.ts'
import { benchmarkCampaigns, scoreMatrix } from './campaigns/campaignRules.ts'
import { analyseSubjects, bySubject } from './campaigns/subjectRules.ts'
import { testsOf } from './campaigns/Tests.tsx'
import { deliveryRates, placementSummary } from './delivery/deliveryRules.ts'
import { placementTests } from './delivery/placementTests.ts'
import { sumReturns, useReturns } from './money/returns.ts'
import { useScores } from './overview/useScores.ts'
import {
  countsBy,
  devicesOf,
  useAudienceFigures,
  useCampaignResults,
  useSettledResults,
} from './parts/figureQueries.ts'
import { count, useCountsOpens } from './parts/pieces.tsx'
import { lifecycle, retentionOf, rfmSegments, tagStats } from './readers/readerRules.ts'
import {
  countryName,
  engagementWindows,
  hourName,
  normaliseDevice,
  openingTimes,
  type WeekHour,
  weekdays,
} from './times/timeRules.ts'

/** What each view has to say in a word, by its place. One that has nothing to say yet is left out. */
export function useChiefFigures(): Record<string, string | undefined> {
  // The hooks run unconditionally and in the same order on each render, as React requires, so
  // conditions belong below them.
  const { workspaceId } = useMarketing()
  const { counts, mail, list } = useScores()
  const { data: results = [] } = useCampaignResults()
  const { data: settled = [] } = useSettledResults()
  const { data: devices = [] } = useQuery(devicesOf(workspaceId, 30))
  const { data: week } = useQuery(countsBy(workspaceId, 'hour', 90))
  const { query, isJudged } = useAudienceFigures()
  const { data: days = [] } = useQuery(listDaysOf(workspaceId, 30))
  const { data: tests = [] } = useQuery(testsOf(workspaceId))
  const { rows: plans } = plannedSends.useList(workspaceId)
  const { rows: seeds } = placementTests.useList(workspaceId)
  const returns = useReturns('last_touch')
  const countsOpens = useCountsOpens()
  const zone = useZone()
  const audience = query.data

  // Drops a phrase when the workspace has sent nothing, since a rate over no mails would mislead.
  // The text itself is built either way.
  const sent = <Text>(text: Text) => (counts.sent > 0 ? text : undefined)
  const rates = sendRates(counts)
  const delivery = deliveryRates(counts)
  // Where opens aren't counted this list is empty, and that alone silences the benchmarks,
  // subjects, content, leaderboard and matrix views. toSorted leaves the array held by the query
  // untouched. The order, best open rate first, is what the leaderboard and matrix rely on.
  const opened = countsOpens ? settled.toSorted((a, b) => b.openRate - a.openRate) : []
  // Takes the first match in the order the query delivers, passing over unknown names and those
  // without opens.
  const first = (kind: string) =>
    devices.find((each) => each.kind === kind && each.name !== 'Unknown' && each.opens > 0)?.name
  const hours = (week ?? []) as WeekHour[]
  // Stays undefined when there is no best window, and the view is then left out.
  const [best] = engagementWindows(hours).best
  const [slot] = openingTimes(hours).slots
  const stages = audience && lifecycle(audience.stages)
  // The largest segment comes first; a copy is sorted because the original belongs to the query.
  const kinds = audience?.segments.toSorted((a, b) => b.count - a.count)
  // The first tag that has a name and was used in sends, in the order of tagStats. Without
  // audience data the empty list leaves tag undefined.
  const [tag] = audience
    ? tagStats(audience.tags, audience.mails).filter((each) => each.tag && each.sends)
    : []
  // Critical and high risk together; a level missing from the data counts as 0.
  const atRisk = (audience?.grades.risks?.critical ?? 0) + (audience?.grades.risks?.high ?? 0)

  const planned = plans.filter(({ status }) => status === 'scheduled').length
  // The first seven characters of the day hold year and month, enough to compare by prefix. Both
  // sides go through the same zone, so a mail sent near midnight on the last day of a month is
  // counted in the month its readers here would name.
  const month = dayIn(zone).slice(0, 7)
  const isThisMonth = (at: string | null) => at !== null && dayIn(zone, at).startsWith(month)
  // New subscribers less those who left, so it can be negative. The phrase adds a plus sign only
  // above 0, as a negative number brings its own.
  const growth = sum(days.map((day) => day.new_subscribers - day.unsubscribes))
  const earned = sumReturns(returns.query.data ?? [])
  const money = (amount: number) => writeMoney(amount, returns.currency)
  // Tested campaigns are split by subject line first, or a trait of one variant would be credited
  // with the opens of the others.
  const subjects = analyseSubjects(bySubject(opened, tests))
  // The known trait with the greatest lift, using the same least lift of 2 as subjectInsights, so
  // this phrase and that advice agree on what is worth naming.
  const pattern = opened.length
    ? subjects.traits
        .filter(({ isKnown, lift }) => isKnown && lift >= 2)
        .toSorted((a, b) => b.lift - a.lift)[0]
    : undefined
  // Index 1 is the month after the first one, as the phrase for cohorts says.
  const later = audience ? retentionOf(audience.cohorts, month).average[1] : undefined
  // The cells are split by weekday and hour; grouping by hour merges the weekdays, so the peak is
  // the hour with the most mails over the whole week.
  const byHour = Map.groupBy(hours, ({ hour }) => hour)
  const [peak] = [...byHour].sort(
    ([, a], [, b]) => sum(b.map((cell) => cell.sent)) - sum(a.map((cell) => cell.sent)),
  )

  // Most entries depend on their data, but the calendar and the send queue have a phrase even at
  // 0. Revenue is left out at 0, while a return of 0% is shown and only null hides it. The matrix
  // names the leader among the four campaigns with the best open rates, whose scores are relative
  // to those four.
  return {
    'overview/command': mail && `Mail health ${mail.overall}`,
    'overview/campaigns-overview': sent(`${count(counts.sent)} sent`),
    'overview/crosschannel': sent(`${delivery.deliveryRate}% delivered`),
    'campaign-perf/compare': results.length > 1 ? `${results.length} campaigns` : undefined,
    'campaign-perf/benchmarks': opened.length
      ? `${benchmarkCampaigns(opened).average.openRate}% opened`
      : undefined,
    'campaign-perf/subjects': opened.length ? `${subjects.averageLength} characters` : undefined,
    'campaign-perf/content': pattern && `${pattern.label}: +${pattern.lift}%`,
    'campaign-perf/tplperf': results.length
      ? counted(new Set(results.map(({ template_id }) => template_id)).size, 'template')
      : undefined,
    'campaign-perf/abtests': tests.length ? counted(tests.length, 'test') : undefined,
    'campaign-perf/calendar': `${results.filter(({ sent_at }) => isThisMonth(sent_at)).length} sent this month`,
    'campaign-perf/funnel': countsOpens
      ? sent(`${rates.clickToOpenRate}% click after opening`)
      : undefined,
    'campaign-perf/leaderboard': opened[0] && `${opened[0].openRate}%: ${opened[0].name}`,
    'campaign-perf/matrix':
      opened.length > 1
        ? scoreMatrix(opened.slice(0, 4)).toSorted((a, b) => b.overall - a.overall)[0]?.name
        : undefined,
    'campaign-perf/tags': tag?.tag ?? undefined,
    'audience-intel/audience': stages ? `${count(stages.total - stages.left)} readers` : undefined,
    'audience-intel/cohorts': later ? `${later}% read in the next month` : undefined,
    'audience-intel/growth': days.length
      ? `${growth > 0 ? '+' : ''}${count(growth)} in 30 days`
      : undefined,
    'audience-intel/health': list === null ? undefined : `${list}/100`,
    'audience-intel/scoring': isJudged ? `${audience?.grades.average} on average` : undefined,
    'audience-intel/rfm':
      kinds?.[0] && `Most are ${rfmSegments[kinds[0].segment as keyof typeof rfmSegments]?.label}`,
    'audience-intel/lifecycle': stages?.total ? `${stages.retention}% kept` : undefined,
    'deliverability/delivery': sent(`${delivery.deliveryRate}% delivered`),
    'deliverability/bounces': sent(`${delivery.bounceRate}% came back`),
    'deliverability/unsubs': sent(`${delivery.unsubRate}% left`),
    'deliverability/inbox': seeds.length
      ? `${placementSummary(seeds).inboxRate}% in the inbox`
      : undefined,
    'deliverability/sendqueue': `${planned} planned`,
    'deliverability/velocity': peak && `Most at ${hourName(peak[0])}`,
    'channel-analytics/devices': first('device') && normaliseDevice(first('device') ?? ''),
    'channel-analytics/geo': first('country') && countryName(first('country') ?? ''),
    'channel-analytics/sendtimes': slot && `${weekdays[slot.weekday]} ${hourName(slot.hour)}`,
    'channel-analytics/windows': best && `${weekdays[best.weekday]} ${hourName(best.hour)}`,
    'revenue-reports/revenue': earned.revenue ? `${money(earned.revenue)} earned` : undefined,
    'revenue-reports/roi': earned.roi === null ? undefined : `${count(earned.roi)}% return`,
    'predictive-ai/predictive': isJudged
      ? `${count(atRisk)} at risk (${percent(atRisk, audience?.grades.readers ?? 0)}%)`
      : undefined,
  }
}
