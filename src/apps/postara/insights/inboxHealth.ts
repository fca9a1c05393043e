import { addDays, type Day } from '#lib/day.ts'

export interface HealthCounts {
  threads: number
  unread: number
  stale: number
  unlabeled: number
  starred: number
}

const staleDays = 30
const goal = 50

export type HealthPart =
  'response' | 'organization' | 'volume' | 'engagement' | 'hygiene' | 'security'

export interface InboxHealth {
  overall: number
  categories: {
    id: HealthPart
    score: number
    description: string
    /** Against the week before. */
    change?: number
  }[]
  tips: { id: string; text: string; impact: 'high' | 'medium' | 'low'; category: HealthPart }[]
}

const within = (score: number) => Math.max(0, Math.min(100, Math.round(score)))
/** Full marks without any excess, and half of them where that is as large as its scale. */
const falloff = (excess: number, scale: number) => within(100 / (1 + Math.max(0, excess) / scale))

/** The scores up to today, as far back as there is one for each day. */
export function unbrokenScores(scores: ReadonlyMap<Day, number>, today: Day): number[] {
  const found: number[] = []
  for (let day = today; scores.has(day); day = addDays(day, -1)) found.unshift(scores.get(day)!)
  return found
}

/** How many days up to today were good ones. */
export const streakOf = (scores: readonly number[]): number =>
  scores.length - 1 - scores.findLastIndex((score) => score < 80)

/** Grades an inbox by what stands in it. Nothing looks for suspicious mail, so that part is the same for all. */
export function computeInboxHealth({
  threads: i,
  unread,
  stale,
  unlabeled,
  starred,
}: HealthCounts): InboxHealth {
  const share = (part: number) => (i === 0 ? 100 : Math.round(((i - part) / i) * 100))
  const categories: InboxHealth['categories'] = [
    { id: 'response', score: share(unread), description: `${unread} unread of ${i} threads` },
    { id: 'organization', score: share(unlabeled), description: `${unlabeled} unlabeled in inbox` },
    {
      id: 'volume',
      score: i <= goal ? 100 : falloff(i - goal, 3 * goal),
      description: `Inbox count: ${i} — goal under ${goal}`,
    },
    {
      id: 'engagement',
      score: i === 0 ? 80 : within(Math.round((starred / i) * 100) + 60),
      description: `${starred} starred conversations`,
    },
    {
      id: 'hygiene',
      score: falloff(stale, 50),
      description: `${stale} emails older than ${staleDays} days unread`,
    },
    { id: 'security', score: 85, description: 'The same for every mailbox' },
  ]
  const tips: InboxHealth['tips'] = [
    ...(stale > 0
      ? [
          {
            id: 'tip-hygiene',
            text: `Archive ${stale} unread emails older than ${staleDays} days to lift Inbox Hygiene`,
            impact: stale > 20 ? 'high' : 'medium',
            category: 'hygiene',
          } as const,
        ]
      : []),
    ...(unlabeled > 10
      ? [
          {
            id: 'tip-organization',
            text: `Label ${unlabeled} unlabeled threads — try auto-label rules for recurring senders`,
            impact: unlabeled > 50 ? 'high' : 'medium',
            category: 'organization',
          } as const,
        ]
      : []),
    ...(i > goal
      ? [
          {
            id: 'tip-volume',
            text: `Inbox has ${i} threads — process or archive to get under ${goal}`,
            impact: i > 2 * goal ? 'high' : 'medium',
            category: 'volume',
          } as const,
        ]
      : []),
    ...(unread > 20
      ? [
          {
            id: 'tip-response',
            text: `${unread} unread threads — batch-process to bring Response Time up`,
            impact: 'medium',
            category: 'response',
          } as const,
        ]
      : []),
  ]
  if (tips.length === 0) {
    tips.push({
      id: 'tip-zen',
      text: 'Inbox is in great shape',
      impact: 'low',
      category: 'security',
    })
  }
  const overall = Math.round(
    categories.reduce((sum, { score }) => sum + score, 0) / categories.length,
  )
  return { overall, categories, tips }
}

/** How close somebody is, by a score from 0 to 100. */
export const relationshipStrength = (score: number) =>
  score >= 80
    ? { label: 'Strong', color: 'text-success' }
    : score >= 60
      ? { label: 'Active', color: 'text-primary' }
      : score >= 40
        ? { label: 'Moderate', color: 'text-warning' }
        : score >= 20
          ? { label: 'Light', color: 'text-warning' }
          : { label: 'Minimal', color: 'text-muted-foreground' }

/** A score out of how often and how lately two wrote to each other; both have to. */
export function relationshipScore(
  { sent, received, last_at }: { sent: number; received: number; last_at: string },
  now = Date.now(),
): number {
  const both = Math.min(sent, received)
  const days = Math.max(0, (now - Date.parse(last_at)) / 86_400_000)
  const lately = Math.exp(-days / 30)
  // Whoever writes to somebody that never answers isn't close to them, however often and lately.
  if (both === 0) return within(15 * lately)
  return within(Math.min(60, 18 * Math.log2(1 + both)) + 40 * lately)
}
