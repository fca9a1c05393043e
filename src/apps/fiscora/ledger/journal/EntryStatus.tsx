import { StatusBadge } from '#core/ui/Badge.tsx'
import type { JournalEntry } from './entries.ts'

export function EntryStatus({ entry }: { entry: Pick<JournalEntry, 'is_posted' | 'reversal_id'> }) {
  if (!entry.is_posted) return <StatusBadge tone="warning">Draft</StatusBadge>
  if (entry.reversal_id) return <StatusBadge>Reversed</StatusBadge>
  return <StatusBadge tone="success">Posted</StatusBadge>
}
