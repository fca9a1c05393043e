/*
 * Manages the API keys of a workspace and reads the log of calls made to its API. A new key is
 * generated in the browser, and the table receives its digest and a short prefix, while the full
 * text goes back to the caller. Creating and deleting run through `write`, which is told the
 * changed tables; the log is read by a query of its own that repeats on a timer.
 */
import { useQuery } from '@tanstack/react-query'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { pageSettings } from '#core/data/pageSettings.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords, removeRow } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { digestOf, randomText } from '#core/programs/secrets.ts'

/**
 * Serves both the list and the row returned after an insert. `key_hash` is left out, so neither of
 * them carries the digest to the page.
 */
const columns = [
  'id',
  'workspace_id',
  'name',
  'key_prefix',
  'permissions',
  'scopes',
  'rate_limit_per_min',
  'expires_at',
  'last_used_at',
  'created_by',
  'created_at',
] as const

export const apiKeys = defineRecords({
  table: 'dealwright_api_keys',
  key: 'dealwright-api-keys',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  columns,
})

export const generateDealwrightApiKey = (): string => `dwt_${randomText(32)}`

interface NewKey {
  name: string
  permissions: readonly string[]
  scopes?: readonly string[]
  rateLimitPerMin?: number
  expiresAt?: string | null
}

/** The full key is known to whoever makes it, this once. */
async function makeKey(workspaceId: string | undefined, asked: NewKey) {
  if (!workspaceId) throw new Error('No workspace')
  const { data } = await supabase.auth.getUser()
  if (!data.user) throw new Error('Not authenticated')
  const { name, permissions, scopes = [], rateLimitPerMin, expiresAt = null } = asked
  const rawKey = generateDealwrightApiKey()
  // `key_prefix` keeps the first ten characters, `dwt_` and six random ones, enough to tell keys
  // apart in a list. A rate limit that is missing or 0 becomes 60, because `||` treats both alike.
  const row = {
    workspace_id: workspaceId,
    name,
    key_hash: await digestOf(rawKey),
    key_prefix: `${rawKey.slice(0, 10)}...`,
    permissions: [...permissions] as Json,
    scopes: [...scopes],
    rate_limit_per_min: rateLimitPerMin || 60,
    expires_at: expiresAt,
    created_by: data.user.id,
  }
  // The cast is for the type checker alone: at run time the joined string asks for all the columns
  // above, while the typed row offers just `id`.
  const added = supabase
    .from('dealwright_api_keys')
    .insert(row)
    .select(columns.join() as 'id')
  // The request goes out here, when the built query is awaited. `rawKey` has to be handed on from
  // this result, as it can't be worked out again from the stored digest.
  return { key: dataOf(await added.single()), rawKey }
}

export const createKey = (workspaceId: string | undefined, asked: NewKey) =>
  write({
    run: () => makeKey(workspaceId, asked),
    changes: ['dealwright_api_keys', 'dealwright_audit_log'],
    success: 'API key created',
    failure: 'Failed to create API key',
  })

export const deleteKey = (id: string) =>
  write({
    run: () => removeRow('dealwright_api_keys', id),
    changes: ['dealwright_api_keys', 'dealwright_audit_log'],
    success: 'API key revoked',
    failure: 'Failed to revoke API key',
  })

/**
 * The workspace is part of the query key, so each one has its own cached log. It holds the newest
 * 100 entries at most, and an absent answer becomes an empty list.
 */
const logOf = (workspaceId: string) =>
  tableQuery({
    key: ['dealwright-api-logs', workspaceId],
    tables: ['dealwright_api_logs'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('dealwright_api_logs')
          .select()
          .eq('workspace_id', workspaceId)
          .order('created_at', { ascending: false })
          .limit(100)
          .abortSignal(signal),
      ) ?? [],
  })
/**
 * Reads the log again every 15 seconds while it is in use.
 */
export const useApiLog = (workspaceId = '') =>
  useQuery({ ...logOf(workspaceId), refetchInterval: 15_000 })

/** Where programs and forms find the CRM. */
export const endpoints = () => {
  const { url, publicUrl } = pageSettings()
  // One trailing slash is dropped, so that the paths below, which begin with their own, don't end
  // up with two.
  const base = (publicUrl ?? url).replace(/\/$/, '')
  return {
    api: `${base}/functions/v1/dealwright-api`,
    inbound: `${base}/functions/v1/dealwright-webhook-inbound`,
  }
}
