/** The stretches of time that figures, reports and exports cover. */
export const periodLabels = {
  '7d': 'Last 7 Days',
  '30d': 'Last 30 Days',
  '90d': 'Last 90 Days',
  last_month: 'Last Month',
  ytd: 'Year to Date',
  all: 'All Time',
} as const

export type PeriodKey = keyof typeof periodLabels

export interface Period {
  from: Date
  /** The first moment that no longer belongs to it. */
  to: Date
}

const days: Partial<Record<PeriodKey, number>> = { '7d': 7, '30d': 30, '90d': 90 }

export function periodOf(key: PeriodKey, now: Date): Period {
  // What happens in this very moment belongs to it, too.
  const to = new Date(now.getTime() + 1)
  if (key === 'last_month') {
    const [year, month] = [now.getFullYear(), now.getMonth()]
    return { from: new Date(year, month - 1, 1), to: new Date(year, month, 1) }
  }
  const length = days[key]
  if (length) return { from: new Date(now.getTime() - length * 86_400_000), to }
  return { from: key === 'ytd' ? new Date(now.getFullYear(), 0, 1) : new Date(0), to }
}

/** Two calendar days, both included, in the reader's own time. */
export function customPeriod(start: string, end: string): Period {
  const to = new Date(`${end}T00:00:00`)
  to.setDate(to.getDate() + 1)
  return { from: new Date(`${start}T00:00:00`), to }
}

/** As long, and just before. */
export const periodBefore = ({ from, to }: Period): Period => ({
  from: new Date(Math.max(0, 2 * from.getTime() - to.getTime())),
  to: from,
})
