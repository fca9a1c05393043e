import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export const customFields = defineRecords({
  table: 'dealwright_custom_fields',
  key: 'dealwright-custom-fields',
  scope: 'workspace_id',
  order: [['position', 'asc']],
})

/** A deal's own values, by the id of their field. */
export const customValuesOf = (dealId: string, isLive: boolean) =>
  tableQuery<Record<string, Json>>({
    key: ['dealwright-custom-values', dealId],
    tables: ['dealwright_deal_custom_values'],
    enabled: isLive,
    read: async (signal) => {
      const rows = dataOf(
        await supabase
          .from('dealwright_deal_custom_values')
          .select('field_id, value')
          .eq('deal_id', dealId)
          .abortSignal(signal),
      )
      return Object.fromEntries((rows ?? []).map(({ field_id, value }) => [field_id, value]))
    },
  })

export const saveCustomValue = (
  workspaceId: string,
  dealId: string,
  fieldId: string,
  value: Json,
) =>
  write({
    run: async () => {
      dataOf(
        await supabase
          .from('dealwright_deal_custom_values')
          .upsert(
            { workspace_id: workspaceId, deal_id: dealId, field_id: fieldId, value },
            { onConflict: 'deal_id,field_id' },
          ),
      )
    },
    changes: ['dealwright_deal_custom_values'],
    expect: {
      key: customValuesOf(dealId, true).queryKey,
      update: (cached) => ({ ...(cached as Record<string, Json>), [fieldId]: value }),
    },
  })
