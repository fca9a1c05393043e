/** The hues of sections. They only tell them apart, and say nothing. */
export const sectionColors: Record<string, string> = {
  blue: '#3b82f6',
  sky: '#0ea5e9',
  cyan: '#06b6d4',
  teal: '#14b8a6',
  green: '#22c55e',
  emerald: '#10b981',
  purple: '#a855f7',
  pink: '#ec4899',
  rose: '#f43f5e',
  orange: '#f97316',
  amber: '#f59e0b',
  red: '#ef4444',
  slate: '#64748b',
}
