import type { Json } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { leaveOut } from '#core/live/offerUndo.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import { customValueId } from '../records/importedIds.ts'
import { customValueRows, storedMoment } from '../records/rows.ts'

export const customFields = defineRecords({
  table: 'dealwright_custom_fields',
  key: 'dealwright-custom-fields',
  scope: 'workspace_id',
  order: [['position', 'asc']],
})

/** A deal's own values, by the id of their field; none before they are read. */
export function useCustomValues(workspaceId: string, dealId: string) {
  const { rows, query, change } = useKeptList(customValueRows, workspaceId)
  const own = rows.filter(({ deal_id }) => deal_id === dealId)
  return {
    values: query.data && Object.fromEntries(own.map(({ field_id, value }) => [field_id, value])),
    setValue(field_id: string, value: Json) {
      const id = own.find((row) => row.field_id === field_id)?.id ?? customValueId(dealId, field_id)
      if (!own.some((row) => row.id === id)) {
        const empty = { id, workspace_id: workspaceId, deal_id: dealId, field_id, value: null }
        // Empty at first, so that what a colleague wrote there meanwhile is asked about like any other value.
        leaveOut(() => change({ added: [{ ...empty, updated_at: storedMoment() }] }))
      }
      change({ changed: new Map([[id, { value }]]) })
    },
  }
}
