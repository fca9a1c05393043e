/*
 * Works out how a workspace's automations do, from two sources: the automation rows with their
 * stored totals, and counts that the database makes from the readers. useAutomationPerformance
 * fetches both and, once both are there, passes them to automationPerformance, which does the sums
 * without fetching anything. Stored figures go first and counted ones fill the gaps. The rows must
 * come in newest first, since ties in the ranking are settled by that order.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { percent } from '#lib/marketing/rates.ts'
import { readObject } from '#lib/read.ts'
import { type Automation, automations } from './automations.ts'

export interface AutomationPerformance {
  id: string
  name: string
  status: string
  triggerType: string
  totalEntries: number
  activeNow: number
  completed: number
  failed: number
  /** In per cent. */
  conversionRate: number
  /** In hours; null while nobody has come to the end. */
  avgTimeToComplete: number | null
  createdAt: string
}

/** What became of an automation's readers, counted by the database. */
interface Outcome {
  automation_id: string
  entries: number
  active_now: number
  completed: number
  failed: number
  hours_to_complete: number | null
}

/**
 * Just the columns that the sums need, with null allowed for those that get a default below.
 */
type Counted = Pick<Automation, 'id' | 'created_at' | 'stats'> & {
  name: string | null
  status: string | null
  trigger_type: string | null
}

/** How automations do, newest first, and all of them together. */
export function automationPerformance(rows: readonly Counted[], outcomes: readonly Outcome[]) {
  // Looks outcomes up by automation; an automation without one gets zeros below, and null for the
  // time to complete.
  const byId = new Map(outcomes.map((outcome) => [outcome.automation_id, outcome]))
  const list = rows.map((row): AutomationPerformance => {
    const stats = readObject(row.stats)
    const outcome = byId.get(row.id)
    // Tests for a number and not for truth, so a stored 0 is kept and the fallback serves only
    // where the key is missing or holds something else.
    const held = (key: string, fallback: number) =>
      typeof stats[key] === 'number' ? stats[key] : fallback
    // Read before the rate is built, because the rate's fallback divides by it. With no entries
    // the rate falls back to 0 rather than to a division by zero.
    const totalEntries = held('total_entries', outcome?.entries ?? 0)
    const completed = held('completed', outcome?.completed ?? 0)
    return {
      id: row.id,
      name: row.name || 'Untitled Automation',
      status: row.status || 'draft',
      triggerType: row.trigger_type || 'manual',
      totalEntries,
      activeNow: outcome?.active_now ?? 0,
      completed,
      failed: outcome?.failed ?? 0,
      conversionRate: held('conversion_rate', totalEntries ? percent(completed, totalEntries) : 0),
      avgTimeToComplete: outcome?.hours_to_complete ?? null,
      createdAt: row.created_at,
    }
  })
  // Adds up one figure over the whole list, including automations that nobody has entered.
  const sum = (key: 'totalEntries' | 'completed' | 'failed' | 'activeNow') =>
    list.reduce((before, one) => before + one[key], 0)
  // Of equals the newest stands first.
  const ranked = list
    .filter(({ totalEntries }) => totalEntries > 0)
    .sort((a, b) => b.conversionRate - a.conversionRate)
  // Covers the ranked automations only, so those without entries do not pull the average down.
  // Each automation weighs the same, however many readers it had.
  const rates = ranked.map(({ conversionRate }) => conversionRate)
  // The lowest rate, or undefined if nothing is ranked. worstPerformer is the first in the ranking
  // with this rate, hence the newest of equals; taking the last of the ranking would give the
  // oldest. If all rates are equal, best and worst are the same automation.
  const worst = rates.at(-1)
  return {
    automations: list,
    totalAutomations: list.length,
    activeAutomations: list.filter(({ status }) => status === 'active').length,
    totalEntries: sum('totalEntries'),
    totalCompleted: sum('completed'),
    totalFailed: sum('failed'),
    totalActive: sum('activeNow'),
    avgConversionRate: rates.length
      ? Math.round((rates.reduce((a, b) => a + b, 0) / rates.length) * 10) / 10
      : 0,
    topPerformer: ranked[0] ?? null,
    worstPerformer:
      ranked.length > 1
        ? (ranked.find(({ conversionRate }) => conversionRate === worst) ?? null)
        : null,
    statusBreakdown: shares(list.map(({ status }) => status)).map(({ value, ...others }) => ({
      status: value,
      ...others,
    })),
    triggerBreakdown: shares(list.map(({ triggerType }) => triggerType)).map(
      ({ value, ...others }) => ({ trigger: value, ...others }),
    ),
  }
}

/**
 * Counts equal values and gives each its share of the whole, the largest first. Of active, active
 * and paused, active gets 2 and 66.7, paused 1 and 33.3. Values with equal counts stay in the
 * order in which they first appeared.
 */
function shares(values: readonly string[]) {
  const counts = new Map<string, number>()
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
  return [...counts]
    .map(([value, count]) => ({ value, count, pct: percent(count, values.length) }))
    .sort((a, b) => b.count - a.count)
}

const outcomesOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-automation-performance', workspaceId ?? null],
    tables: ['heraldo_automation_contacts'],
    enabled: Boolean(workspaceId),
    staleTime: 300_000,
    // The fallback only satisfies the type, as enabled keeps the query from running by itself
    // without a workspace.
    read: () => callDatabase('heraldo_automation_outcomes', { p_workspace_id: workspaceId ?? '' }),
  })

/** How a workspace's automations do, as a query that a view can show. */
export function useAutomationPerformance(workspaceId: string | undefined) {
  const { query: list } = automations.useList(workspaceId)
  const outcomes = useQuery(outcomesOf(workspaceId))
  // Undefined until both queries have data; after that it is worked out again only when one of the
  // two results changes.
  const data = useMemo(
    () => list.data && outcomes.data && automationPerformance(list.data, outcomes.data),
    [list.data, outcomes.data],
  )
  return {
    data,
    error: list.error ?? outcomes.error,
    // Asks for both sources again and waits for both, as the figures mix the two.
    refetch: () => Promise.all([list.refetch(), outcomes.refetch()]),
  }
}
