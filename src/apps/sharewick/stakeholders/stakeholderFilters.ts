import { type HolderSegment, holderSegments } from '#lib/equity/holders.ts'
import { parseProfileBlock } from '#lib/notes/stakeholderProfile.ts'
import type { Shareholder } from '../records/shareholders.ts'

export type StakeholderFilter = HolderSegment | 'all' | 'archived'

export const stakeholderFilters: { value: StakeholderFilter; label: string }[] = [
  { value: 'all', label: 'Everyone' },
  { value: 'shareholders', label: 'Shareholders' },
  { value: 'founders', label: 'Founders' },
  { value: 'investors', label: 'Investors' },
  { value: 'employees', label: 'Employees' },
  { value: 'advisors', label: 'Advisors' },
  { value: 'board', label: 'Board' },
  { value: 'entities', label: 'Organisations' },
  { value: 'archived', label: 'Archived' },
]

export function fitsFilter(holder: Shareholder, filter: StakeholderFilter): boolean {
  if (filter === 'archived') return Boolean(holder.archived_at)
  if (holder.archived_at) return false
  if (filter === 'all') return true
  return holderSegments(holder, parseProfileBlock(holder.notes).profile ?? undefined).has(filter)
}
