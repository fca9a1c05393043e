/*
 * Loads the domains of a workspace with their warm-up plans and counts, and handles all of them
 * side by side. For each, the plan is moved on, records and blacklists are looked up if that is
 * due, and a score is worked out from the month's counts. State, plan and troubles are then stored
 * in one call, and a test of the domain is asked for after that.
 */
import { utcToday } from '#lib/day.ts'
import {
  type DomainCounts,
  leastToJudge,
  reputationDrop,
  reputationScore,
  type WarmingDomain,
  type WarmupPlan,
  warmUpOn,
} from '#lib/marketing/warmUp.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { mailboxOf } from '../mail/mailbox.ts'
import { checkDomain, openLookup } from './checkDomain.ts'

interface Domain extends WarmingDomain {
  id: string
  domain: string
  spf_status: string
  dkim_status: string
  dmarc_status: string
  blacklists: string[]
  reputation_score: number | null
  checked_at: string | null
}

const day = 86_400_000

/** Moves the warm-up of a workspace's domains on, and looks up once a day how the world sees them. */
export async function lookAfterDomains(host: FunctionHost, p_workspace_id: string): Promise<void> {
  const db = asService(host)
  const mailbox = mailboxOf(host.env)
  const rows = dataOf(await db.rpc('heraldo_domains', { p_workspace_id }))
  // All at once: a name server that never answers takes seconds, and other work waits for this to end.
  await Promise.all(rows.map(lookAfter))

  async function lookAfter(row: (typeof rows)[number]) {
    const domain = row.domain as unknown as Domain
    const plan = row.plan as unknown as WarmupPlan | null
    const {
      domain: warmed,
      plan: moved,
      trouble,
    } = warmUpOn(
      utcToday(),
      domain,
      plan,
      row.warm as unknown as DomainCounts,
      row.today as unknown as DomainCounts,
    )
    // The margin of 0.8 days, a little over 19 hours, keeps a daily run that starts somewhat early
    // from skipping a day.
    const isDue = !domain.checked_at || Date.now() - Date.parse(domain.checked_at) > day * 0.8
    const found = isDue ? await checkDomain(domain.domain, openLookup(host)) : undefined
    // Only lists that are new since last time, so that each is reported once and not daily.
    const listed = found?.listed.filter((list) => !domain.blacklists.includes(list)) ?? []
    // A list that doesn't answer today still says what it said last.
    const blacklists = found
      ? [...domain.blacklists.filter((list) => !found.free.includes(list)), ...listed]
      : domain.blacklists
    // If no list answered at all, the stored count is left alone.
    const hasAnswer = found ? found.listed.length + found.free.length > 0 : false
    const month = row.month as unknown as DomainCounts
    const score = reputationScore(month, blacklists.length)
    // A few bounces or complaints say little, so a drop is reported only from leastToJudge on, and
    // not beside a new listing, which is reported itself.
    const isKnown = month.bounced + month.complained >= leastToJudge
    const drop =
      isKnown && listed.length === 0 ? reputationDrop(domain.reputation_score, score) : undefined
    // What a mail of ours showed tells more than the records.
    const isTested = domain.dkim_status !== 'unknown'
    dataOf(
      await db.rpc('heraldo_keep_domain', {
        p_id: domain.id,
        p_domain: {
          ...warmed,
          reputation_score: score,
          ...(found && {
            spf_status: isTested ? domain.spf_status : found.spf_status,
            dmarc_status: isTested ? domain.dmarc_status : found.dmarc_status,
            blacklists,
            ...(hasAnswer && { blacklist_count: blacklists.length }),
            checked_at: new Date().toISOString(),
          }),
        } as never,
        p_plan: (moved ?? null) as never,
        p_trouble: [
          ...[trouble, drop].filter((text) => text !== undefined),
          ...listed.map(
            (list) =>
              `${list} lists it as a source of spam. Ask there what it takes to be removed.`,
          ),
        ],
      }),
    )
    if (isDue && mailbox) {
      dataOf(await db.rpc('heraldo_test_domain', { p_id: domain.id, p_mailbox: mailbox.address }))
    }
  }
}
