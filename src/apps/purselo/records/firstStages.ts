/*
 * Builds the list of first stages from a compact table, in which a row's place becomes its
 * `order`: 0 for 'sourced', 6 for 'closed'.
 */
import type { FundStage } from './records.ts'

/**
 * Deals refer to these ids, and 'sourced' is also the default of a new deal.
 */
const stages: [id: string, name: string, color: string, probability: number][] = [
  ['sourced', 'Sourced', '#64748b', 5],
  ['screening', 'Screening', '#0ea5e9', 10],
  ['meeting', 'Partner Meeting', '#6366f1', 25],
  ['diligence', 'Due Diligence', '#8b5cf6', 45],
  ['committee', 'Investment Committee', '#f59e0b', 65],
  ['term_sheet', 'Term Sheet', '#14b8a6', 85],
  ['closed', 'Closed', '#22c55e', 100],
]

/** Those that the database gives to a workspace, shown until it has. */
export const firstStages: readonly FundStage[] = stages.map(
  ([id, name, color, defaultProbability], order) => ({
    id,
    name,
    color,
    defaultProbability,
    order,
  }),
)
