import type { ArchiveAlert } from './archiveAlerts.ts'

export interface BulkAcknowledgePlan {
  toAcknowledge: string[]
  /** How many are in each other status. */
  skippedByStatus: Record<string, number>
  notFound: string[]
  selectedCount: number
}

export function planBulkAcknowledge(
  selectedIds: readonly string[],
  listed: readonly Pick<ArchiveAlert, 'id' | 'status'>[],
): BulkAcknowledgePlan {
  const selected = [...new Set(selectedIds.filter(Boolean))]
  const statuses = new Map(listed.map(({ id, status }) => [id, status]))
  const skippedByStatus: Record<string, number> = {}
  for (const id of selected) {
    const status = statuses.get(id)
    if (status && status !== 'open') skippedByStatus[status] = (skippedByStatus[status] ?? 0) + 1
  }
  return {
    toAcknowledge: selected.filter((id) => statuses.get(id) === 'open'),
    skippedByStatus,
    notFound: selected.filter((id) => !statuses.has(id)),
    selectedCount: selected.length,
  }
}

export function describeBulkAcknowledge({
  toAcknowledge,
  skippedByStatus,
  notFound,
}: BulkAcknowledgePlan): string {
  const skipped = Object.entries(skippedByStatus)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([status, count]) => `${count} ${status.replaceAll('_', ' ')}`)
  return [
    `${toAcknowledge.length} acknowledged`,
    ...(skipped.length > 0 ? [`skipped: ${skipped.join(', ')}`] : []),
    ...(notFound.length > 0 ? [`${notFound.length} no longer visible`] : []),
  ].join(' · ')
}
