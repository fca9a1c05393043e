import { useQuery } from '@tanstack/react-query'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { contractSettings } from '#lib/contracts/contractSettings.ts'
import { usePactora } from '../parts/usePactora.ts'

type Settings = Record<string, Json>

/** "perm.dualSignature" and its usual value, and so on. */
const usual: Settings = Object.fromEntries(
  Object.entries(contractSettings).flatMap(([group, values]) =>
    Object.entries(values).map(([name, value]) => [`${group}.${name}`, value]),
  ),
)

const settingsOf = (workspaceId: string | undefined) =>
  tableQuery<Settings>({
    key: ['pactora-settings', workspaceId ?? null],
    tables: ['pactora_settings'],
    enabled: Boolean(workspaceId),
    read: async (signal) => {
      const rows = dataOf(
        await supabase
          .from('pactora_settings')
          .select('key, value')
          .eq('workspace_id', workspaceId ?? '')
          .abortSignal(signal),
      )
      return Object.fromEntries(rows?.map(({ key, value }) => [key, value]) ?? [])
    },
  })

/** The workspace's contract settings. Each control writes its own as soon as it is changed. */
export function useContractSettings() {
  const { workspaceId, isAdmin } = usePactora()
  useLiveRows(['pactora_settings'], 'workspace_id', workspaceId)
  const { data = {}, isLoading } = useQuery(settingsOf(workspaceId))
  const changes = ['pactora_settings', 'scrivana_documents'] as const
  return {
    isLoading,
    canChange: isAdmin,
    getSetting: (key: string): Json =>
      Object.hasOwn(data, key) ? data[key]! : (usual[key] ?? null),
    setSetting: ({ key, value }: { key: string; value: Json }) =>
      write({
        run: async () => {
          if (!workspaceId) throw new Error('No workspace')
          const row = { workspace_id: workspaceId, key, value }
          dataOf(
            await supabase
              .from('pactora_settings')
              .upsert(row, { onConflict: 'workspace_id,key' })
              .select('key')
              .single(),
          )
        },
        changes,
        failure: 'Failed to save setting',
        expect: {
          key: settingsOf(workspaceId).queryKey,
          update: (held) => ({ ...(held as Settings | undefined), [key]: value }),
        },
      }),
    resetAll: () =>
      write({
        run: async () => {
          if (!workspaceId) return
          const gone = supabase.from('pactora_settings').delete().eq('workspace_id', workspaceId)
          dataOf(await gone.select('key'))
        },
        changes,
        success: 'Settings reset to defaults',
        failure: 'Failed to reset settings',
      }),
  }
}
