import type { Json } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { leaveOut } from '#core/live/offerUndo.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { plainSha256 } from '#lib/sha256.ts'
import { customValueRows, storedMoment } from '../records/rows.ts'

export const customFields = defineRecords({
  table: 'dealwright_custom_fields',
  key: 'dealwright-custom-fields',
  scope: 'workspace_id',
  order: [['position', 'asc']],
})

/** The same on every device: two people who fill in a field without a connection write one value. */
function idOf(dealId: string, fieldId: string): string {
  const hash = plainSha256(new TextEncoder().encode(`${dealId} ${fieldId}`)).slice(0, 16)
  const hex = Array.from(hash, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}

/** A deal's own values, by the id of their field; none before they are read. */
export function useCustomValues(workspaceId: string, dealId: string) {
  const { rows, query, change } = useKeptList(customValueRows, workspaceId)
  const own = rows.filter(({ deal_id }) => deal_id === dealId)
  return {
    values: query.data && Object.fromEntries(own.map(({ field_id, value }) => [field_id, value])),
    setValue(field_id: string, value: Json) {
      const id = own.find((row) => row.field_id === field_id)?.id ?? idOf(dealId, field_id)
      if (!own.some((row) => row.id === id)) {
        const empty = { id, workspace_id: workspaceId, deal_id: dealId, field_id, value: null }
        // Empty at first, so that what a colleague wrote there meanwhile is asked about like any other value.
        leaveOut(() => change({ added: [{ ...empty, updated_at: storedMoment() }] }))
      }
      change({ changed: new Map([[id, { value }]]) })
    },
  }
}
