/*
 * Describes a workflow template and sums up a list of them: counts by category and difficulty,
 * total uses and the mean score. The figures are worked out from the list on each call, and a
 * missing list counts as empty.
 */
import type { JsonObject } from '#lib/read.ts'

/** A workflow to begin with. Those that come with the app have ids that begin with "builtin-". */
export interface AutomationTemplate {
  id: string
  name: string
  description: string | null
  category: string
  difficulty: string
  channel: string
  steps: readonly { id?: string; type: string; kind?: string; label: string; config?: JsonObject }[]
  estimated_time: string | null
  avg_performance_score: number
  use_count: number
  tags: readonly string[]
  trigger_type: string
  trigger_config: JsonObject
}

/**
 * Counts how often each value occurs: "a", "b", "a" gives a: 2 and b: 1.
 */
const tally = (values: readonly string[]): Record<string, number> => {
  const counts: Record<string, number> = {}
  for (const value of values) counts[value] = (counts[value] ?? 0) + 1
  return counts
}

/** A list of templates in a few figures. */
export function automationTemplateStats(templates: readonly AutomationTemplate[] = []) {
  const byCategory = tally(templates.map(({ category }) => category))
  const total = templates.length
  // The key is limited to the two numeric fields. Below, the average checks the total first, since
  // 0 / 0 would give NaN for an empty list.
  const sum = (key: 'avg_performance_score' | 'use_count') =>
    templates.reduce((before, template) => before + template[key], 0)
  return {
    total,
    categories: Object.keys(byCategory).length,
    avgScore: total ? sum('avg_performance_score') / total : 0,
    totalUses: sum('use_count'),
    byCategory,
    byDifficulty: tally(templates.map(({ difficulty }) => difficulty)),
  }
}
