import type { Outcome } from '#lib/deals/deal.ts'

/** Open deals have the colour of their stage. */
export const stateColors: Partial<Record<Outcome | 'overdue', string>> = {
  won: 'var(--success)',
  lost: 'var(--destructive)',
  overdue: 'var(--warning)',
}
