/*
 * Shows how an organization is doing: a graded ring, scored dimensions, notices, charts and the
 * full activity feed. The data flows in one direction. Members, teams and activity are condensed
 * by summarizeOrganization, and that summary then goes with the goals into computeOrgHealth, which
 * supplies the grade, trend, dimensions, risks and highlights. The charts draw on the summary, the
 * top card and the notices on the health result, and ActivityFeed gets the same organization
 * state.
 */
import { useQuery } from '@tanstack/react-query'
import {
  Building2,
  HeartPulse,
  Minus,
  Target,
  TrendingDown,
  TrendingUp,
  Users,
  Zap,
} from 'lucide-react'
import { useMemo } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Page, Section } from '#core/ui/Page.tsx'
import { Ring } from '#core/ui/Ring.tsx'
import { computeOrgHealth, summarizeOrganization } from '#lib/organizations/health.ts'
import { roleLabels } from '#lib/organizations/roles.ts'
import { useGoals } from '../records/goals.ts'
import { activityOf, useOrganization } from '../records/organization.ts'
import { ActivityFeed } from './ActivityFeed.tsx'

/**
 * The keys must match the labels of the dimensions from computeOrgHealth word for word. A label
 * without an entry yields undefined as a component, and React throws when it renders that.
 */
const icons = {
  'Goal Progress': Target,
  'Goal Health': HeartPulse,
  'Team Coverage': Users,
  Engagement: Zap,
  Structure: Building2,
} as const
/**
 * Looked up by health.trend, so every trend that can come from there needs an entry. The label
 * stands beside the icon, so the meaning does not depend on color alone.
 */
const trends = {
  up: { icon: TrendingUp, label: 'Getting better', ink: 'text-success' },
  down: { icon: TrendingDown, label: 'Getting worse', ink: 'text-destructive' },
  stable: { icon: Minus, label: 'Stable', ink: 'text-muted-foreground' },
} as const

/**
 * Each bound belongs to the better color: 70 is success, 69 and 45 are warning, 44 is destructive.
 * The grade and the bars share this scale.
 */
const colorOf = (score: number) =>
  score >= 70 ? 'var(--success)' : score >= 45 ? 'var(--warning)' : 'var(--destructive)'

/** How healthy the organisation is, and what that comes from. */
export default function OrgAnalytics() {
  const state = useOrganization()
  const { organization, members, teams, teamMemberCounts } = state
  const { goals, query } = useGoals(state)
  // Asked without a limit, just as the feed at the bottom of the page asks, so both can be served
  // by one cached query.
  const { data: activities } = useQuery(activityOf(organization?.id))
  // Only those who acted are needed here, for the list of the most active; the feed looks up the
  // affected people itself.
  const personOf = usePeople(activities?.map(({ actor_id }) => actor_id) ?? [])
  // The current time is taken inside the memo on purpose. As a dependency it would differ on each
  // render and the summary would be computed anew every time; like this it is renewed when the
  // data changes. While the activity is loading it counts as empty, so the first figures can still
  // shift.
  const summary = useMemo(
    () =>
      summarizeOrganization({
        members,
        teams,
        teamMemberCounts,
        activities: activities ?? [],
        personOf,
        now: new Date(),
      }),
    [members, teams, teamMemberCounts, activities, personOf],
  )
  // Key results are laid out flat beside their goals, so one goal with three key results enters as
  // four entries. The summary must exist first, which fixes the order of these two memos.
  const health = useMemo(
    () =>
      computeOrgHealth(
        goals.flatMap((goal) => [goal, ...goal.key_results]),
        members,
        teams,
        summary,
      ),
    [goals, members, teams, summary],
  )
  // Renamed with a capital because JSX takes a lowercase tag for an HTML element.
  const { icon: Trend, label, ink } = trends[health.trend]

  // The ring needs goals, while dimensions, risks and highlights are drawn without them too. The
  // notice about the missing grade tests the loaded data for length 0 and not the goals, so it
  // stays away during loading and after a failed request. In the chart of roles, a role without a
  // label appears under its stored name.
  return (
    <Page>
      <Section title="Organization Analytics">
        <Card className="flex flex-wrap items-center gap-8">
          {goals.length > 0 && (
            <div className="flex flex-col items-center gap-2">
              <Ring
                label={`Health: ${health.overall} of 100`}
                fraction={health.overall / 100}
                size={144}
                strokeWidth={10}
              >
                <span className="flex flex-col items-center">
                  <span className="text-3xl" style={{ color: colorOf(health.overall) }}>
                    {health.grade}
                  </span>
                  <span className="font-normal text-muted-foreground text-xs">
                    {health.overall}/100
                  </span>
                </span>
              </Ring>
              <span className={`flex items-center gap-1 text-xs ${ink}`}>
                <Trend aria-hidden className="size-3.5" /> {label}
              </span>
            </div>
          )}
          <div className="flex min-w-64 flex-1 flex-col gap-3">
            {health.dimensions.map(({ label: name, score, detail }) => {
              // The cast quiets the compiler, so a label that icons lacks is noticed only when the
              // page renders.
              const Icon = icons[name as keyof typeof icons]
              return (
                <div key={name}>
                  <p className="mb-1 flex items-center gap-2">
                    <Icon aria-hidden className="size-4 text-muted-foreground" />
                    <span className="flex-1">{name}</span>
                    <span className="tabular-nums">{score}</span>
                  </p>
                  <Bar fraction={score / 100} color={colorOf(score)} className="h-1.5" />
                  <p className="mt-0.5 text-muted-foreground text-xs">{detail}</p>
                </div>
              )
            })}
          </div>
        </Card>
        {query.data?.length === 0 && (
          <Notice>The organization gets its grade once it has goals.</Notice>
        )}
        {health.risks.map((risk) => (
          <Notice key={risk} tone="warning">
            {risk}
          </Notice>
        ))}
        {health.highlights.map((highlight) => (
          <Notice key={highlight} tone="success">
            {highlight}
          </Notice>
        ))}
      </Section>
      {summary && (
        <div className="grid grid-cols-1 gap-5 @2xl/view:grid-cols-2">
          <ChartCard
            title="Activity by week"
            kind="bar"
            data={summary.activityByWeek.map((week) => ({ ...week }))}
            xKey="week"
            series={[{ key: 'count', label: 'Entries' }]}
            hideLegend
          />
          <ChartCard
            title="Roles"
            kind="pie"
            data={summary.roleDistribution.map(({ role, count }) => ({
              role: roleLabels[role] ?? role,
              count,
            }))}
            xKey="role"
            series={[{ key: 'count' }]}
          />
          {summary.teamSizes.length > 0 && (
            <ChartCard
              title="Team sizes"
              kind="bar"
              data={summary.teamSizes.map((team) => ({ ...team }))}
              xKey="team"
              series={[{ key: 'count', label: 'Members' }]}
              hideLegend
            />
          )}
          {summary.topContributors.length > 0 && (
            <Card>
              <h2 className="mb-3 font-medium">Most active</h2>
              {summary.topContributors.map(({ userId, name, avatarUrl, activityCount }) => (
                <div key={userId} className="flex items-center gap-3 py-1.5">
                  <Avatar name={name} src={avatarUrl} />
                  <span className="flex-1 truncate">{name}</span>
                  <span className="tabular-nums">{activityCount}</span>
                </div>
              ))}
            </Card>
          )}
        </div>
      )}
      <ActivityFeed state={state} />
    </Page>
  )
}
