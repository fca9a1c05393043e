/*
 * Keeps a workspace's sending domains, warm-up plans and sender identities, and holds the rules by
 * which a domain is judged. The three record definitions share one scope column. Two further
 * writes call database functions and name the domain table as what they change. Grades and summary
 * figures are worked out from values handed in, without a query of their own.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type Domain = Row<'heraldo_domain_reputation'>
export type Plan = Row<'heraldo_warmup_plans'>
export type Sender = Row<'heraldo_sender_identities'>

const scope = 'workspace_id'

/** A domain as it is kept, however somebody typed it. */
export const asDomain = (text: string): string => text.trim().toLowerCase()
/**
 * Tests the trimmed, lower-cased text, so " News.Example.com " passes, while "localhost" fails for
 * want of a dot. Returns undefined when all is well; the caller still has to pass the text through
 * asDomain before keeping it.
 */
export const domainMistake = (text: string): string | undefined =>
  /^[a-z0-9-]+(\.[a-z0-9-]+)+$/.test(asDomain(text)) ? undefined : 'Write it like news.example.com.'

export const domains = defineRecords({
  table: 'heraldo_domain_reputation',
  key: 'heraldo-domain-reputation',
  scope,
  order: [['created_at', 'desc']],
  messages: { added: 'Domain added', removed: 'Domain removed' },
})

export const plans = defineRecords({
  table: 'heraldo_warmup_plans',
  key: 'heraldo-warmup-plans',
  scope,
  order: [['created_at', 'desc']],
  messages: { added: 'Warmup plan created', removed: 'Warmup plan deleted' },
  alsoChanges: ['heraldo_domain_reputation'],
})

export const senders = defineRecords({
  table: 'heraldo_sender_identities',
  key: 'heraldo-sender-identities',
  scope,
  order: [
    ['is_default', 'desc'],
    ['created_at', 'desc'],
  ],
  messages: {
    added: 'Sender identity created',
    updated: 'Sender identity updated',
    removed: 'Sender identity deleted',
  },
})

/**
 * The success message is looked up by the action, so a new action needs its own entry there.
 */
export const moveWarmup = (id: string, action: 'start' | 'pause' | 'resume') =>
  write({
    run: () => callDatabase('heraldo_move_warmup', { p_domain_id: id, p_action: action }),
    changes: ['heraldo_domain_reputation'],
    success: { start: 'Warm-up started', pause: 'Warm-up paused', resume: 'Warm-up goes on' }[
      action
    ],
  })

/** For somebody who has just mended its DNS records. */
export const checkDomain = (id: string) =>
  write({
    run: () => callDatabase('heraldo_check_domain', { p_id: id }),
    changes: ['heraldo_domain_reputation'],
    success: 'It is being looked up',
  })

/**
 * Must run from the highest threshold down, because the first row that is reached wins: with the
 * 50 row on top, a score of 95 would be a C.
 */
const grades: [least: number, grade: string, label: string][] = [
  [90, 'A+', 'Excellent'],
  [80, 'A', 'Good'],
  [70, 'B', 'Fair'],
  [50, 'C', 'Needs Work'],
  [30, 'D', 'Poor'],
  [0, 'F', 'Critical'],
]

export function reputationGrade(score: number) {
  // 85 misses 90, reaches 80 and becomes an A. A negative score or NaN reaches no row and falls
  // back to the last one, F.
  const [, grade, label] = grades.find(([least]) => score >= least) ?? grades.at(-1)!
  return { grade, label }
}

/** The domains in a few figures. One that sent nothing yet has no score to count. */
export function domainReputationStats(rows: readonly Domain[]) {
  // An empty array vanishes in flatMap, so null scores drop out while a real 0 still counts.
  // Scores of 90, null and 71 average to 80.5, rounded to 81.
  const scores = rows.flatMap(({ reputation_score }) => reputation_score ?? [])
  const passes = ({ spf_status, dkim_status, dmarc_status }: Domain) =>
    [spf_status, dkim_status, dmarc_status].every((status) => status === 'pass')
  return {
    total: rows.length,
    avgScore: scores.length
      ? Math.round(scores.reduce((sum, score) => sum + score, 0) / scores.length)
      : null,
    warming: rows.filter(({ warmup_status }) => warmup_status === 'warming').length,
    authHealthy: rows.filter(passes).length,
    blacklisted: rows.filter(({ blacklist_count }) => (blacklist_count ?? 0) > 0).length,
  }
}
