import { useState } from 'react'
import { type RowChange, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { digestOf, randomHex } from '#core/programs/secrets.ts'
import type { SheetPermission } from '#lib/databases/sheetPermissions.ts'

const columns = [
  'id',
  'workspace_id',
  'name',
  'key_prefix',
  'permissions',
  'scopes',
  'calls_per_minute',
  'expires_at',
  'last_used_at',
  'created_by',
  'created_at',
] as const

const keys = defineRecords({
  table: 'gridmere_api_keys',
  key: 'gridmere-api-keys',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  columns,
})

export interface NewApiKey {
  name: string
  permissions: readonly SheetPermission[]
  /** The workbooks that it opens; all of them where none is named. */
  scopes?: readonly string[]
  expiresInDays?: number
}

/** The key is known to whoever makes it alone; what is kept is its digest. */
async function makeKey(workspaceId: string | undefined, asked: NewApiKey) {
  if (!workspaceId) throw new Error('No workspace')
  const { data } = await supabase.auth.getUser()
  if (!data.user) throw new Error('Not authenticated')
  const rawKey = `gm_${randomHex(24)}`
  const { name, permissions, scopes = [], expiresInDays } = asked
  const row = {
    workspace_id: workspaceId,
    name,
    key_hash: await digestOf(rawKey),
    key_prefix: `${rawKey.slice(0, 11)}...`,
    permissions: [...permissions],
    scopes: [...scopes],
    expires_at: expiresInDays
      ? new Date(Date.now() + expiresInDays * 86_400_000).toISOString()
      : null,
    created_by: data.user.id,
  }
  const added = supabase
    .from('gridmere_api_keys')
    .insert(row)
    .select(columns.join() as 'id')
  return { key: dataOf(await added.single()), rawKey }
}

const logged = (what: string) => (error: unknown) => {
  console.error(`${what}:`, error)
  throw error
}

/** The keys with which programs reach a workspace's tables. */
export function useGridmereApiKeys(workspaceId: string | undefined) {
  const { rows, isLoading, query } = keys.useList(workspaceId)
  const [isCreating, setCreating] = useState(false)
  const change = <T>(run: () => Promise<T>, success: string, failure: string) =>
    write({
      run: () => run().catch(logged(failure)),
      changes: ['gridmere_api_keys'],
      success,
      failure,
    })
  return {
    apiKeys: rows,
    isLoading,
    query,
    isCreating,
    createKey: async (asked: NewApiKey) => {
      setCreating(true)
      try {
        const make = () => makeKey(workspaceId, asked)
        return await change(make, 'API key created', 'Failed to create API key')
      } finally {
        setCreating(false)
      }
    },
    deleteKey: (id: string) =>
      change(
        async () =>
          dataOf(
            await supabase.from('gridmere_api_keys').delete().eq('id', id).select('id').single(),
          ),
        'API key deleted',
        'Failed to delete API key',
      ),
    updateKey: ({ keyId, updates }: { keyId: string; updates: RowChange<'gridmere_api_keys'> }) =>
      change(
        async () => {
          const changed = supabase.from('gridmere_api_keys').update(updates).eq('id', keyId)
          return dataOf(await changed.select('id').single())
        },
        'API key updated',
        'Failed to update API key',
      ),
  }
}
