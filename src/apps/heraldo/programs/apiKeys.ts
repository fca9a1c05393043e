/*
 * Lists, creates and revokes the API keys of a workspace. The plain key exists only inside
 * `createApiKey` and in what it returns; the table gets a digest and a short prefix to recognise
 * it by. The listed columns leave the digest out, so it never reaches the list. Revoking keeps the
 * row and marks it, whereas removing goes through the record set.
 */
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { AskedKey } from '#core/programs/ApiKeyPanel.tsx'
import { digestOf, randomText } from '#core/programs/secrets.ts'

export const apiKeys = defineRecords({
  table: 'heraldo_api_keys',
  key: 'heraldo-api-keys',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  columns: [
    'id',
    'workspace_id',
    'name',
    'key_prefix',
    'scopes',
    'is_active',
    'last_used_at',
    'created_at',
    'expires_at',
  ],
  messages: { removed: 'API key deleted' },
})

/** Makes a key and gives it. What is kept is its digest, so nobody sees it again. */
export async function createApiKey(workspace_id: string, asked: AskedKey): Promise<string> {
  const { name, permissions, expiresAt } = asked
  const key = `hrd_${randomText(40)}`
  // For a key starting `hrd_abcdefgh`, `key_prefix` becomes `hrd_abcdef...`: the fixed four
  // characters and six random ones.
  const row = {
    workspace_id,
    name,
    key_prefix: `${key.slice(0, 10)}...`,
    key_hash: await digestOf(key),
    scopes: permissions,
    expires_at: expiresAt,
  }
  await write({
    run: async () => dataOf(await supabase.from('heraldo_api_keys').insert(row)),
    changes: ['heraldo_api_keys'],
    success: 'API key created',
  })
  // Handed over only after the insert has been awaited.
  return key
}

export const revokeApiKey = (id: string) =>
  write({
    run: async () => {
      const change = { is_active: false, revoked_at: new Date().toISOString() }
      // Nothing is sent yet: the request leaves when the chain is awaited below.
      const rows = supabase.from('heraldo_api_keys').update(change).eq('id', id)
      // `single()` turns an id that matches no row into an error. A bare update would pass without
      // changing anything.
      dataOf(await rows.select('id').single())
    },
    changes: ['heraldo_api_keys'],
    success: 'API key revoked',
  })
