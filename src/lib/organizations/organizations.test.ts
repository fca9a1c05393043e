import { expect, it } from 'vitest'
import {
  alignmentAverage,
  computeGoalHealth,
  type GoalFigures,
  goalRisks,
  rankMembers,
  rankTeams,
} from './goals.ts'
import { computeOrgHealth, summarizeOrganization } from './health.ts'
import { nextRole } from './roles.ts'

const goal = (values: Partial<GoalFigures>): GoalFigures => ({
  id: crypto.randomUUID(),
  title: 'Goal',
  goal_type: 'objective',
  status: 'in_progress',
  progress: 0,
  team_id: null,
  owner_id: 'ann',
  due_date: null,
  created_at: '2027-01-04T09:00:00Z',
  last_checkin_at: null,
  confidence: null,
  ...values,
})
const roles = (...list: string[]) => list.map((role) => ({ role }))
const weeks = (...counts: number[]) => ({
  activityByWeek: counts.map((count) => ({ week: '', count })),
})

it('judges the health of an organisation', () => {
  const fresh = computeOrgHealth([], roles('org_admin'), [], undefined)
  expect(fresh.dimensions.map(({ score }) => score)).toEqual([0, 100, 50, 50, 50])
  expect(fresh).toMatchObject({ overall: 45, trend: 'down', risks: [], highlights: [] })

  const goals = [
    goal({ progress: 20, team_id: 'a' }),
    goal({ progress: 40, team_id: 'b', status: 'at_risk' }),
    goal({ progress: 60, team_id: 'a' }),
    goal({ progress: 80, status: 'completed' }),
  ]
  const members = roles('org_admin', 'org_admin', ...Array(8).fill('member'))
  const teams = ['a', 'b', 'c'].map((id) => ({ id }))
  const grown = computeOrgHealth(goals, members, teams, weeks(10, 10, 20, 20))
  expect(grown.dimensions.map(({ score }) => score)).toEqual([40, 38, 67, 100, 100])
  expect(grown).toMatchObject({
    overall: 65,
    trend: 'stable',
    risks: [],
    highlights: ['Well-structured team organization'],
  })
  const engagement = (...counts: number[]) =>
    computeOrgHealth([], [], [], weeks(...counts)).dimensions[3]!.score
  expect([engagement(0, 0, 0, 0), engagement(3, 0, 0)]).toEqual([80, 20])
})

it('tells how goals are getting on', () => {
  const results = [goal({ progress: 20 }), goal({ progress: 40 })]
  expect(alignmentAverage([{ progress: 90, key_results: results }])).toBe(30)
  expect(computeGoalHealth([goal({ status: 'at_risk' })], 0, 0).score).toBe(100)
  expect(computeGoalHealth([goal({})], 3, 2).checkinFrequency).toBe(100)

  const teams = ['a', 'b', 'c'].map((id) => ({ id }))
  const ranked = rankTeams(teams, [
    goal({ team_id: 'b', progress: 50 }),
    goal({ team_id: 'c', progress: 50, key_results: [goal({}), goal({ progress: 100 })] }),
  ])
  expect(ranked.map(({ team, avgProgress }) => [team.id, avgProgress])).toEqual([
    ['b', 50],
    ['c', 50],
  ])

  const now = new Date('2027-01-20T09:00:00Z')
  const kinds = (values: Partial<GoalFigures>) =>
    goalRisks([goal(values)], now, '2027-01-20').map(({ kind }) => kind)
  expect(kinds({ due_date: '2027-01-19', owner_id: null })).toEqual([
    'overdue',
    'stale',
    'no_owner',
  ])
  expect(kinds({ due_date: '2027-01-20', last_checkin_at: '2027-01-19T09:00:00Z' })).toEqual([
    'behind_schedule',
  ])
  expect(kinds({ status: 'completed', due_date: '2027-01-01' })).toEqual([])
})

it('sums up who did how much, and when', () => {
  const now = new Date(2027, 0, 20, 12)
  const at = (day: number) => new Date(2027, 0, day).toISOString()
  const activities = [
    { actor_id: 'b', created_at: at(18) },
    { actor_id: 'a', created_at: at(17) },
    { actor_id: null, created_at: at(4) },
    { actor_id: 'a', created_at: new Date(2026, 11, 27).toISOString() },
  ]
  const summary = summarizeOrganization({
    members: roles('member'),
    teams: [{ id: 't', name: 'A team with a long name' }],
    teamMemberCounts: {},
    activities,
    personOf: (name) => ({ name, avatarUrl: null }),
    now,
  })!
  expect(summary.activityByWeek.map(({ count }) => count)).toEqual([0, 1, 1, 1])
  expect(summary.topContributors.map(({ name, activityCount }) => [name, activityCount])).toEqual([
    ['a', 2],
    ['b', 1],
  ])
  expect(summary.teamSizes).toEqual([{ team: 'A team with a l...', count: 0 }])
  expect(summary.roleDistribution).toMatchObject([{ role: 'member', fill: 'hsl(var(--chart-3))' }])
})

it('ranks people by the key results that are theirs', () => {
  const result = (owner_id: string | null, progress: number) => goal({ owner_id, progress })
  const goals = [
    goal({ progress: 100, key_results: [result('ben', 10), result('cleo', 40)] }),
    goal({ key_results: [result('ben', 41), result(null, 90)] }),
  ]
  expect(rankMembers(goals)).toEqual([
    { userId: 'cleo', krCount: 1, avgProgress: 40 },
    { userId: 'ben', krCount: 2, avgProgress: 26 },
  ])
})

it('raises a role by one step at a time', () => {
  expect(['member', 'team_lead', 'org_admin', 'guest'].map(nextRole)).toEqual([
    'team_lead',
    'org_admin',
    'member',
    'member',
  ])
})
