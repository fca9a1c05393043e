import { capitalize } from '#lib/text.ts'

const labels: Record<string, string> = {
  manual: 'Manual entry',
  recurring: 'Schedule',
  bank_txn: 'Bank transaction',
  fx_revaluation: 'Revaluation',
}

/** What made an entry, in words. */
export const sourceLabel = (type: string | null): string =>
  labels[type ?? 'manual'] ?? capitalize((type ?? '').replaceAll('_', ' '))
