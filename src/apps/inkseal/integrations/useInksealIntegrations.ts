import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callFunction } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type IntegrationState = Row<'inkseal_integrations'>

const integrationRecords = defineRecords({
  table: 'inkseal_integrations',
  key: 'inkseal-integrations',
  scope: 'workspace_id',
  order: [['integration_key', 'asc']],
})

/** Which outside services a workspace has connected. A key without a row was never touched. */
export function useInksealIntegrations(workspaceId: string | undefined) {
  const { rows: states, isLoading, query } = integrationRecords.useList(workspaceId)
  const changes = ['inkseal_integrations'] as const
  const own = (integration_key: string) => ({ workspace_id: workspaceId ?? '', integration_key })
  return {
    states,
    loading: isLoading,
    query,
    refresh: query.refetch,
    getState: (key: string) => states.find(({ integration_key }) => integration_key === key),
    /** The service has to take a first message, or it is not connected. */
    connect: (key: string, url: string) =>
      write<void>({
        run: async () => void (await callFunction('inkseal-connect', { ...own(key), url })),
        changes,
        success: 'Integration connected',
      }),
    disconnect: (key: string) =>
      write<void>({
        run: async () =>
          void dataOf(
            await supabase
              .from('inkseal_integrations')
              .update({ is_connected: false })
              .match(own(key))
              .select('id')
              .single(),
          ),
        changes,
        success: 'Integration disconnected',
      }),
    updateConfig: (key: string, config: Json) =>
      write<void>({
        run: async () =>
          void dataOf(
            await supabase
              .from('inkseal_integrations')
              .upsert({ ...own(key), config }, { onConflict: 'workspace_id,integration_key' }),
          ),
        changes,
      }),
  }
}
