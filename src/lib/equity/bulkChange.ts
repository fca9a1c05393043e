import type { ShareClass, Shareholder } from './records.ts'

export interface BulkChangeRequest {
  label: string
  patch: Partial<Omit<Shareholder, 'id'>>
  shareholders: readonly Shareholder[]
  shareClasses: readonly Pick<ShareClass, 'id' | 'name'>[]
}

export interface BulkChangeRow {
  id: string
  name: string
  changes: { field: string; before: string; after: string; unchanged: boolean }[]
  anyChanged: boolean
}

/** What a change of several holders does to each of them, in the words of the preview. */
export function previewBulkChange({
  patch,
  shareholders,
  shareClasses,
}: BulkChangeRequest): BulkChangeRow[] {
  const classNames = new Map(shareClasses.map(({ id, name }) => [id, name]))
  const display = (field: string, value: unknown) => {
    if (value === null || value === undefined || value === '') {
      return field === 'share_class_id' ? 'Unassigned' : '—'
    }
    const text = String(value)
    return field === 'share_class_id' ? (classNames.get(text) ?? 'Unknown class') : text
  }
  return shareholders.map((holder) => {
    const changes = Object.entries(patch).map(([field, value]) => {
      const before = display(field, holder[field as keyof Shareholder])
      const after = display(field, value)
      return { field, before, after, unchanged: before === after }
    })
    return {
      id: holder.id,
      name: holder.name,
      changes,
      anyChanged: changes.some((change) => !change.unchanged),
    }
  })
}

/** The holders that a change moves to another class: each gets an entry in the audit log. */
export function reassignedHolders({ patch, shareholders }: BulkChangeRequest): Shareholder[] {
  if (!('share_class_id' in patch)) return []
  const target = patch.share_class_id || null
  return shareholders.filter((holder) => (holder.share_class_id ?? null) !== target)
}
