/*
 * Builds one record per company out of deals, contacts and activities, keyed by companyId or else
 * by an id made from the written name. Deals must go first: an activity names only its deal, and
 * the map filled in that pass leads it to the company. A last pass turns the counted spellings
 * into aliases and a name, and won and lost counts into a win rate. The checks for health and
 * dormancy need a finished record and compare its last activity with the clock.
 */
import {
  type Activity,
  type AmountOf,
  type Contact,
  type Deal,
  percentOf,
  plainAmount,
} from './deal.ts'
import { companyIdFromName } from './names.ts'

export interface CompanyRollup {
  id: string
  name: string
  /** Every way in which it is written, the most frequent first. */
  aliases: string[]
  deals: Deal[]
  contacts: Contact[]
  activities: Activity[]
  totalPipeline: number
  weightedPipeline: number
  wonValue: number
  wonCount: number
  lostCount: number
  openCount: number
  winRate: number
  lastActivity: string | null
}

/** Companies aren't stored: they are what deals and contacts say. */
export function rollUpCompanies(
  deals: readonly Deal[],
  contacts: readonly Contact[],
  activities: readonly Activity[],
  amountOf: AmountOf = plainAmount,
): CompanyRollup[] {
  const companies = new Map<string, CompanyRollup>()
  // Kept beside the entries, so that the counts of spellings don't end up in the result.
  const uses = new Map<CompanyRollup, Map<string, number>>()
  const entryOf = (id: string, written: string) => {
    const name = written.trim()
    let entry = companies.get(id)
    if (!entry) {
      entry = {
        id,
        name: name || 'Unknown Company',
        aliases: [],
        deals: [],
        contacts: [],
        activities: [],
        totalPipeline: 0,
        weightedPipeline: 0,
        wonValue: 0,
        wonCount: 0,
        lostCount: 0,
        openCount: 0,
        winRate: 0,
        lastActivity: null,
      }
      companies.set(id, entry)
      uses.set(entry, new Map())
    }
    const counts = uses.get(entry)!
    // A blank name still gets its entry by companyId but counts as no spelling, so the placeholder
    // stays only while nobody wrote a name.
    if (name) counts.set(name, (counts.get(name) ?? 0) + 1)
    return entry
  }

  const ofDeal = new Map<string, CompanyRollup>()
  for (const deal of deals) {
    const id = deal.companyId || companyIdFromName(deal.companyName)
    if (!id) continue
    const entry = entryOf(id, deal.companyName)
    const amount = amountOf(deal) ?? 0
    ofDeal.set(deal.id, entry)
    entry.deals.push(deal)
    if (deal.outcome === 'won') {
      entry.wonCount += 1
      entry.wonValue += amount
    } else if (deal.outcome === 'lost') {
      entry.lostCount += 1
    } else {
      entry.openCount += 1
      entry.totalPipeline += amount
      entry.weightedPipeline += (amount * deal.probability) / 100
    }
  }
  for (const contact of contacts) {
    const id = contact.companyId || companyIdFromName(contact.company)
    if (id) entryOf(id, contact.company).contacts.push(contact)
  }
  for (const activity of activities) {
    const entry = ofDeal.get(activity.dealId)
    if (!entry) continue
    entry.activities.push(activity)
    // Compared as text, which follows time only while the stamps share one ISO form.
    if (!entry.lastActivity || activity.scheduledAt > entry.lastActivity) {
      entry.lastActivity = activity.scheduledAt
    }
  }

  for (const [entry, counts] of uses) {
    // Two uses of "Müller GmbH" come before one of "muller". Equal counts go by the text itself,
    // so the order of the input doesn't matter.
    entry.aliases = [...counts]
      .sort(([a, usedA], [b, usedB]) => usedB - usedA || (a < b ? -1 : 1))
      .map(([name]) => name)
    entry.name = entry.aliases[0] ?? entry.name
    // Open deals don't count: one won, one lost and five open give 50. With nothing closed it is
    // 0.
    entry.winRate = percentOf(entry.wonCount, entry.wonCount + entry.lostCount)
  }
  return [...companies.values()]
}

export type CompanyHealth = 'healthy' | 'steady' | 'critical'

const longQuiet = 45 * 86_400_000

/**
 * Critical: something is open and nobody has cared for long, or most was lost. Healthy: it buys, or is looked after. Of one
 * without any activity, such as those of a file, nobody knows.
 */
export function classifyCompanyHealth(company: CompanyRollup, now = Date.now()): CompanyHealth {
  const { openCount, wonCount, lostCount, winRate, lastActivity } = company
  const isQuiet = Boolean(lastActivity) && now - Date.parse(lastActivity ?? '') > longQuiet
  // Checked first, so a company that once bought can still be critical. A single lost deal isn't
  // enough, though its win rate is 0; one won and four lost give 20 and are.
  if ((openCount > 0 && isQuiet) || (lostCount > 1 && winRate < 25)) return 'critical'
  return wonCount > 0 || (openCount > 0 && lastActivity && !isQuiet) ? 'healthy' : 'steady'
}

/** Nothing was done for it in 90 days. */
export const isDormant = ({ lastActivity }: CompanyRollup, now = Date.now()): boolean =>
  !lastActivity || now - Date.parse(lastActivity) > 90 * 86_400_000
